import type { CoreSiteInfo } from '@classes/site';
import { CoreSiteVersionCheck, checkSiteVersion, convertVersionName, getReleaseNumber } from './versions';

const { VALID_VERSION, INVALID_VERSION, ORVANE_APP, CALDERIN_APP } = CoreSiteVersionCheck;
const functions = [{ name: 'tool_program_get_user_programs' }];

it.each([
  [undefined, false, INVALID_VERSION],
  [{ version: '2016052300' }, false, VALID_VERSION],
  [{ version: '2016052299.5', release: '3.0.4 (Build)' }, false, INVALID_VERSION],
  [{ release: '3.1.2+' }, false, VALID_VERSION],
  [{ release: 'dev' }, false, INVALID_VERSION],
  [{ version: '2020061500', functions }, false, CALDERIN_APP],
  [{ version: '2020061500', functions }, true, VALID_VERSION],
  [{ version: '2020061500' }, true, ORVANE_APP],
])('a site with %j, in an app of the enterprise edition: %s', (info, isCalderinApp, expected) => {
  expect(checkSiteVersion(info as CoreSiteInfo | undefined, isCalderinApp)).toBe(expected);
});

it.each([
  ['3.8.2 (Build: 1)', '3.8.2'],
  ['3.10.1', '3.1'],
  ['4', '4'],
  ['v3', ''],
])('the release of "%s" is "%s"', (release, expected) => {
  expect(getReleaseNumber(release)).toBe(expected);
});

it.each([
  ['4', 40000],
  ['3.8.2-beta.7', 30802],
  ['3.10.1.9', 31001],
  ['soon', NaN],
])('the version name "%s" counts as %d', (name, expected) => {
  expect(convertVersionName(name)).toBe(expected);
});
