import { CoreUrl } from './url';

it.each([
  [
    ' https://site:8443/path/to?a=1#top ',
    { protocol: 'https', domain: 'site', port: '8443', path: '/path/to', query: 'a=1', fragment: 'top' },
  ],
  ['mailto:a', { protocol: 'mailto', path: 'a' }],
  ['https://user@site/x', { protocol: 'https', domain: 'user@site', path: '/x' }],
  ['', {}],
])('the parts of "%s"', (address, parts) => {
  expect(CoreUrl.parse(address)).toEqual(parts);
});

it.each([
  ['https://school/lms/login/index.php?x=1', 'school/lms'],
  ['school/my/', 'school'],
  ['https://school/course/view.php?id=4', 'school'],
  ['https://school/myschool/index.php', 'school'],
  ['HTTPS://school/my', 'HTTPS://school'],
  ['https://school:8443/my/', 'school:8443'],
  ['https://school:8443/app', 'school:8443'],
  ['https://school', 'school'],
  ['', undefined],
])('the site behind %s', (address, site) => {
  expect(CoreUrl.guessOrvaneDomain(address)).toBe(site);
});
