import type { AddonModScormTocSco, AddonModScormValues } from '../records';
import type { AddonModScormScoRecord } from '../site-functions';
import {
  addTracking,
  buildToc,
  formatTocToArray,
  getLaunchLocation,
  getStatusImage,
  isExternalLink,
} from './toc';

const makeSco = (
  id: number,
  parent: string,
  more: Partial<AddonModScormScoRecord> = {},
): AddonModScormScoRecord => ({
  id,
  identifier: `I${id}`,
  title: `Item ${id}`,
  organization: parent === '/' ? '' : 'I1',
  parent,
  scormtype: 'sco',
  sortorder: id,
  launch: 'index.html',
  ...more,
});

const requires = (value: string) => ({ extradata: [{ element: 'prerequisites', value }] });

describe('a table of contents', () => {
  const HEADING = { launch: '', scormtype: '' };
  const SCOS = [
    makeSco(1, '/', HEADING),
    makeSco(2, 'I1', HEADING),
    makeSco(3, 'I2'),
    makeSco(4, 'I2', requires('I3')),
    makeSco(5, 'I1', requires('I2')),
    makeSco(6, 'I1', requires('I3 &')),
    makeSco(7, 'missing', requires('I3 = "not attempted"')),
  ];
  const read = (tracked: Record<number, AddonModScormValues>) =>
    formatTocToArray(
      buildToc(
        addTracking(
          SCOS,
          Object.fromEntries(
            Object.entries(tracked).map(([id, userdata]) => [id, { userdata, defaultdata: {} }]),
          ),
        ),
        'I1',
      ),
    );

  it('lists every item after its parent', () => {
    expect(read({}).map(({ id, level }) => [id, level])).toEqual([
      [2, 0],
      [3, 1],
      [4, 1],
      [5, 0],
      [6, 0],
      [7, 0],
    ]);
  });

  it('opens an item when its prerequisites are fulfilled, also if they are a heading with several items', () => {
    const done = { 'cmi.core.lesson_status': 'completed' };
    const getOpen = (tracked: Record<number, AddonModScormValues>) =>
      read(tracked)
        .filter(({ prereq }) => prereq)
        .map(({ id }) => id);
    expect(getOpen({})).toEqual([2, 3, 7]);
    expect(getOpen({ 3: done })).toEqual([2, 3, 4]);
    expect(getOpen({ 3: done, 4: done })).toEqual([2, 3, 4, 5]);
  });
});

it.each([
  ['a.html', '?b=1', 'a.html?b=1'],
  ['a.html?c=2', '?b=1', 'a.html?c=2&b=1'],
  ['a.html', '', 'a.html'],
  ['www.school.example/a', 'b=1', 'https://www.school.example/a?b=1'],
])('"%s" is launched with "%s" as %s', (launch, value, location) => {
  const extradata = [{ element: 'parameters', value }];
  expect(getLaunchLocation(makeSco(1, '/', { launch, extradata }))).toBe(location);
});

it('recognises external links only by their beginning', () => {
  const links = ['HTTPS://school.example', 'WWW.school.example', 'a.html?back=http://x', 'http/index.html'];
  expect(links.map(isExternalLink)).toEqual([true, true, false, false]);
});

describe('the state of an item', () => {
  it.each([
    [{ status: 'incomplete', exitvalue: 'suspend' }, false, ['fa-pause', 'incomplete', true, true]],
    [{ status: 'completed', exitvalue: 'suspend' }, false, ['fa-check-square-o', 'completed', false, false]],
    [{ status: 'completed', exitvalue: 'suspend' }, true, ['fa-pause', 'completed', true, true]],
    [{ status: 'passed', isvisible: false }, false, ['fa-square-o', 'notattempted', false, false]],
    [{ status: 'constructor' }, false, ['fa-square-o', 'notattempted', false, true]],
    [
      { status: 'completed', scormtype: 'asset' },
      false,
      ['fa-file-archive-o', 'assetlaunched', false, false],
    ],
    [{ status: '', scormtype: 'asset' }, false, ['fa-file-archive-o', 'asset', false, true]],
  ])(
    '%j, with an incomplete attempt: %s, is shown as %j',
    (more, isIncomplete, [icon, text, isSuspended, incomplete]) => {
      const sco = { isvisible: true, scormtype: 'sco', exitvalue: '', ...more } as AddonModScormTocSco;
      expect(getStatusImage(sco, isIncomplete)).toEqual({
        icon,
        description: `addon.mod_scorm.${text}`,
        isSuspended,
        incomplete,
      });
    },
  );
});
