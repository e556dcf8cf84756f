import { writeCount } from './numbers';

it.each([
  [
    'in a word that has the number in it',
    (count: unknown) => (count === 2 ? 'يومان' : `${String(count)} يومًا`),
    'يومان',
  ],
  ['by itself, where a site only gives the word', () => 'school days', '2 school days'],
])('writes a number %s', (_way, write, expected) => {
  expect(writeCount(2, 'core.days', (_key, values) => write(values?.$a))).toBe(expected);
});
