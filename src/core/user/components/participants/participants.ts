import { Component, Input, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CoreGraduallyPipe } from '@pipes/gradually';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { toNumber } from '@providers/utils/utils/flags';
import { CoreUserParticipantsPage, CoreUserProvider } from '../../providers/user';
import type { CoreUserParticipant } from '../../site-functions';
import { CoreUserParticipantComponent } from './participant';

/** The participants of a course. On wide screens, a profile is shown beside the list. */
@Component({
  selector: 'core-user-participants',
  templateUrl: 'participants.html',
  // Fills the page or the tab of the course.
  styles: ':host { display: flex; flex: 1; min-height: 0; block-size: 100%; }',
  imports: [
    CoreGraduallyPipe,
    CoreInfiniteLoadingComponent,
    CoreLoadFailureComponent,
    CoreNavBarButtonsComponent,
    CoreSearchBoxComponent,
    CoreSplitViewComponent,
    CoreUserParticipantComponent,
    PAGE_PARTS,
  ],
})
export class CoreUserParticipantsComponent implements OnInit {
  @Input({ transform: toNumber }) courseId!: number;

  participants: CoreUserParticipant[] = [];
  participantsLoaded = false;
  canLoadMore = false;
  loadMoreError = false;
  /** Whether the list is empty because it couldn't be loaded. */
  protected hasFailed = false;
  canSearch = false;
  showSearchBox = false;
  disableSearch = false;
  displaySearchResults = false;
  searchQuery = '';
  participantId?: number;

  @ViewChild(CoreSplitViewComponent) splitviewCtrl?: CoreSplitViewComponent;

  private readonly tellLoadFailure = injectLoadFailureTeller();
  private readonly users = inject(CoreUserProvider);

  private searchPage = 0;
  /** Number of the latest request: results of older ones are ignored. */
  private lastFetch = 0;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshParticipants());
  }

  async ngOnInit(): Promise<void> {
    this.canSearch = this.users.canSearchParticipantsInSite();
    await this.fetchData();
    this.participantsLoaded = true;
    void this.users.logParticipantsView(this.courseId).catch(() => undefined);
  }

  async refreshParticipants(refresher?: IonRefresher): Promise<void> {
    await this.users.invalidateParticipantsList(this.courseId).catch(() => undefined);
    await this.fetchData();
    void refresher?.complete();
  }

  /** Loads the list from its first page. */
  async fetchData(): Promise<void> {
    this.loadMoreError = this.hasFailed = false;
    await this.fetchPage([]).catch(error => {
      this.hasFailed = !this.participants.length;
      this.tellLoadFailure(error, 'core.user.errorloadparticipants');
    });
  }

  async loadMoreData(done?: () => void): Promise<void> {
    try {
      await this.fetchPage(this.participants);
      this.loadMoreError = false;
    } catch (error) {
      this.loadMoreError = true;
      this.tellLoadFailure(error, 'core.user.errorloadparticipants');
    } finally {
      done?.();
    }
  }

  async search(text: string): Promise<void> {
    this.disableSearch = true;
    this.participantsLoaded = false;
    this.displaySearchResults = true;
    this.searchQuery = text;
    this.empty();
    await this.fetchData();
    this.participantsLoaded = true;
    this.disableSearch = false;
  }

  async clearSearch(): Promise<void> {
    this.displaySearchResults = false;
    this.searchQuery = '';
    this.empty();
    this.participantsLoaded = false;
    await this.fetchData();
    this.participantsLoaded = true;
  }

  toggleSearch(): void {
    this.showSearchBox = !this.showSearchBox;
    if (!this.showSearchBox && this.displaySearchResults) {
      void this.clearSearch();
    }
  }

  async gotoParticipant(userId: number): Promise<void> {
    if (await this.splitviewCtrl?.push('CoreUserProfilePage', { userId, courseId: this.courseId })) {
      this.participantId = userId;
    }
  }

  private empty(): void {
    this.participants = [];
    this.canLoadMore = false;
  }

  private async fetchPage(known: CoreUserParticipant[]): Promise<void> {
    const fetch = ++this.lastFetch;
    const searchPage = known.length ? this.searchPage : 0;
    const page: CoreUserParticipantsPage = this.displaySearchResults
      ? await this.users.searchParticipants(this.courseId, this.searchQuery, searchPage)
      : await this.users.getParticipants(this.courseId, known.length);
    if (fetch === this.lastFetch) {
      this.searchPage = searchPage + 1;
      this.participants = [...known, ...page.participants];
      this.canLoadMore = page.canLoadMore;
    }
  }
}
