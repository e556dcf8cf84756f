import { Component, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreFactComponent } from '@components/fact/fact';
import { CoreFileComponent } from '@components/file/file';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCommentsCommentsComponent } from '@core/comments/components/comments/comments';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreRatingAggregateComponent } from '@core/rating/components/aggregate/aggregate';
import { CoreRatingRateComponent } from '@core/rating/components/rate/rate';
import { readRated } from '@core/rating/read-rated';
import type { CoreRatingInfo } from '@core/rating/site-functions';
import { CoreTagListComponent } from '@core/tag/components/list/list';
import { CoreTagProvider } from '@core/tag/providers/tag';
import {
  CoreTextContext,
  CoreTextPlace,
  getActivityPlace,
  provideTextContext,
} from '@directives/text-context';
import { CoreDateDayOrTimePipe } from '@pipes/date-day-or-time';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { CoreOthersNews } from '@providers/others-news';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import {
  AddonModGlossaryEntry,
  AddonModGlossaryProvider,
  AddonModGlossaryRecord,
} from '../../providers/glossary';

/** The display formats with authors, and those with dates. */
const WITH_AUTHOR = ['encyclopedia', 'fullwithauthor'];
const WITH_DATE = [...WITH_AUTHOR, 'fullwithoutauthor'];

/** An entry of a glossary. */
@Component({
  selector: 'page-addon-mod-glossary-entry',
  templateUrl: './entry.html',
  providers: [provideTextContext(() => AddonModGlossaryEntryPage)],
  imports: [
    CoreCommentsCommentsComponent,
    CoreDateDayOrTimePipe,
    CoreFactComponent,
    CoreFileComponent,
    CoreLoadFailureComponent,
    CoreRatingAggregateComponent,
    CoreRatingRateComponent,
    CoreTagListComponent,
    CoreUserAvatarComponent,
    PAGE_PARTS,
  ],
})
export class AddonModGlossaryEntryPage implements CoreTextContext, OnInit {
  private readonly params = inject(CoreNavParams);
  private readonly commentsProvider = inject(CoreCommentsProvider);
  private readonly glossaries = inject(AddonModGlossaryProvider);
  private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
  private readonly tellLoadFailure = injectLoadFailureTeller();

  readonly courseId: number = this.params.get('courseId');
  readonly entryId: number = this.params.get('entryId');
  readonly component = AddonModGlossaryProvider.COMPONENT;
  readonly tagsEnabled = inject(CoreTagProvider).areTagsAvailableInSite();
  readonly commentsEnabled = !this.commentsProvider.areCommentsDisabledInSite();

  entry?: AddonModGlossaryEntry;
  glossary?: AddonModGlossaryRecord;
  ratingInfo?: CoreRatingInfo;
  loaded = false;

  @ViewChild(CoreCommentsCommentsComponent) private readonly comments?: CoreCommentsCommentsComponent;
  private readonly news = new CoreOthersNews(() => this.load());
  private isViewLogged = false;

  get componentId(): number | undefined {
    return this.glossary?.coursemodule;
  }

  get textContext(): CoreTextPlace {
    return getActivityPlace(this.component, this.componentId, this.courseId, true);
  }

  get showAuthor(): boolean {
    return WITH_AUTHOR.includes(this.glossary?.displayformat ?? '');
  }

  get showDate(): boolean {
    return WITH_DATE.includes(this.glossary?.displayformat ?? '');
  }

  get isApproved(): boolean {
    return isTrueOrOne(this.entry?.approved);
  }

  get hasComments(): boolean {
    return this.commentsEnabled && isTrueOrOne(this.glossary?.allowcomments) && this.entryId > 0;
  }

  constructor() {
    reloadWhenSessionIsBack(() => this.doRefresh());
  }

  async ngOnInit(): Promise<void> {
    await this.load();
    this.loaded = true;
  }

  async doRefresh(refresher?: IonRefresher): Promise<void> {
    await Promise.allSettled([
      this.glossaries.invalidateCourseGlossaries(this.courseId, this.siteId),
      this.glossaries.invalidateEntry(this.entryId, this.siteId),
      this.comments?.doRefresh(),
    ]);
    await this.load();
    void refresher?.complete();
  }

  async retry(): Promise<void> {
    this.loaded = false;
    await this.doRefresh();
    this.loaded = true;
  }

  /** Called after the site has saved a rating of the user. */
  ratingUpdated(): void {
    void this.glossaries.invalidateEntry(this.entryId, this.siteId);
  }

  private async load(): Promise<void> {
    try {
      await this.news.show(() => this.readEntry());
    } catch (error) {
      this.tellLoadFailure(error, 'addon.mod_glossary.errorloadingentry');
    }
  }

  private async readEntry(): Promise<void> {
    const { entry, ratinginfo } = await readRated(() => this.glossaries.getEntry(this.entryId, this.siteId));
    // The entry can be shown without the glossary.
    this.glossary = await this.glossaries
      .getGlossaryById(this.courseId, entry.glossaryid, this.siteId)
      .catch(() => this.glossary);
    this.ratingInfo = ratinginfo;
    this.entry = entry;
    this.logView(entry);
  }

  private logView({ id, glossaryid }: AddonModGlossaryEntry): void {
    if (!this.isViewLogged) {
      this.isViewLogged = true;
      this.glossaries
        .logEntryView(id, glossaryid, this.glossary?.name ?? '', this.siteId)
        .catch(() => undefined);
    }
  }
}
