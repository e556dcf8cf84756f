import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { CoreIconComponent } from '@components/icon/icon';

/** The shown month or day, with buttons for the previous and the next one. */
@Component({
  selector: 'addon-calendar-period',
  templateUrl: './period.html',
  styleUrl: './period.scss',
  imports: [CoreIconComponent, IonButton],
})
export class AddonCalendarPeriodComponent {
  /** All three are already translated. */
  @Input({ required: true }) name = '';
  @Input({ required: true }) previousTitle = '';
  @Input({ required: true }) nextTitle = '';
  @Input() canNavigate = true;
  /** Emits the number of steps: -1 or 1. */
  @Output() readonly step = new EventEmitter<number>();
}
