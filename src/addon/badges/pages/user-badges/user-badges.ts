import { Component, OnInit, ViewChild, inject } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreGraduallyPipe } from '@pipes/gradually';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { hasExpired } from '../../expiry';
import { AddonBadgesBadgeRecord, AddonBadgesProvider } from '../../providers/badges';

/** The badges of a user in a course, or on the site. */
@Component({
  selector: 'page-addon-badges-user-badges',
  templateUrl: 'user-badges.html',
  imports: [
    CoreExternalContentDirective,
    CoreFormatDatePipe,
    CoreGraduallyPipe,
    CoreLoadFailureComponent,
    CoreSplitViewComponent,
    IonAvatar,
    PAGE_PARTS,
  ],
})
export class AddonBadgesUserBadgesPage implements OnInit {
  private readonly badgesProvider = inject(AddonBadgesProvider);
  private readonly params = inject(CoreNavParams);
  private readonly sites = inject(CoreSitesProvider);
  private readonly tellLoadFailure = injectLoadFailureTeller();
  private readonly timeUtils = inject(CoreTimeUtilsProvider);

  /** 0 for the site. */
  readonly courseId = Number(this.params.get('courseId')) || 0;
  readonly userId = Number(this.params.get('userId')) || this.sites.getCurrentSiteUserId();
  badges: AddonBadgesBadgeRecord[] = [];
  badgesLoaded = false;
  protected hasFailed = false;
  /** The hash of the badge that was opened last. */
  badgeHash?: string;
  /** Unix seconds. */
  currentTime = 0;
  protected readonly hasExpired = hasExpired;

  @ViewChild(CoreSplitViewComponent) private readonly splitView!: CoreSplitViewComponent;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshBadges());
  }

  ngOnInit(): Promise<void> {
    return this.fetchBadges();
  }

  async refreshBadges(refresher?: IonRefresher): Promise<void> {
    await this.badgesProvider.invalidateUserBadges(this.courseId, this.userId).catch(() => undefined);
    await this.fetchBadges();
    void refresher?.complete();
  }

  async loadIssuedBadge(badgeHash: string): Promise<void> {
    const { courseId, userId } = this;
    if (await this.splitView.push('AddonBadgesIssuedBadgePage', { courseId, userId, badgeHash })) {
      this.badgeHash = badgeHash;
    }
  }

  private async fetchBadges(): Promise<void> {
    try {
      this.badges = await this.badgesProvider.getBadgesOfUser(this.courseId, this.userId);
      this.currentTime = this.timeUtils.timestamp();
      this.hasFailed = false;
    } catch (error) {
      this.hasFailed = true;
      this.tellLoadFailure(error, 'addon.badges.errorloadbadges');
    } finally {
      this.badgesLoaded = true;
    }
  }
}
