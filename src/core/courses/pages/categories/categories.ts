import { Component, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { TranslateService } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams, CoreNavStack } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { allPromises } from '@providers/utils/async';
import { CoreCoursesCourseListComponent } from '../../components/course-list/course-list';
import { CoreCoursesProvider } from '../../providers/courses';
import type { CoreCoursesCategory, CoreCoursesCourseData } from '../../site-functions';

/** One category of courses: its courses and its subcategories. */
@Component({
  selector: 'page-core-courses-categories',
  templateUrl: 'categories.html',
  imports: [CoreCoursesCourseListComponent, CoreLoadFailureComponent, PAGE_PARTS],
})
export class CoreCoursesCategoriesPage implements OnInit {
  private readonly coursesProvider = inject(CoreCoursesProvider);
  private readonly navCtrl = inject(CoreNavStack);
  private readonly tellLoadFailure = injectLoadFailureTeller();

  /** 0 for the top level. */
  readonly categoryId = Number(inject(CoreNavParams).get('categoryId')) || 0;
  title = inject(TranslateService).instant('core.courses.categories');
  currentCategory?: CoreCoursesCategory;
  categories: CoreCoursesCategory[] = [];
  courses: CoreCoursesCourseData[] = [];
  categoriesLoaded = false;
  searchEnabled = false;
  /** Whether a part couldn't be loaded. */
  protected hasFailed = false;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshCategories());
  }

  ngOnInit(): Promise<void> {
    return this.fetchCategories();
  }

  async refreshCategories(refresher?: IonRefresher): Promise<void> {
    await allPromises([
      this.coursesProvider.invalidateUserCourses(),
      this.coursesProvider.invalidateCategories(this.categoryId, true),
      this.coursesProvider.invalidateCoursesByField('category', this.categoryId),
    ]).catch(() => undefined);
    await this.fetchCategories();
    void refresher?.complete();
  }

  openCategory(categoryId: number): void {
    void this.navCtrl.push('CoreCoursesCategoriesPage', { categoryId });
  }

  private async fetchCategories(): Promise<void> {
    const { categoryId } = this;
    this.searchEnabled = !this.coursesProvider.isSearchCoursesDisabledInSite();
    const [areCategoriesThere, areCoursesThere] = await Promise.all([
      this.fetch(this.loadCategories(), 'core.courses.errorloadcategories'),
      categoryId ? this.fetch(this.loadCourses(), 'core.courses.errorloadcourses') : true,
    ]);
    this.hasFailed =
      (!areCategoriesThere && !this.categories.length) || (!areCoursesThere && !this.courses.length);
    this.categoriesLoaded = true;
  }

  private async loadCategories(): Promise<void> {
    const categories = await this.coursesProvider.getCategories(this.categoryId, true);
    this.currentCategory = categories.find(({ id }) => id === this.categoryId);
    this.title = this.currentCategory?.name ?? this.title;
    this.categories = categories.filter(({ parent }) => parent === this.categoryId);
  }

  private async loadCourses(): Promise<void> {
    [this.courses] = await Promise.all([
      this.coursesProvider.getCoursesByField('category', this.categoryId),
      // Needed for marking the user's own courses.
      this.coursesProvider.getUserCourses().catch(() => undefined),
    ]);
  }

  /** Returns whether it has succeeded. */
  private async fetch(work: Promise<void>, defaultError: string): Promise<boolean> {
    try {
      await work;

      return true;
    } catch (error) {
      this.tellLoadFailure(error, defaultError);

      return false;
    }
  }
}
