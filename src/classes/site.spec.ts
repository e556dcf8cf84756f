import { TestSite } from '@testing/site';
import { CoreSite } from './site';

let server: TestSite;
let site: CoreSite;

beforeEach(async () => {
  server = new TestSite();
  site = await server.start({
    tool_mobile_get_autologin_key: () => ({}),
    tool_mobile_get_config: () => ({}),
  });
});

describe('information from the site', () => {
  it('decides which features are enabled', () => {
    site.setConfig({
      tool_mobile_disabledfeatures: 'CoreMainMenuDelegate_AddonCalendar,NoDelegate_CoreOffline',
    });

    expect(
      ['CoreMainMenuDelegate_AddonCalendar', 'AddonCalendar', 'CoreMainMenuDelegate_AddonCalendars'].map(
        name => site.isFeatureDisabled(name),
      ),
    ).toEqual([true, false, false]);
    expect(site.isOfflineDisabled()).toBe(true);

    site.setConfig({});
    expect(site.getStoredConfig('tool_mobile_disabledfeatures')).toBe('');
    expect(site.isOfflineDisabled()).toBe(false);
  });

  it.each([
    [[{ name: 'blogs', value: 0 }], true, false],
    [
      [
        { name: 'blogs', value: '0' },
        { name: 'blogs', value: 1 },
      ],
      true,
      false,
    ],
    [[{ name: 'blogs', value: 1 }], true, true],
    [[], false, true],
    [undefined, true, true],
    [undefined, false, false],
  ])('the advanced features %j', (advancedfeatures, whenUndefined, expected) => {
    site.setInfo({ ...site.getInfo()!, advancedfeatures });

    expect(site.canUseAdvancedFeature('blogs', whenUndefined)).toBe(expected);
  });
});

it('stores small settings', async () => {
  expect(await site.getLocalSiteConfig('Sort', 'sortbydates')).toBe('sortbydates');
  await site.setLocalSiteConfig('Sort', 'sortbycourses');
  expect(await site.getLocalSiteConfig('Sort', 'sortbydates')).toBe('sortbycourses');
  await site.deleteSiteConfig('Sort');
  await expect(site.getLocalSiteConfig('Sort')).rejects.toBeNull();
});
