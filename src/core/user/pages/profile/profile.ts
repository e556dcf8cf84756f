import { Component, OnDestroy, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslateService } from '@ngx-translate/core';
import type { Subscription } from 'rxjs';
import { CoreFactComponent } from '@components/fact/fact';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { injectPageStack } from '@components/split-view/page-stack';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/helper';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { allPromises } from '@providers/utils/async';
import { CoreDomUtilsProvider, CoreLoadingHandle } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { isWebServiceError } from '@providers/utils/utils/errors';
import { CoreUserHelperProvider } from '../../providers/helper';
import {
  CoreUserProfilePictureUpdatedData,
  CoreUserProfileRefreshedData,
  CoreUserProvider,
} from '../../providers/user';
import {
  CoreUserDelegate,
  CoreUserProfileHandlerData,
  CoreUserProfileHandlerToDisplay,
} from '../../providers/user-delegate';
import type { CoreUserProfile } from '../../site-functions';

const NO_SIZE_LIMIT = -1;

/** A user's profile, with the available actions. */
@Component({
  selector: 'page-core-user-profile',
  templateUrl: 'profile.html',
  styleUrl: 'profile.scss',
  imports: [CoreFactComponent, CoreLoadFailureComponent, CoreUserAvatarComponent, IonSpinner, PAGE_PARTS],
})
export class CoreUserProfilePage implements OnInit, OnDestroy {
  private readonly params = inject(CoreNavParams);
  private readonly site = inject(CoreSitesProvider).getCurrentSite()!;

  readonly userId = Number(this.params.get('userId'));
  readonly courseId: number | undefined = Number(this.params.get('courseId')) || undefined;

  user?: CoreUserProfile;
  /** City and country. */
  address = '';
  roles = '';
  title = '';
  userLoaded = false;
  /** Whether the profile couldn't be loaded. */
  protected hasFailed = false;
  isDeleted = false;
  isEnrolled = true;
  canChangeProfilePicture = false;
  isLoadingHandlers = false;
  communicationHandlers: CoreUserProfileHandlerData[] = [];
  newPageHandlers: CoreUserProfileHandlerData[] = [];
  actionHandlers: CoreUserProfileHandlerData[] = [];

