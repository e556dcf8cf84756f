import {
  AfterViewInit,
  Component,
  ElementRef,
  Input,
  NgZone,
  OnChanges,
  OnDestroy,
  SimpleChanges,
  ViewChild,
  inject,
} from '@angular/core';
import type { CoreCoursesCourseData } from '../../site-functions';
import { CoreCoursesCourseProgressComponent } from '../course-progress/course-progress';

/** Cards that are there before anybody looks. */
const FIRST_CARDS = 12;

/**
 * The cards of the user's courses. Those of hundreds are drawn one by one, while the end of the grid is near the screen:
 * slow phones need a moment for each, and must answer to the finger meanwhile.
 */
@Component({
  selector: 'core-courses-grid',
  template: `
    <div class="core-course-grid">
      @for (course of courses.slice(0, drawn); track course.id) {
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

  /** How many courses have a card. */
  protected drawn = 0;

  @ViewChild('end') private readonly end!: ElementRef<HTMLElement>;
  private readonly zone = inject(NgZone);
  private readonly observer = new IntersectionObserver(entries => {
    this.isEndNear = entries.at(-1)!.isIntersecting;
    this.drawMore();
  });
  private isEndNear = false;
  private nextStep?: ReturnType<typeof setTimeout>;

  ngOnChanges({ courses }: SimpleChanges<CoreCoursesGridComponent>): void {
    const before = new Set((courses?.previousValue ?? []).slice(0, this.drawn).map(({ id }) => id));
    const kept = this.courses.slice(0, this.drawn).filter(({ id }) => before.has(id));
    if (kept.length < this.drawn / 2) {
      // Another choice of courses. Without one that was hidden, the others stay where they are.
      this.drawn = 0;
    }
    this.drawMore();
  }

  ngAfterViewInit(): void {
    this.observer.observe(this.end.nativeElement);
  }

  ngOnDestroy(): void {
    this.observer.disconnect();
    clearTimeout(this.nextStep);
  }

  private drawMore(): void {
    const isWanted = this.isEndNear || this.drawn < FIRST_CARDS;
    if (this.nextStep || !isWanted || this.drawn >= this.courses.length) {
      return;
    }
    this.nextStep = setTimeout(() => {
      this.nextStep = undefined;
      this.zone.run(() => this.drawn++);
      // The observer looks again with each frame.
      this.drawMore();
    });
  }
}
