import {
  AfterViewInit,
  Directive,
  DoCheck,
  ElementRef,
  EventEmitter,
  NgZone,
  OnDestroy,
  Output,
  inject,
} from '@angular/core';

/** Milliseconds until a text that was set by the page is in the text area. */
const RENDER_TIME = 300;

/** Makes a text area grow and shrink with its text. */
@Directive({
  selector: 'textarea[core-auto-rows], ion-textarea[core-auto-rows]',
  host: { '(input)': 'resize()', '(change)': 'resizeLater()' },
})
export class CoreAutoRowsDirective implements AfterViewInit, DoCheck, OnDestroy {
  @Output() readonly onResize = new EventEmitter<void>();

  private readonly element: HTMLElement & { value?: string | null } = inject(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private height = 0;
  private text = this.element.value;
  private timer?: ReturnType<typeof setTimeout>;
  /** Fires when the field becomes visible, and when its width changes. */
  private readonly observer = new ResizeObserver(() => this.resizeLater());

  ngAfterViewInit(): void {
    this.resizeLater();
    this.observer.observe(this.element);
  }

  /** No event fires when a page sets the text itself. */
  ngDoCheck(): void {
    if (this.element.value !== this.text) {
      this.text = this.element.value;
      this.resizeLater();
    }
  }

  ngOnDestroy(): void {
    clearTimeout(this.timer);
    this.observer.disconnect();
  }

  protected resizeLater(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.resize(), RENDER_TIME);
  }

  protected resize(): void {
    const field = this.element.querySelector('textarea') ?? this.element;
    this.text = this.element.value;
    if (!field.offsetHeight) {
      // An invisible field is measured when it becomes visible.
      return;
    }

    // The scroll height is never smaller than the height, so the height is reset first. The margin keeps the page's
    // height: if it shrank, the page would scroll.
    field.style.marginBottom = `${field.offsetHeight}px`;
    field.style.height = '1px';
    const height = field.scrollHeight;
    field.style.height = `${height}px`;
    field.style.marginBottom = '';

    if (height !== this.height) {
      this.height = height;
      // The observer runs outside the zone.
      this.zone.run(() => this.onResize.emit());
    }
  }
}
