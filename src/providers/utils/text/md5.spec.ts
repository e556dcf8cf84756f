import { md5 } from './md5';

it.each([
  ['', 'd41d8cd98f00b204e9800998ecf8427e'],
  ['message digest', 'f96b697d7cb7938d525a2f31aaf161d0'],
  ['ü', 'c03410a5204b21cd8229ff754688d743'],
  ['ğ😀', '03831537103ef12a9db3895dd6d7e190'],
])('the digest of "%s"', (text, expected) => {
  expect(md5(text)).toBe(expected);
});
