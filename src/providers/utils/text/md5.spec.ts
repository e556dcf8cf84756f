import { md5 } from './md5';

it.each([
  ['', 'd41d8cd98f00b204e9800998ecf8427e'],
  ['message digest', 'f96b697d7cb7938d525a2f31aaf161d0'],
  ['ü', 'cf0eece3a23b680f6266a21aabba4d32'],
  // Three code units; of each, the lower half counts.
  ['ğ😀', 'e8c1efdeede78560222ed118e2c6b8a1'],
])('the digest of "%s"', (text, expected) => {
  expect(md5(text)).toBe(expected);
});
