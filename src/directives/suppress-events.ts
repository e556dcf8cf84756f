import { Directive, ElementRef, EventEmitter, Input, OnInit, Output, inject } from '@angular/core';

/**
 * Keeps the focus, and so the keyboard, in its field when a button is tapped: stops the events that would move it, and
 * emits the tap itself.
 */
@Directive({ selector: '[core-suppress-events]' })
export class CoreSupressEventsDirective implements OnInit {
  /** The events to stop: one, several, or "all" (the default). */
  @Input('core-suppress-events') suppressEvents?: string | string[];
  @Output() readonly onClick = new EventEmitter<Event>();

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;

  ngOnInit(): void {
    for (const name of this.getEvents()) {
      this.element.addEventListener(name, event => this.stopBubble(event));
    }
    this.element.addEventListener('touchend', event => {
      this.stopBubble(event);
      // If the finger has left the button, it isn't a tap.
      const { clientX, clientY } = event.changedTouches[0]!;
      if (this.element.contains(document.elementFromPoint(clientX, clientY))) {
        this.onClick.emit(event);
      }
    });
    // For mouse and keyboard. If the mouse button was pressed elsewhere, for example while selecting text, there is no
    // click.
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
