import type { Type } from '@angular/core';
import { getModuleIconSrc } from '@core/course/providers/course/module-types';
import type {
  CoreCourseModuleHandler,
  CoreCourseModuleHandlerData,
} from '@core/course/providers/module-delegate';
import type { CoreCourseModuleData } from '@core/course/site-functions';
import type {
  CoreSitePluginsHandlerSchema,
  CoreSitePluginsInitResult,
  CoreSitePluginsPluginRecord,
} from '../../types';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** Handles activities of a plugin. */
export class CoreSitePluginsModuleHandler
  extends CoreSitePluginsBaseHandler
  implements CoreCourseModuleHandler
{
  constructor(
    name: string,
    readonly modName: string,
    readonly plugin: CoreSitePluginsPluginRecord,
    readonly handlerSchema: CoreSitePluginsHandlerSchema,
    readonly initResult: CoreSitePluginsInitResult,
  ) {
    super(name);
  }

  getData(module: CoreCourseModuleData): CoreCourseModuleHandlerData {
    const { displaydata, offlinefunctions } = this.handlerSchema;

    return {
      icon: this.getIconSrc() || getModuleIconSrc(module.modname, module.modicon),
      title: module.name,
      class: displaydata?.class,
      showDownloadButton: !!Object.keys(offlinefunctions ?? {}).length,
      action: (_event, navCtrl, mod, courseId, options, params) =>
        void navCtrl.push(
          'CoreSitePluginsModuleIndexPage',
          { title: mod.name, module: mod, courseId, ...params },
          options,
        ),
    };
  }

  getIconSrc(): string | undefined {
    return this.handlerSchema.displaydata?.icon;
  }

  async getMainComponent(): Promise<Type<any>> {
    const { CoreSitePluginsModuleIndexComponent } =
      await import('../../components/module-index/module-index');

    return CoreSitePluginsModuleIndexComponent;
  }
}
