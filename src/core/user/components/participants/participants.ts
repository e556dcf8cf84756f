import { Component, Input, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { toNumber } from '@providers/utils/utils/flags';
import { CoreUserParticipantsPage, CoreUserProvider } from '../../providers/user';
import type { CoreUserParticipant } from '../../site-functions';

/** The people of a course, with the profile of one of them beside the list where there is room. */
@Component({
  selector: 'core-user-participants',
  templateUrl: 'participants.html',
  imports: [
    CoreInfiniteLoadingComponent,
    CoreNavBarButtonsComponent,
    CoreSearchBoxComponent,
    CoreSplitViewComponent,
    CoreTimeAgoPipe,
    CoreUserAvatarComponent,
    PAGE_PARTS,
  ],
})
export class CoreUserParticipantsComponent implements OnInit {
  @Input({ transform: toNumber }) courseId!: number;

  participants: CoreUserParticipant[] = [];
  participantsLoaded = false;
  canLoadMore = false;
  loadMoreError = false;
  canSearch = false;
  showSearchBox = false;
  disableSearch = false;
  displaySearchResults = false;
  searchQuery = '';
  participantId?: number;

  @ViewChild(CoreSplitViewComponent) splitviewCtrl?: CoreSplitViewComponent;

  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly users = inject(CoreUserProvider);

  private searchPage = 0;
  /** Only what was asked for last is shown. */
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
    await this.fetchData(true);
    void refresher?.complete();
  }

  /** Loads what is shown from its first page on. */
  async fetchData(_refresh = false): Promise<void> {
    this.searchPage = 0;
    this.loadMoreError = false;
    await this.fetchPage([]).catch(error => {
      this.canLoadMore = false;
      void this.domUtils.showErrorModalDefault(error, 'core.user.errorloadparticipants', true);
    });
  }

  async loadMoreData(done?: () => void): Promise<void> {
    try {
      await this.fetchPage(this.participants);
      this.loadMoreError = false;
    } catch (error) {
      this.loadMoreError = true;
      void this.domUtils.showErrorModalDefault(error, 'core.user.errorloadparticipants', true);
    } finally {
      done?.();
    }
  }

  async search(text: string): Promise<void> {
    this.disableSearch = true;
    this.participantsLoaded = false;
    this.displaySearchResults = true;
    this.searchQuery = text;
    this.participants = [];
    await this.fetchData();
    this.participantsLoaded = true;
    this.disableSearch = false;
  }

  async clearSearch(): Promise<void> {
    this.displaySearchResults = false;
    this.searchQuery = '';
    this.participants = [];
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

  gotoParticipant(userId: number): void {
    this.participantId = userId;
    void this.splitviewCtrl?.push('CoreUserProfilePage', { userId, courseId: this.courseId });
  }

  private async fetchPage(known: CoreUserParticipant[]): Promise<void> {
    const fetch = ++this.lastFetch;
    const page: CoreUserParticipantsPage = this.displaySearchResults
      ? await this.users.searchParticipants(this.courseId, this.searchQuery, this.searchPage)
      : await this.users.getParticipants(this.courseId, known.length);
    if (fetch === this.lastFetch) {
      this.searchPage++;
      this.participants = [...known, ...page.participants];
      this.canLoadMore = page.canLoadMore;
    }
  }
}
