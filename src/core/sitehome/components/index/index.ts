import { Component, Input, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreBlockCourseBlocksComponent } from '@core/block/components/course-blocks/course-blocks';
import { CoreBlockDelegate } from '@core/block/providers/delegate';
import { CoreBlockHelperProvider } from '@core/block/providers/helper';
import { reloadWhenCompletionChanges } from '@core/course/classes/completion-signal';
import { CoreCourseModuleComponent } from '@core/course/components/module/module';
import { CoreCourseContentsProvider } from '@core/course/providers/contents';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseSectionData } from '@core/course/site-functions';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { A_WHILE, CoreOthersNews } from '@providers/others-news';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { CoreSiteHomeProvider } from '../../providers/sitehome';
import { CoreSiteHomeAllCourseListComponent } from '../items/all-course-list';
import { CoreSiteHomeCategoriesComponent } from '../items/categories';
import { CoreSiteHomeCourseSearchComponent } from '../items/course-search';
import { CoreSiteHomeEnrolledCourseListComponent } from '../items/enrolled-course-list';
import { CoreSiteHomeNewsComponent } from '../items/news';

/** The parts of the front page, by the site's numbers for them. */
const FRONT_PAGE_ITEMS: Record<string, string> = {
  0: 'news',
  2: 'categories',
  4: 'categories',
  5: 'enrolled-course-list',
  6: 'all-course-list',
  7: 'course-search',
};

/** The contents of a site's front page. */
@Component({
  selector: 'core-sitehome-index',
  templateUrl: 'index.html',
  imports: [
    CoreBlockCourseBlocksComponent,
    CoreCourseModuleComponent,
    CoreLoadFailureComponent,
    CoreSiteHomeAllCourseListComponent,
    CoreSiteHomeCategoriesComponent,
    CoreSiteHomeCourseSearchComponent,
    CoreSiteHomeEnrolledCourseListComponent,
    CoreSiteHomeNewsComponent,
    PAGE_PARTS,
  ],
})
export class CoreSiteHomeIndexComponent implements OnInit {
  @Input({ transform: isTrueOrOne }) downloadEnabled = false;

  readonly currentSite = inject(CoreSitesProvider).getCurrentSite()!;
  readonly siteHomeId = this.currentSite.getSiteHomeId();
  dataLoaded = false;
  section?: CoreCourseSectionData;
  items: string[] = [];
  hasContent = false;
  protected hasFailed = false;

  @ViewChild(CoreBlockCourseBlocksComponent) courseBlocksComponent?: CoreBlockCourseBlocksComponent;

  private readonly blockHelper = inject(CoreBlockHelperProvider);
  private readonly blocks = inject(CoreBlockDelegate);
  private readonly contents = inject(CoreCourseContentsProvider);
  private readonly course = inject(CoreCourseProvider);
  private readonly news = new CoreOthersNews(() => this.loadContent(), undefined, A_WHILE);
  private readonly siteHome = inject(CoreSiteHomeProvider);
  private readonly tellLoadFailure = injectLoadFailureTeller();
  /** Number of the latest load: results of older ones are ignored. */
  private lastLoad = 0;

  constructor() {
    reloadWhenSessionIsBack(() => this.doRefresh());
    reloadWhenCompletionChanges(this, this.siteHomeId, () => this.loadContent());
  }

  ngOnInit(): Promise<void> {
    return this.loadContent();
  }

  async doRefresh(refresher?: IonRefresher): Promise<void> {
    await Promise.all([
      this.course.invalidateSections(this.siteHomeId).catch(() => undefined),
      this.siteHome.invalidateNewsForum(this.siteHomeId).catch(() => undefined),
      this.currentSite.invalidateConfig().catch(() => undefined),
    ]);
    await Promise.all([this.loadContent(), this.courseBlocksComponent?.doRefresh()]);
    void refresher?.complete();
  }

  private async loadContent(): Promise<void> {
    const load = ++this.lastLoad;
    const isLatest = (): boolean => load === this.lastLoad;
    try {
      await this.news.show(() => this.readContent(isLatest));
    } catch (error) {
      if (isLatest()) {
        this.hasFailed = true;
        this.tellLoadFailure(error, 'core.course.couldnotloadsectioncontent');
      }
    }
    this.hasContent ||= this.items.length > 0;
    this.dataLoaded ||= isLatest();
  }

  private async readContent(isLatest: () => boolean): Promise<void> {
    const config = await this.currentSite.getConfig().catch(() => undefined);
    const codes = String(config?.['frontpageloggedin'] ?? this.siteHome.getFrontPage()).split(',');
    if (isLatest()) {
      this.items = [...new Set(codes.flatMap(code => FRONT_PAGE_ITEMS[code.trim()] ?? []))];
    }
    const sections = await this.contents.getSections({ id: this.siteHomeId });
    const filled = sections.filter(({ summary, modules }) => !!summary || !!modules?.length);
    const own = filled.find(({ section }) => section !== CoreSiteHomeProvider.MAIN_MENU_SECTION);
    // The section with the site's main menu is only shown if no block shows the menu.
    const shown = own ?? ((await this.hasMainMenu()) ? undefined : filled[0]);
    if (isLatest()) {
      this.section = shown && { ...shown, hasContent: true };
      this.hasContent = filled.length > 0 || this.items.length > 0;
      this.hasFailed = false;
    }
  }

  /** Whether a block beside the front page shows the site's main menu. */
  private async hasMainMenu(): Promise<boolean> {
    const blocks = await this.blockHelper.getCourseBlocks(this.siteHomeId).catch(() => []);

    return this.blocks.hasSupportedBlock(
      blocks.filter(({ name, visible }) => visible && name === 'site_main_menu'),
    );
  }
}
