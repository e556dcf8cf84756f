import { Component, OnInit, inject } from '@angular/core';
import { CoreCourseModuleComponent } from '@core/course/components/module/module';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import type { CoreCourseModuleData } from '@core/course/site-functions';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSiteHomeProvider } from '../../providers/sitehome';

/** The forum with the site's news. */
@Component({
  selector: 'core-sitehome-news',
  template: `
    @if (show) {
      <core-course-module [module]="module!" [courseId]="siteHomeId" />
    }
  `,
  imports: [CoreCourseModuleComponent],
})
export class CoreSiteHomeNewsComponent implements OnInit {
  readonly siteHomeId = inject(CoreSitesProvider).getCurrentSite()!.getSiteHomeId();
  module?: CoreCourseModuleData;
  show = false;

  private readonly course = inject(CoreCourseProvider);
  private readonly modules = inject(CoreCourseModuleDelegate);
  private readonly siteHome = inject(CoreSiteHomeProvider);

  async ngOnInit(): Promise<void> {
    try {
      const { cmid } = await this.siteHome.getNewsForum(this.siteHomeId);
      const module = await this.course.getModule(cmid, this.siteHomeId);
      module.handlerData = this.modules.getModuleDataFor(
        module.modname,
        module,
        this.siteHomeId,
        undefined,
        true,
      );
      this.module = module;
      this.show = true;
    } catch {
      // The site home has no news.
    }
  }
}
