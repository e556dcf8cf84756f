import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreNavStack } from '@providers/navigator';
import { CoreSitesProvider } from '@providers/sites';
import { settle } from '@testing/settle';
import { CoreUserAvatarComponent, CoreUserAvatarRecord } from './user-avatar';

/** A picture that can be loaded: otherwise the default one would be shown. */
const pictureOf = (name: string) =>
  `data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==#${name}`;
const ADA = { id: 1, fullname: 'Ada', courseid: 5, profileimageurl: pictureOf('ada') };

describe('the picture of a person', () => {
  let fixture: ComponentFixture<CoreUserAvatarComponent>;
  let online: boolean;
  const push = vi.fn();

  beforeEach(() => {
    vi.resetAllMocks();
    online = true;
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: CoreAppProvider, useValue: { isOnline: () => online } },
        { provide: CoreFilepoolProvider, useValue: {} },
        { provide: CoreNavStack, useValue: { push } },
        {
          provide: CoreSitesProvider,
          useValue: { getCurrentSiteId: () => 'site1', getSite: async () => undefined },
        },
      ],
    });
    fixture = TestBed.createComponent(CoreUserAvatarComponent);
  });

  async function show(inputs: Partial<CoreUserAvatarComponent>): Promise<void> {
    for (const [name, value] of Object.entries(inputs)) {
      fixture.componentRef.setInput(name, value);
    }
    fixture.detectChanges();
    await settle();
  }

  const image = (): HTMLImageElement => fixture.nativeElement.querySelector('img');
  const picture = () => image().getAttribute('src');
  const tap = () => image().click();

  it('belongs to the user who is shown now', async () => {
    await show({ user: ADA });
    expect(picture()).toBe(ADA.profileimageurl);

    await show({ user: { userid: 2, userfullname: 'Bea' } });
    expect(picture()).toBe('assets/img/user-avatar.png');
    tap();
    expect(push).toHaveBeenCalledWith('CoreUserProfilePage', { userId: 2, courseId: undefined });

    await show({ user: ADA, userId: 3, courseId: 9 });
    tap();
    expect(push).toHaveBeenLastCalledWith('CoreUserProfilePage', { userId: 3, courseId: 9 });

    // Only with separate inputs, without a user object.
    await show({ user: undefined, userId: 3, profileUrl: pictureOf('cleo') });
    await show({ userId: 4, profileUrl: undefined });
    expect(picture()).toBe('assets/img/user-avatar.png');
    await show({ userId: undefined, user: { profileimageurlsmall: pictureOf('dora') } });
    await show({ user: { fullname: 'Somebody' } });
    expect(picture()).toBe('assets/img/user-avatar.png');
  });

  it('updates when this user on this site changes the picture', async () => {
    const events = TestBed.inject(CoreEventsProvider);
    const change = async (userId: unknown, siteId: string) => {
      events.trigger(CoreUserProvider.PROFILE_PICTURE_UPDATED, { userId, picture: pictureOf('new') }, siteId);
      await show({});
    };
    await show({ user: ADA });
    await change(2, 'site1');
    await change(1, 'site2');
    expect(picture()).toBe(ADA.profileimageurl);

    await change('1', 'site1');
    expect(picture()).toBe(pictureOf('new'));
  });

  it('can be opened by keyboard, unless there is no profile', async () => {
    await show({ user: ADA });
    expect([image().getAttribute('role'), image().tabIndex]).toEqual(['link', 0]);
    image().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    expect(push).toHaveBeenCalledOnce();

    await show({ linkProfile: 'false' as any });
    expect([image().getAttribute('role'), image().tabIndex]).toEqual(['presentation', -1]);
    tap();
    expect(push).toHaveBeenCalledOnce();
  });

  const ago = (seconds: number) => Math.round(Date.now() / 1000) - seconds;

  it.each<[CoreUserAvatarRecord, whileOnline: boolean, whileOffline: boolean]>([
    [{ isonline: '0', lastaccess: ago(0) }, false, false],
    [{ lastaccess: ago(240) }, true, true],
    [{ isonline: true, lastaccess: ago(360) }, false, false],
    [{ isonline: true }, true, false],
    [{}, false, false],
  ])('shows whether %o is online', async (user, ...expected) => {
    await show({ user, checkOnline: true });

    expect(
      [true, false].map(isOnline => ((online = isOnline), fixture.componentInstance.isOnline())),
    ).toEqual(expected);
  });
});
