import { Component, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { TranslateService } from '@ngx-translate/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams, CoreNavStack } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { allPromises } from '@providers/utils/async';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCoursesProvider } from '../../providers/courses';
import type { CoreCoursesCategory, CoreCoursesCourseData } from '../../site-functions';

/** One category of courses: what is in it, and the categories below it. */
@Component({
  selector: 'page-core-courses-categories',
  templateUrl: 'categories.html',
  imports: [CoreCoursesCourseListItemComponent, PAGE_PARTS],
})
export class CoreCoursesCategoriesPage implements OnInit {
  private readonly coursesProvider = inject(CoreCoursesProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly navCtrl = inject(CoreNavStack);

  /** 0 for the top. */
  readonly categoryId = Number(inject(CoreNavParams).get('categoryId')) || 0;
  title = inject(TranslateService).instant('core.courses.categories');
  currentCategory?: CoreCoursesCategory;
  categories: CoreCoursesCategory[] = [];
  courses: CoreCoursesCourseData[] = [];
  categoriesLoaded = false;
  searchEnabled = false;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshCategories());
  }

  async ngOnInit(): Promise<void> {
    await this.fetchCategories();
    this.categoriesLoaded = true;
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
    try {
      const categories = await this.coursesProvider.getCategories(categoryId, true);
      this.currentCategory = categories.find(({ id }) => id === categoryId);
      this.title = this.currentCategory?.name ?? this.title;
      this.categories = categories.filter(({ parent }) => parent === categoryId);
    } catch (error) {
      void this.domUtils.showErrorModalDefault(error, 'core.courses.errorloadcategories', true);
    }
    if (categoryId) {
      try {
        this.courses = await this.coursesProvider.getCoursesByField('category', categoryId);
      } catch (error) {
        void this.domUtils.showErrorModalDefault(error, 'core.courses.errorloadcourses', true);
      }
    }
  }
}
