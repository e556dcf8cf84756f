import { Component, Injector, Input, inject } from '@angular/core';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { reloadWhenCompletionChanges } from '@core/course/classes/completion-signal';
import { CoreCourseModuleComponent } from '@core/course/components/module/module';
import { CoreCourseContentsProvider } from '@core/course/providers/contents';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseSectionData } from '@core/course/site-functions';
import { CoreSiteHomeProvider } from '@core/sitehome/providers/sitehome';
import { CoreSitesProvider } from '@providers/sites';

/** The activities that belong to the whole site. */
@Component({
  selector: 'addon-block-sitemainmenu',
  templateUrl: 'sitemainmenu.html',
  imports: [CoreCourseModuleComponent, CoreLoadFailureComponent, PAGE_PARTS],
})
export class AddonBlockSiteMainMenuComponent extends CoreBlockBaseComponent {
  @Input() downloadEnabled?: boolean;

  readonly component = 'AddonBlockSiteMainMenu';
  readonly siteHomeId = inject(CoreSitesProvider).getCurrentSite()!.getSiteHomeId();
  mainMenuBlock?: CoreCourseSectionData;

  private readonly contents = inject(CoreCourseContentsProvider);
  private readonly course = inject(CoreCourseProvider);

  constructor() {
    super(inject(Injector), 'AddonBlockSiteMainMenuComponent');
    reloadWhenCompletionChanges(this, this.siteHomeId, () => this.loadContent());
  }

  override invalidateContent(): Promise<void> {
    return this.course.invalidateSections(this.siteHomeId);
  }

  override async fetchContent(): Promise<void> {
    const sections = await this.contents.getSections({ id: this.siteHomeId });
    this.mainMenuBlock = sections.find(({ section }) => section === CoreSiteHomeProvider.MAIN_MENU_SECTION);
  }
}
