import { Component, OnInit, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { readToShow } from '@classes/site/reading';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreNavParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { reloadWhenCompletionChanges } from '../../classes/completion-signal';
import { CoreCourseModuleComponent } from '../../components/module/module';
import { CoreCourseContentsProvider } from '../../providers/contents';
import { CoreCourseProvider } from '../../providers/course';
import type { CoreCourseModuleData, CoreCourseSectionData } from '../../site-functions';

/** The modules of one type in a course, section by section. */
@Component({
  selector: 'page-core-course-list-mod-type',
  templateUrl: 'list-mod-type.html',
  imports: [CoreCourseModuleComponent, CoreLoadFailureComponent, PAGE_PARTS],
})
export class CoreCourseListModTypePage implements OnInit {
  private readonly contents = inject(CoreCourseContentsProvider);
  private readonly course = inject(CoreCourseProvider);
  private readonly params = inject(CoreNavParams);
  private readonly tellLoadFailure = injectLoadFailureTeller();

  readonly title: string = this.params.get('title');
  readonly courseId: number = this.params.get('courseId');
  sections: CoreCourseSectionData[] = [];
  loaded = false;
  protected hasFailed = false;

  private readonly modName: string = this.params.get('modName');
  /** Number of the latest load: results of older ones are ignored. */
  private lastLoad = 0;

  constructor() {
    reloadWhenSessionIsBack(() => this.refreshData());
    reloadWhenCompletionChanges(this, this.courseId, () => this.fetchData());
  }

  ngOnInit(): Promise<void> {
    return this.fetchData();
  }

  async refreshData(refresher?: IonRefresher): Promise<void> {
    await this.course.invalidateSections(this.courseId).catch(() => undefined);
    await this.fetchData();
    void refresher?.complete();
  }

  private async fetchData(): Promise<void> {
    const load = ++this.lastLoad;
    try {
      await readToShow(() => this.readSections(() => load === this.lastLoad));
    } catch (error) {
      this.hasFailed = true;
      this.tellLoadFailure(error, 'core.course.couldnotloadsectioncontent');
    } finally {
      this.loaded = true;
    }
  }

  private async readSections(isLatest: () => boolean): Promise<void> {
    const isWanted = ({ modname, visibleoncoursepage }: CoreCourseModuleData): boolean =>
      modname === this.modName && visibleoncoursepage !== 0;
    const sections = await this.contents.getSections({ id: this.courseId });
    if (isLatest()) {
      this.sections = sections
        .filter(({ hiddenbynumsections }) => !hiddenbynumsections)
        .map(section => ({ ...section, modules: section.modules?.filter(isWanted) }))
        .filter(({ modules }) => modules?.length);
      this.hasFailed = false;
    }
  }
}
