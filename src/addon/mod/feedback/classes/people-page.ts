import { Directive, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreGroupInfo, CoreGroupsProvider } from '@providers/groups';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { CoreOthersNews } from '@providers/others-news';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { AddonModFeedbackProvider } from '../providers/feedback';
import type { AddonModFeedbackModule } from '../providers/helper';

/** Base of the pages that list the people of a group page by page. */
@Directive()
export abstract class AddonModFeedbackPeoplePage<Answer> implements OnInit {
  protected readonly feedbacks = inject(AddonModFeedbackProvider);
  private readonly groups = inject(CoreGroupsProvider);
  private readonly params = inject(CoreNavParams);
  protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
  private readonly tellLoadFailure = injectLoadFailureTeller();

  readonly module: AddonModFeedbackModule = this.params.get('module');
  readonly courseId: number = this.params.get('courseId');
  readonly feedbackId = Number(this.module.instance);

  selectedGroup: number = this.params.get('group') || 0;
  groupInfo?: CoreGroupInfo;
  feedbackLoaded = false;
  hasFailed = false;
  loadingMore = false;

  /** The last page that was loaded, counted from 0. */
  private page = 0;
  /** Number of the latest request: answers to older ones are ignored. */
  private lastRequest = 0;
  /** Updates the list, but only while it has one page: reloading a longer one would make it jump to the top. */
  private readonly news = new CoreOthersNews(async () =>
    this.page ? undefined : this.loadAttempts(this.selectedGroup),
  );

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshFeedback());
  }

  ngOnInit(): void {
    void this.loadAttempts(this.selectedGroup);
  }

  /** @param groupId Loads the first page of this group. Without it, the next page of the current group is added. */
  async loadAttempts(groupId?: number): Promise<void> {
    const request = ++this.lastRequest;
    const isNew = groupId !== undefined;
    if (isNew) {
      // People of the previous group mustn't be shown under the name of the new one.
      this.feedbackLoaded &&= groupId === this.selectedGroup;
      this.selectedGroup = groupId;
    }
    this.loadingMore = !isNew;
    const load = async (): Promise<void> => {
      if (isNew) {
        await this.loadGroups();
      }
      const page = isNew ? 0 : this.page + 1;
      const answer = await this.read(this.selectedGroup, page);
      if (request === this.lastRequest) {
        this.page = page;
        this.show(answer, isNew);
        this.hasFailed = false;
      }
    };
    try {
      await this.news.show(load, async () => (request === this.lastRequest ? load() : undefined));
    } catch (error: any) {
      if (request === this.lastRequest) {
        this.hasFailed = !this.feedbackLoaded;
        this.tellLoadFailure(error, 'core.errorloadingcontent');
      }
    }
    if (request === this.lastRequest) {
      this.feedbackLoaded = true;
      this.loadingMore = false;
    }
  }

  async refreshFeedback(refresher?: IonRefresher): Promise<void> {
    await Promise.allSettled([
      this.invalidate(),
      this.groups.invalidateActivityGroupInfo(this.module.id, undefined, this.siteId),
    ]);
    await this.loadAttempts(this.selectedGroup);
    void refresher?.complete();
  }

  async retry(): Promise<void> {
    this.feedbackLoaded = false;
    await this.refreshFeedback();
  }

  protected abstract read(groupId: number, page: number): Promise<Answer>;

  /** @param isNew Whether the answer replaces the people that are shown. */
  protected abstract show(answer: Answer, isNew: boolean): void;

  protected abstract invalidate(): Promise<void>;

  private async loadGroups(): Promise<void> {
    const info = await this.groups.getActivityGroupInfo(this.module.id, true, undefined, this.siteId);
    this.groupInfo = info;
    // Users who can't see all groups start with the first.
    const group = info.groups.find(({ id }) => id === this.selectedGroup) ?? info.groups[0];
    this.selectedGroup = group?.id ?? 0;
  }
}
