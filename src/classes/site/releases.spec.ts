import { getNextMajorVersionNumber, getVersionNumber, isVersionGreaterEqualThan } from './releases';

it.each([
  ['3.1.1', 2016052301],
  ['3.5.12', 2018051712],
  ['release 3.6.2+', 2018120302],
  ['3.7.1', 2019052001],
  ['3.8', 2019052000],
  ['4', 2019052000],
  ['none', 0],
])('the version number of %s is %i', (release, expected) => {
  expect(getVersionNumber(release)).toBe(expected);
});

it.each([
  ['3.4.6', 2018051700],
  ['3.7', 2019052000],
  ['3.9', 2019052000],
  ['none', 0],
])('the major release after %s begins at %i', (release, expected) => {
  expect(getNextMajorVersionNumber(release)).toBe(expected);
});

it.each<[number, string | string[], boolean]>([
  [2019052000, '3.8', true],
  [2018120300, '3.6', true],
  [2018120300, '3.7', false],
  [2018120300, 'none', true],
  [NaN, 'none', false],
  [2019052000, [], false],
  [2017111306, ['3.4.6', '3.5.3'], true],
  [2017111305, ['3.4.6', '3.5.3'], false],
  [2018051701, ['3.4.6', '3.5.3'], false],
  [2018051703, ['3.4.6', '3.5.3'], true],
  [2019052000, ['3.4.6', '3.5.3'], true],
  [2016052305, ['3.1.5', '3.2.2'], true],
  [2016120501, ['3.1.5', '3.2.2'], false],
])('a site at %i runs at least %s: %s', (siteVersion, releases, expected) => {
  expect(isVersionGreaterEqualThan(siteVersion, releases)).toBe(expected);
});
