import { addressBelongsToSite, isSiteRootAddress, mayReceiveCredentials } from './ownership';

describe('the owner of an address', () => {
  it.each([
    ['https://school.example', 'https://school.example/lms', false],
    ['https://school.example/lms', 'https://school.example/lms', true],
    ['https://school.example/lms?x=1', 'https://school.example/lms', true],
    ['http://WWW.School.example/lms/my/', 'https://school.example/lms/', true],
    ['school.example/lms/course', 'https://www.school.example/lms', true],
    ['school.example:8443/lms', 'https://school.example:8443/lms', true],
    ['https://school.example:443/lms/', 'https://school.example/lms', true],
    ['https://school.example:8443/lms/', 'https://school.example/lms', false],
    ['https://school.example/lmsother/', 'https://school.example/lms', false],
    ['https://school.example/lms/../other/', 'https://school.example/lms', false],
    ['https://school.example.evil.example/lms/', 'https://school.example/lms', false],
    ['https://evil.example/?u=https://school.example/lms/', 'https://school.example/lms', false],
    ['https://school.example@evil.example/lms/', 'https://school.example/lms', false],
    ['https://evil.example\\@school.example/lms/', 'https://school.example/lms', false],
    ['//school.example/lms/', 'https://school.example/lms', false],
    ['/school.example/lms/', 'https://school.example/lms', false],
    ['mailto:a@school.example', 'https://school.example', false],
    ['javascript://school.example/%0aalert(1)', 'https://school.example', false],
    ['blob:https://school.example/1', 'https://school.example', false],
    ['', 'https://school.example', false],
  ])('%s belongs to %s: %s', (address, site, belongs) => {
    expect(addressBelongsToSite(address, site)).toBe(belongs);
  });

  it('also accepts the address that the site reports', () => {
    expect(
      addressBelongsToSite('https://b.example/x', ['https://a.example', undefined, 'https://b.example']),
    ).toBe(true);
  });

  it('sends credentials to no other address, and never without encryption', () => {
    const site = 'https://school.example/lms';
    expect(mayReceiveCredentials('https://www.school.example/lms/pluginfile.php/1', site)).toBe(true);
    expect(mayReceiveCredentials('http://school.example/lms/pluginfile.php/1', site)).toBe(false);
    expect(mayReceiveCredentials('school.example/lms/pluginfile.php/1', site)).toBe(false);
    expect(mayReceiveCredentials('https://school.example/other', site)).toBe(false);
    expect(mayReceiveCredentials('http://old.example/file', 'http://old.example')).toBe(true);
  });

  it('recognises the root address of a site', () => {
    const site = 'https://school.example/lms';
    expect(isSiteRootAddress('http://www.school.example/lms/', site)).toBe(true);
    expect(isSiteRootAddress('https://school.example/lms/my', site)).toBe(false);
    expect(isSiteRootAddress('https://school.example/lms/?redirect=0', site)).toBe(false);
  });
});
