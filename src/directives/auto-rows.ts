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

/** How long a text that was set, and not typed, takes to reach the text area, in milliseconds. */
const RENDER_TIME = 300;

/** Lets a text area grow and shrink with its text. */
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
  /** Tells when the field comes into sight, and when its lines get another length. */
  private readonly observer = new ResizeObserver(() => this.resizeLater());

  ngAfterViewInit(): void {
    this.resizeLater();
    this.observer.observe(this.element);
  }

  /** No event tells that a page has set the text itself. */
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
      // Out of sight: it is measured when it comes into sight.
      return;
    }

    // The scroll height never falls below the height. The margin keeps its place: a page that got shorter would scroll.
    field.style.marginBottom = `${field.offsetHeight}px`;
    field.style.height = '1px';
    const height = field.scrollHeight;
    field.style.height = `${height}px`;
    field.style.marginBottom = '';

    if (height !== this.height) {
      this.height = height;
      // What the observer starts runs outside.
      this.zone.run(() => this.onResize.emit());
    }
  }
}
