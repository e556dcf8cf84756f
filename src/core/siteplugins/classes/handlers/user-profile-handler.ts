import {
  CoreUserDelegate,
  CoreUserProfileHandler,
  CoreUserProfileHandlerData,
} from '@core/user/providers/user-delegate';
import type { CoreUserProfile } from '@core/user/site-functions';
import type { CoreSitePluginsProvider } from '../../providers/siteplugins';
import type {
  CoreSitePluginsHandlerSchema,
  CoreSitePluginsInitResult,
  CoreSitePluginsPluginRecord,
} from '../../types';
import { CoreSitePluginsRenewableHandler } from './renewable-handler';

/** Adds a plugin's page to user profiles. */
export class CoreSitePluginsUserProfileHandler
  extends CoreSitePluginsRenewableHandler
  implements CoreUserProfileHandler
{
  readonly priority: number;
  readonly type: string;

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
    this.type =
      handlerSchema.type === CoreUserDelegate.TYPE_COMMUNICATION
        ? CoreUserDelegate.TYPE_COMMUNICATION
        : CoreUserDelegate.TYPE_NEW_PAGE;
  }

  /** Uses the existing `init` result, even while a new one is being requested. */
  isEnabledForUser({ id }: CoreUserProfile, courseId?: number): boolean | Promise<boolean> {
    const { restricttocurrentuser, restricttoenrolledcourses } = this.handlerSchema;
    const { restrict } = this.initResult;

    return (
      this.sitePluginsProvider.isHandlerEnabledForUser(id, restricttocurrentuser, restrict) &&
      this.sitePluginsProvider.isHandlerEnabledForCourse(courseId ?? 0, restricttoenrolledcourses, restrict)
    );
  }

  getDisplayData(): CoreUserProfileHandlerData {
    const { displaydata, method } = this.handlerSchema;

    return {
      title: this.title,
      icon: displaydata?.icon,
      class: displaydata?.class,
      action: (_event, navCtrl, user, courseId) => {
        void navCtrl?.push('CoreSitePluginsPluginPage', {
          title: this.title,
          component: this.plugin.component,
          method,
          args: { courseid: courseId, userid: user.id },
          initResult: this.initResult,
        });
      },
    };
  }
}