  private readonly courses = inject(CoreCoursesProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly events = inject(CoreEventsProvider);
  private readonly fileUploader = inject(CoreFileUploaderHelperProvider);
  private readonly handlers = inject(CoreUserDelegate);
  private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
  private readonly navCtrl = injectPageStack();
  private readonly sites = inject(CoreSitesProvider);
  private readonly tellLoadFailure = injectLoadFailureTeller();
  private readonly translate = inject(TranslateService);
  private readonly userHelper = inject(CoreUserHelperProvider);
  private readonly users = inject(CoreUserProvider);

  private readonly profileObserver: CoreEventObserver = this.events.on(
    CoreUserProvider.PROFILE_REFRESHED,
    ({ user }: CoreUserProfileRefreshedData) => {
      if (this.user && user?.id === this.userId) {
        this.user.email = user.email;
        this.address = this.userHelper.formatAddress('', user.city, user.country);
      }
    },
    this.site.getId(),
  );
  private subscription?: Subscription;
  /** Checking once is enough: the two addresses of the picture may always differ. */
  private isPictureChecked = false;
  private lastLoad = 0;

  constructor() {
    const isOutsideCourse = !this.courseId || this.courseId === this.site.getSiteHomeId();
    this.canChangeProfilePicture =
      isOutsideCourse &&
      this.userId === this.site.getUserId() &&
      this.site.canUploadFiles() &&
      this.site.wsAvailable('core_user_update_picture') &&
      !this.users.isUpdatePictureDisabledInSite(this.site);
    reloadWhenSessionIsBack(() => this.refreshUser());
  }

  async ngOnInit(): Promise<void> {
    // Shows the cached profile until the site has answered.
    const stored = await this.users.getStoredProfile(this.userId, this.courseId).catch(() => undefined);
    if (stored) {
      this.showUser(stored);
      void this.loadHandlers(stored);
    }
    const text = JSON.stringify(stored);
    if ((await this.loadUser()) && JSON.stringify(this.user) !== text) {
      void this.loadHandlers(this.user!);
    }
    if (this.user) {
      await this.users.logView(this.userId, this.courseId, this.user.fullname).catch(error => {
        this.isDeleted = error?.errorcode === 'userdeleted';
        this.isEnrolled = error?.errorcode !== 'notenrolledprofile';
      });
    }
  }

  ngOnDestroy(): void {
    this.subscription?.unsubscribe();
    this.profileObserver.off();
  }

  async refreshUser(refresher?: IonRefresher): Promise<void> {
    await allPromises([
      this.users.invalidateUserCache(this.userId),
      this.courses.invalidateUserNavigationOptions(),
      this.courses.invalidateUserAdministrationOptions(),
    ]).catch(() => undefined);
    const isLoaded = await this.loadUser();
    const { courseId, userId, user } = this;
    const data: CoreUserProfileRefreshedData = { courseId, userId, user };
    // This makes the handlers delete their cached answers, so it comes before they are asked again.
    this.events.trigger(CoreUserProvider.PROFILE_REFRESHED, data, this.site.getId());
    if (isLoaded) {
      await this.loadHandlers(user!);
    }
    void refresher?.complete();
  }

  async changeProfilePicture(): Promise<void> {
    let modal: CoreLoadingHandle | undefined;
    try {
      const mimetypes = this.mimetypes.getGroupMimeInfo('image', 'mimetypes');
      const title = this.translate.instant('core.user.newpicture');
      const { itemid } = await this.fileUploader.selectAndUploadFile(NO_SIZE_LIMIT, title, mimetypes);
      modal = this.domUtils.showModalLoading('core.sending', true);
      this.announcePicture(await this.users.changeProfilePicture(itemid, this.userId));
      void this.sites.updateSiteInfo(this.site.getId()!).catch(() => undefined);
      void this.refreshUser();
    } catch (error) {
      if (error) {
        void this.domUtils.showErrorModal(error);
      }
    } finally {
      void modal?.dismiss();
    }
  }

  openUserDetails(): void {
    void this.navCtrl?.push('CoreUserAboutPage', { courseId: this.courseId, userId: this.userId });
  }

  handlerClicked(event: Event, handler: CoreUserProfileHandlerData): void {
    event.preventDefault();
    event.stopPropagation();
    handler.action(event, this.navCtrl, this.user!, this.courseId);
  }

  /** Returns whether the user was found on the site or in the cache. The answer is ignored if there is a newer one. */
  private async loadUser(): Promise<boolean> {
    const load = ++this.lastLoad;
    try {
      const user = await this.users.getProfile(this.userId, this.courseId);
      if (load === this.lastLoad) {
        this.showUser(user);
      }

      return load === this.lastLoad;
    } catch (error) {
      this.isDeleted = (error as { errorcode?: string } | undefined)?.errorcode === 'userdeleted';
      this.hasFailed = !isWebServiceError(error);
      if (error) {
        this.tellLoadFailure(error, 'core.errorloadingcontent');
      }

      return false;
    } finally {
      this.userLoaded = true;
    }
  }

  private showUser(user: CoreUserProfile): void {
    this.address = this.userHelper.formatAddress('', user.city, user.country);
    this.roles = this.userHelper.formatRoleList(user.roles);
    this.user = user;
    this.title = user.fullname;
    this.userLoaded = true;
  }

  private async loadHandlers(user: CoreUserProfile): Promise<void> {
    this.isLoadingHandlers = true;
    this.subscription?.unsubscribe();
    this.subscription = this.handlers
      .getProfileHandlersFor(user, this.courseId)
      .subscribe(handlers => this.showHandlers(handlers));
    await this.checkOwnPicture(user);
  }

  private showHandlers(handlers: CoreUserProfileHandlerToDisplay[]): void {
    const ofType = (type: string): CoreUserProfileHandlerData[] =>
      handlers.filter(handler => handler.type === type).map(({ data }) => data);
    this.communicationHandlers = ofType(CoreUserDelegate.TYPE_COMMUNICATION);
    this.actionHandlers = ofType(CoreUserDelegate.TYPE_ACTION);
    this.newPageHandlers = handlers
      .map(({ data }) => data)
      .filter(data => !this.communicationHandlers.includes(data) && !this.actionHandlers.includes(data));
    this.isLoadingHandlers = !this.handlers.areHandlersLoaded(this.userId, this.courseId ?? 0);
  }

  /** The user may have changed the picture on another device. */
  private async checkOwnPicture({ profileimageurl }: CoreUserProfile): Promise<void> {
    const differs = (): boolean => profileimageurl !== this.site.getInfo()?.userpictureurl;
    if (this.isPictureChecked || this.userId !== this.site.getUserId() || !profileimageurl || !differs()) {
      return;
    }
    this.isPictureChecked = true;
    const isUpdated = await this.sites.updateSiteInfo(this.site.getId()!).then(
      () => true,
      () => false,
    );
    if (isUpdated && differs()) {
      void this.refreshUser();
    } else {
      this.announcePicture(profileimageurl);
    }
  }

  private announcePicture(picture: string): void {
    const data: CoreUserProfilePictureUpdatedData = { userId: this.userId, picture };
    this.events.trigger(CoreUserProvider.PROFILE_PICTURE_UPDATED, data, this.site.getId());
  }
}
