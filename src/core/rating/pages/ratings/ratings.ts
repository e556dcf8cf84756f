import { Component, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreDateDayOrTimePipe } from '@pipes/date-day-or-time';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreRatingItemRating, CoreRatingProvider } from '../../providers/rating';

/** The single ratings of an item with their authors, in a modal. */
@Component({
  selector: 'page-core-rating-ratings',
  templateUrl: './ratings.html',
  imports: [
    CoreDateDayOrTimePipe,
    CoreLoadFailureComponent,
    CoreModalHeaderComponent,
    CoreUserAvatarComponent,
    PAGE_PARTS,
  ],
})
export class CoreRatingRatingsPage implements OnInit {
  private readonly params = inject(CoreNavParams);
  private readonly ratingProvider = inject(CoreRatingProvider);
  private readonly tellLoadFailure = injectLoadFailureTeller();

  readonly courseId: number = this.params.get('courseId');
  ratings: CoreRatingItemRating[] = [];
  loaded = false;
  protected hasFailed = false;

  private readonly item = [
    this.params.get<string>('contextLevel'),
    this.params.get<number>('instanceId'),
    this.params.get<string>('ratingComponent'),
    this.params.get<string>('ratingArea'),
    this.params.get<number>('itemId'),
    this.params.get<number>('scaleId'),
  ] as const;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshRatings());
  }

  async ngOnInit(): Promise<void> {
    await this.fetchRatings();
  }

  async refreshRatings(refresher?: IonRefresher): Promise<void> {
    await this.ratingProvider.invalidateRatingItems(...this.item).catch(() => undefined);
    await this.fetchRatings();
    void refresher?.complete();
  }

  private async fetchRatings(): Promise<void> {
    try {
      this.ratings = await this.ratingProvider.getItemRatings(...this.item);
      this.hasFailed = false;
    } catch (error) {
      this.hasFailed = true;
      this.tellLoadFailure(error, 'core.errorloadingcontent');
    } finally {
      this.loaded = true;
    }
  }
}
