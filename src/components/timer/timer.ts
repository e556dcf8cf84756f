import { Component, EventEmitter, Input, Output } from '@angular/core';

/** Counts down to a point in time. */
@Component({ selector: 'core-timer', template: '' })
export class CoreTimerComponent {
  /** Unix time in seconds. */
  @Input() endTime?: number | string;
  @Input() timerText?: string;
  /** What the classes of the last seconds begin with. */
  @Input() timeLeftClass?: string;
  /** "center" or "right". */
  @Input() align?: string;
  @Output() readonly finished = new EventEmitter<void>();
}
