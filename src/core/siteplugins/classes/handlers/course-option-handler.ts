import type { Injector } from '@angular/core';
import type {
  CoreCourseOptionsHandler,
  CoreCourseOptionsHandlerData,
  CoreCourseOptionsMenuHandlerData,
} from '@core/course/providers/options-delegate';
import type { CoreCoursesCourseData } from '@core/courses/site-functions';
import type { CoreSitePluginsProvider } from '../../providers/siteplugins';
import type {
  CoreSitePluginsHandlerSchema,
  CoreSitePluginsInitResult,
  CoreSitePluginsPluginRecord,
} from '../../types';
import { CoreSitePluginsRenewableHandler } from './renewable-handler';

/** Adds a plugin's page to courses, as a tab or as a menu entry. */
export class CoreSitePluginsCourseOptionHandler
  extends CoreSitePluginsRenewableHandler
  implements CoreCourseOptionsHandler
{
  readonly priority: number;
  readonly isMenuHandler: boolean;

  /** @param title Translation key. */
  constructor(
    name: string,
    readonly title: string,
    readonly plugin: CoreSitePluginsPluginRecord,
    readonly handlerSchema: CoreSitePluginsHandlerSchema,
    initResult: CoreSitePluginsInitResult,
    protected readonly sitePluginsProvider: CoreSitePluginsProvider,
  ) {
    super(name, initResult);
    this.priority = handlerSchema.priority ?? 0;
    this.isMenuHandler = !!handlerSchema.ismenuhandler;
  }

  async isEnabledForCourse(courseId: number): Promise<boolean> {
    await this.updatingDefer?.promise;

    return this.sitePluginsProvider.isHandlerEnabledForCourse(
      courseId,
      this.handlerSchema.restricttoenrolledcourses,
      this.initResult.restrict,
    );
  }

  async getDisplayData(): Promise<CoreCourseOptionsHandlerData> {
    const { CoreSitePluginsCourseOptionComponent } =
      await import('../../components/course-option/course-option');

    return {
      title: this.title,
      class: this.handlerSchema.displaydata?.class,
      component: CoreSitePluginsCourseOptionComponent,
      componentData: { handlerUniqueName: this.name },
    };
  }

  getMenuDisplayData(_injector: Injector, { id }: CoreCoursesCourseData): CoreCourseOptionsMenuHandlerData {
    const { displaydata, method } = this.handlerSchema;

    return {
      title: this.title,
      class: displaydata?.class,
      icon: displaydata?.icon || '',
      page: 'CoreSitePluginsPluginPage',
      pageParams: {
        title: this.title,
        component: this.plugin.component,
        method,
        args: { courseid: id },
        initResult: this.initResult,
      },
    };
  }

  prefetch({ id }: CoreCoursesCourseData): Promise<unknown> {
    return this.sitePluginsProvider.prefetchFunctions(
      this.plugin.component,
      { courseid: id },
      this.handlerSchema,
      id,
      undefined,
      true,
    );
  }
}
