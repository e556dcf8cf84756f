import { Component, EventEmitter, Input, Output } from '@angular/core';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** Loads more of a list when its end comes into view. */
@Component({ selector: 'core-infinite-loading', template: '' })
export class CoreInfiniteLoadingComponent {
  /** Whether there is more to load. */
  @Input({ transform: isTrueOrOne }) enabled = false;
  /** Whether the last load failed. */
  @Input({ transform: isTrueOrOne }) error = false;
  /** "top" for a list that grows upwards. */
  @Input() position: 'top' | 'bottom' = 'bottom';
  /** Asks for more. The page calls the function when it is done, also after a failure. */
  @Output() readonly action = new EventEmitter<() => void>();
}
