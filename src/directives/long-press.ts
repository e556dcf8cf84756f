import {
  Directive,
  ElementRef,
  EventEmitter,
  NgZone,
  OnDestroy,
  OnInit,
  Output,
  inject,
} from '@angular/core';

/** Milliseconds. */
const PRESS_TIME = 500;
/** How far the finger may move during a long press, in pixels. */
const TOLERANCE = 10;

/** Emits when an element is pressed for a while. */
@Directive({ selector: '[longPress]' })
export class CoreLongPressDirective implements OnInit, OnDestroy {
  @Output() readonly longPress = new EventEmitter<PointerEvent>();

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private timer?: ReturnType<typeof setTimeout>;
  private start?: PointerEvent;
  private isPressed = false;

  ngOnInit(): void {
    // Outside the zone: otherwise each movement of the finger would start change detection.
    this.zone.runOutsideAngular(() => {
      this.element.addEventListener('pointerdown', event => this.press(event));
      this.element.addEventListener('pointermove', event => this.move(event));
      for (const name of ['pointerup', 'pointercancel', 'pointerleave']) {
        this.element.addEventListener(name, () => clearTimeout(this.timer));
      }
      this.element.addEventListener('click', event => this.skipClick(event), { capture: true });
    });
  }

  ngOnDestroy(): void {
    clearTimeout(this.timer);
  }

  private press(event: PointerEvent): void {
    clearTimeout(this.timer);
    this.start = event;
    this.isPressed = false;
    this.timer = setTimeout(() => {
      this.isPressed = true;
      this.zone.run(() => this.longPress.emit(event));
    }, PRESS_TIME);
  }

  private move({ clientX, clientY }: PointerEvent): void {
    if (this.start && Math.hypot(clientX - this.start.clientX, clientY - this.start.clientY) > TOLERANCE) {
      clearTimeout(this.timer);
    }
  }

  /** Ignores the click at the end of a long press. */
  private skipClick(event: Event): void {
    if (this.isPressed) {
      this.isPressed = false;
      event.preventDefault();
      event.stopPropagation();
    }
  }
}
