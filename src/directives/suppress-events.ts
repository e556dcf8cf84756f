import { Directive, EventEmitter, Input, Output } from '@angular/core';

/** Keeps the focus, and so the keyboard, where it is when a button is tapped. */
@Directive({ selector: '[core-suppress-events]' })
export class CoreSupressEventsDirective {
  /** The events to swallow; "all" or nothing for every event that would take the focus away. */
  @Input('core-suppress-events') suppressEvents?: string | string[];
  @Output() readonly onClick = new EventEmitter<Event>();
}
