import {
  AfterViewInit,
  Component,
  ElementRef,
  Input,
  OnChanges,
  OnDestroy,
  SimpleChanges,
  ViewChild,
} from '@angular/core';
import { CoreGradualList } from '@classes/gradual-list';
import type { CoreCoursesCourseData } from '../../site-functions';
import { CoreCoursesCourseProgressComponent } from '../course-progress/course-progress';

/** Number of cards that are rendered at once. */
const FIRST_CARDS = 12;

/**
 * The cards of the user's courses. If there are hundreds, they are rendered one by one while the end of the grid is near
 * the screen: slow phones need a moment for each, and must stay responsive.
 */
@Component({
  selector: 'core-courses-grid',
  template: `
    <div class="core-course-grid">
      @for (course of courses.slice(0, cards.drawn); track course.id) {
        <core-courses-course-progress showAll="true" [course]="course" [showDownload]="showDownload" />
      }
    </div>
    <div #end class="core-courses-grid-end"></div>
  `,
  styleUrl: 'courses-grid.scss',
  imports: [CoreCoursesCourseProgressComponent],
})
export class CoreCoursesGridComponent implements AfterViewInit, OnChanges, OnDestroy {
  @Input({ required: true }) courses: CoreCoursesCourseData[] = [];
  /** Whether cards without a menu have a download button. */
  @Input() showDownload = true;

  protected readonly cards = new CoreGradualList();

  @ViewChild('end') private readonly end!: ElementRef<HTMLElement>;
  private readonly observer = new IntersectionObserver(entries => {
    this.isEndNear = entries.at(-1)!.isIntersecting;
    void this.drawMore();
  });
  private isEndNear = false;
  private isDrawing = false;
  private isDestroyed = false;

  ngOnChanges({ courses }: SimpleChanges<CoreCoursesGridComponent>): void {
    if (!courses) {
      return;
    }
    const { drawn } = this.cards;
    const before = new Set((courses.previousValue ?? []).slice(0, drawn).map(({ id }) => id));
    const kept = this.courses.slice(0, drawn).filter(({ id }) => before.has(id));
    if (!drawn || kept.length < drawn / 2) {
      // Most courses have changed, so the grid starts from the beginning. If only one was hidden, the other cards stay.
      this.cards.drawn = 1;
    }
    void this.drawMore();
  }

  ngAfterViewInit(): void {
    this.observer.observe(this.end.nativeElement);
  }

  ngOnDestroy(): void {
    this.observer.disconnect();
    this.isDestroyed = true;
  }

  private async drawMore(): Promise<void> {
    if (this.isDrawing) {
      return;
    }
    this.isDrawing = true;
    while (this.isMoreWanted()) {
      await this.cards.drawNext();
    }
    this.isDrawing = false;
  }

  /** The observer checks again in each frame. */
  private isMoreWanted(): boolean {
    const isInSight = this.isEndNear || this.cards.drawn < FIRST_CARDS;

    return !this.isDestroyed && isInSight && this.cards.drawn < this.courses.length;
  }
}
