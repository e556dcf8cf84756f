import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { PAGE_PARTS } from '@components/page-parts';
import type { CoreCoursePrefetchCoursesData } from '@core/course/providers/helper';

/** The button that downloads the courses of a block together. */
@Component({
  selector: 'core-courses-download-all',
  template: `
    @if (data.badge) {
      <ion-badge>{{ data.badge }}</ion-badge>
    }
    @if (data.icon && data.icon !== 'spinner') {
      <ion-button
        fill="clear"
        [attr.aria-label]="'core.courses.downloadcourses' | translate"
        (click)="action.emit()"
      >
        <core-icon slot="icon-only" [name]="data.icon" />
      </ion-button>
    } @else {
      <ion-spinner [attr.aria-label]="'core.loading' | translate" />
    }
  `,
  styles: ':host { display: flex; align-items: center; }',
  imports: [IonSpinner, PAGE_PARTS],
})
export class CoreCoursesDownloadAllComponent {
  @Input({ required: true }) data!: CoreCoursePrefetchCoursesData;
  @Output() readonly action = new EventEmitter<void>();
}
