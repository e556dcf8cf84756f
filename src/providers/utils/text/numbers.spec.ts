import { writeCount } from './numbers';

it.each([
  [
    'in a word that contains the number',
    (count: unknown) => (count === 2 ? 'يومان' : `${String(count)} يومًا`),
    'يومان',
  ],
  ['in front of the word, if a site only defines the word', () => 'school days', '2 school days'],
])('writes a number %s', (_way, write, expected) => {
  expect(writeCount(2, 'core.days', (_key, values) => write(values?.$a))).toBe(expected);
});
