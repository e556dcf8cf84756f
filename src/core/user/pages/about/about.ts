import { Component, OnInit, inject } from '@angular/core';
import type { SafeUrl } from '@angular/platform-browser';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreEventsProvider } from '@providers/events';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUserProfileFieldComponent } from '../../components/profile-field/profile-field';
import { CoreUserHelperProvider } from '../../providers/helper';
import { CoreUserProfileRefreshedData, CoreUserProvider } from '../../providers/user';
import type { CoreUserProfile } from '../../site-functions';

/** All profile data that a site shows for a user. */
@Component({
  selector: 'page-core-user-about',
  templateUrl: 'about.html',
  imports: [CoreLoadFailureComponent, CoreUserProfileFieldComponent, PAGE_PARTS],
})
export class CoreUserAboutPage implements OnInit {
  private readonly events = inject(CoreEventsProvider);
  private readonly params = inject(CoreNavParams);
  private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
  private readonly tellLoadFailure = injectLoadFailureTeller();
  private readonly textUtils = inject(CoreTextUtilsProvider);
  private readonly userHelper = inject(CoreUserHelperProvider);
  private readonly users = inject(CoreUserProvider);

  readonly userId = Number(this.params.get('userId'));
  readonly courseId: number | undefined = Number(this.params.get('courseId')) || undefined;
  user?: CoreUserProfile;
  country = '';
  /** Includes city and country. */
  address = '';
  /** A link that shows the address on a map. */
  encodedAddress?: SafeUrl;
  title = '';
  userLoaded = false;
  protected hasFailed = false;
  hasContact = false;
  hasDetails = false;
  /** Number of the latest load: results of older ones are ignored. */
  private lastLoad = 0;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshUser());
  }

  async ngOnInit(): Promise<void> {
    // Shows the cached profile until the site has answered.
    await this.users.getStoredProfile(this.userId, this.courseId).then(
      user => this.showUser(user),
      () => undefined,
    );
    await this.fetchUser();
  }

  async refreshUser(refresher?: IonRefresher): Promise<void> {
    await this.users.invalidateUserCache(this.userId).catch(() => undefined);
    await this.fetchUser();
    const { courseId, userId, user } = this;
    const data: CoreUserProfileRefreshedData = { courseId, userId, user };
    this.events.trigger(CoreUserProvider.PROFILE_REFRESHED, data, this.siteId);
    void refresher?.complete();
  }

  async fetchUser(): Promise<void> {
    const load = ++this.lastLoad;
    try {
      const user = await this.users.getProfile(this.userId, this.courseId);
      if (load === this.lastLoad) {
        this.showUser(user);
      }
    } catch (error) {
      this.hasFailed = !this.user;
      this.tellLoadFailure(error, 'core.user.errorloaduser');
    } finally {
      this.userLoaded = true;
    }
  }

  private showUser(user: CoreUserProfile): void {
    this.address = user.address ? this.userHelper.formatAddress(user.address, user.city, user.country) : '';
    this.encodedAddress = this.address ? this.textUtils.buildAddressURL(this.address) : undefined;
    this.country = this.userHelper.formatAddress('', '', user.country);
    const { email, phone1, phone2, city, country, url, interests, customfields } = user;
    this.hasContact = !!(email || phone1 || phone2 || city || country || this.address);
    this.hasDetails = !!(url || interests || customfields?.length);
    this.user = user;
    this.title = user.fullname;
    this.hasFailed = false;
    this.userLoaded = true;
  }
}
