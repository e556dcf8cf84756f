import type { Type } from '@angular/core';
import type { CoreCourseFormatHandler } from '@core/course/providers/format-delegate';
import type { CoreSitePluginsHandlerSchema } from '../../types';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** Handles a course format of a plugin. */
export class CoreSitePluginsCourseFormatHandler
  extends CoreSitePluginsBaseHandler
  implements CoreCourseFormatHandler
{
  constructor(
    name: string,
    readonly format: string,
    readonly handlerSchema: CoreSitePluginsHandlerSchema,
  ) {
    super(name);
  }

  canViewAllSections(): boolean {
    return this.read('canviewallsections');
  }

  displayEnableDownload(): boolean {
    return this.read('displayenabledownload');
  }

  displaySectionSelector(): boolean {
    return this.read('displaysectionselector');
  }

  /** If the format has no contents of its own, the page's default layout is used. */
  async getCourseFormatComponent(): Promise<Type<unknown> | undefined> {
    if (!this.handlerSchema.method) {
      return undefined;
    }

    return (await import('../../components/course-format/course-format'))
      .CoreSitePluginsCourseFormatComponent;
  }

  private read(flag: 'canviewallsections' | 'displayenabledownload' | 'displaysectionselector'): boolean {
    return flag in this.handlerSchema ? (this.handlerSchema[flag] as boolean) : true;
  }
}
