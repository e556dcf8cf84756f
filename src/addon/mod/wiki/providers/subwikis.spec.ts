import { AddonModWikiSubwikiEntry, chooseSubwiki, convertToPositiveNumber, groupSubwikis } from './subwikis';

const ME = 3;

function entry(name: string, id: number, groupid: number, userid: number, canedit: boolean) {
  return { name, id, groupid, userid, canedit, groupLabel: `Group ${groupid}` };
}

const ALL = entry('all', 9, 0, 0, true);
const MORNING = entry('morning', -1, 11, 0, true);
const EVENING = entry('evening', 8, 12, 0, true);
const OTHERS = entry('others', 7, 13, 0, false);
const OWN = entry('own', -1, 0, ME, true);
const ELIF = entry('Elif', 6, 0, 5, true);

it.each<[string, AddonModWikiSubwikiEntry[], string | undefined]>([
  ['the user’s own one, even without a page', [ELIF, OWN], 'own'],
  ['the first group with pages that the user can write', [OTHERS, MORNING, EVENING], 'evening'],
  ['a group without pages, if none has pages', [OTHERS, MORNING], 'morning'],
  ['that of all participants before those of groups', [ALL, EVENING], 'all'],
  [
    'a group before that of all participants, if there are no pages',
    [{ ...ALL, id: -1 }, MORNING],
    'morning',
  ],
  ['one that can only be read', [OTHERS], 'others'],
  ['none', [], undefined],
])('shows %s', (_which, entries, expected) => {
  expect(chooseSubwiki(entries, ME)?.name).toBe(expected);
});

it.each<[string, AddonModWikiSubwikiEntry[], [string, string[]][]]>([
  ['people in one list', [OWN, ELIF], [['', ['own', 'Elif']]]],
  [
    'the own groups before the others',
    [MORNING, EVENING, OTHERS],
    [
      ['mine', ['morning', 'evening']],
      ['others', ['others']],
    ],
  ],
  [
    'people below their groups',
    [OWN, { ...ELIF, groupid: 12, groupLabel: 'Group 12' }],
    [
      ['Group 0', ['own']],
      ['Group 12', ['Elif']],
    ],
  ],
])('lists %s', (_how, entries, expected) => {
  const groupings = groupSubwikis(entries, { own: 'mine', others: 'others' });
  expect(groupings.map(({ label, subwikis }) => [label, subwikis.map(({ name }) => name)])).toEqual(expected);
});

it.each([
  ['12', 12],
  [-3, 0],
  [undefined, 0],
  ['none', 0],
  ['5abc', 5],
])('reads the id %s as %i', (value, expected) => {
  expect(convertToPositiveNumber(value)).toBe(expected);
});
