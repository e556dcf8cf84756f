import { Component, Injector, Input, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { reloadWhenCompletionChanges } from '@core/course/classes/completion-signal';
import { CoreCourseModuleComponent } from '@core/course/components/module/module';
import { CoreCourseContentsProvider } from '@core/course/providers/contents';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseSectionData } from '@core/course/site-functions';
import { CoreSitesProvider } from '@providers/sites';

/** The main menu of a site stands in the first section of its home. */
const MAIN_MENU_SECTION = 0;

/** The activities that belong to the whole site. */
@Component({
  selector: 'addon-block-sitemainmenu',
  templateUrl: 'sitemainmenu.html',
  imports: [CoreCourseModuleComponent, PAGE_PARTS],
})
export class AddonBlockSiteMainMenuComponent extends CoreBlockBaseComponent {
  @Input() downloadEnabled?: boolean;

  readonly component = 'AddonBlockSiteMainMenu';
  readonly siteHomeId = inject(CoreSitesProvider).getCurrentSite()!.getSiteHomeId();
  mainMenuBlock?: CoreCourseSectionData;

  protected override fetchContentDefaultError = 'Error getting main menu data.';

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
    this.mainMenuBlock = sections.find(({ section }) => section === MAIN_MENU_SECTION);
  }
}
