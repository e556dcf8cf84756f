/** The row of tab titles: it shows a few of them at a time and scrolls to the others. */
export class TabStrip {
  constructor(private readonly element: HTMLElement) {}

  /** Index of the first visible title. */
  get position(): number {
    return Math.round(Math.abs(this.element.scrollLeft) / this.slideWidth);
  }

  get isAtStart(): boolean {
    return Math.abs(this.element.scrollLeft) < 1;
  }

  get isAtEnd(): boolean {
    const { scrollLeft, clientWidth, scrollWidth } = this.element;

    // The sizes are rounded to whole pixels.
    return Math.abs(scrollLeft) + clientWidth > scrollWidth - 2;
  }

  get width(): number {
    return this.element.clientWidth;
  }

  slideTo(index: number, animate = true): void {
    const isRTL = getComputedStyle(this.element).direction === 'rtl';
    const left = index * this.slideWidth * (isRTL ? -1 : 1);
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    this.element.scrollTo({ left, behavior: animate && !isCalm ? 'smooth' : 'instant' });
  }

  private get slideWidth(): number {
    return this.element.firstElementChild?.getBoundingClientRect().width || 1;
  }
}
