import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreAboutPipe } from '@pipes/about';

/**
 * A list of people with their number in the heading. More are loaded with a button and not by scrolling, because another
 * list may follow below.
 */
@Component({
  selector: 'addon-mod-feedback-people',
  template: `
    <ion-item-divider>
      <ion-label>
        <h2>{{ heading }}</h2>
      </ion-label>
    </ion-item-divider>
    <ng-content />
    @if (hasMore) {
      <div class="ion-padding ion-text-center">
        @if (isLoading) {
          <ion-spinner [attr.aria-label]="'core.loading' | translate" />
        } @else {
          <ion-button
            expand="block"
            color="light"
            [attr.aria-label]="'core.loadmore' | translate | coreAbout: heading"
            (click)="moreWanted.emit()"
          >
            {{ 'core.loadmore' | translate }}
          </ion-button>
        }
      </div>
    }
  `,
  styles: ':host { display: block; }',
  imports: [CoreAboutPipe, IonSpinner, PAGE_PARTS],
})
export class AddonModFeedbackPeopleComponent {
  @Input({ required: true }) heading!: string;
  @Input({ required: true }) hasMore!: boolean;
  @Input({ required: true }) isLoading!: boolean;
  @Output() readonly moreWanted = new EventEmitter<void>();
}
