import { Directive, ElementRef, EventEmitter, Input, OnInit, Output, inject } from '@angular/core';

/**
 * Keeps the focus, and so the keyboard, where it is when a button is tapped: swallows the events that would move it, and
 * reports the tap itself.
 */
@Directive({ selector: '[core-suppress-events]' })
export class CoreSupressEventsDirective implements OnInit {
  /** The events to swallow: one, several, or "all" or nothing for all that matter. */
  @Input('core-suppress-events') suppressEvents?: string | string[];
  @Output() readonly onClick = new EventEmitter<Event>();

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;

  ngOnInit(): void {
    for (const name of this.getEvents()) {
      this.element.addEventListener(name, event => this.stopBubble(event));
    }
    this.element.addEventListener('touchend', event => {
      this.stopBubble(event);
      // A finger that has left the button takes its tap back.
      const { clientX, clientY } = event.changedTouches[0]!;
      if (this.element.contains(document.elementFromPoint(clientX, clientY))) {
        this.onClick.emit(event);
      }
    });
    // Of the mouse and of the keyboard. A button of the mouse that is only let go here, as at the end of selecting a text,
    // gives none.
    this.element.addEventListener('click', event => this.onClick.emit(event));
  }

  private getEvents(): string[] {
    if (!this.suppressEvents || this.suppressEvents === 'all') {
      return ['click', 'mousedown', 'touchmove', 'touchstart'];
    }

    return Array.isArray(this.suppressEvents) ? this.suppressEvents : [this.suppressEvents];
  }

  private stopBubble(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
  }
}
