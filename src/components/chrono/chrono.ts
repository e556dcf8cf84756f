import { Component, EventEmitter, Input, Output } from '@angular/core';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** A stopwatch. */
@Component({ selector: 'core-chrono', template: '' })
export class CoreChronoComponent {
  @Input({ transform: isTrueOrOne }) running = false;
  /** Milliseconds. */
  @Input() startTime?: number;
  /** Milliseconds. */
  @Input() endTime?: number;
  /** A change to true sets the time back. */
  @Input({ transform: isTrueOrOne }) reset = false;
  @Output() readonly onEnd = new EventEmitter<void>();
}
