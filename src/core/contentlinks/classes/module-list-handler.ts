import type { TranslateService } from '@ngx-translate/core';
import { CoreContentLinksAction } from '../providers/delegate';
import type { CoreContentLinksHelperProvider } from '../providers/helper';
import { CoreContentLinksHandlerBase } from './base-handler';
import { getModulePagePattern } from './module-links';

/** Handles links to the list of a course's activities of one type. */
export class CoreContentLinksModuleListHandler extends CoreContentLinksHandlerBase {
  /**
   * @param addon The name of the activity's module handler. If the site has disabled it, the links aren't handled.
   * @param modName The type of module, such as "forum".
   * @param title Translation key of the list's title.
   */
  constructor(
    protected readonly linkHelper: CoreContentLinksHelperProvider,
    protected readonly translate: TranslateService,
    addon: string,
    protected readonly modName: string,
    protected readonly title: string,
  ) {
    super();
    this.featureName = `CoreCourseModuleDelegate_${addon}`;
    this.pattern = getModulePagePattern(modName, 'index', ['id']);
  }

  override getActions(
    _siteIds: string[],
    _url: string,
    params: Record<string, string>,
  ): CoreContentLinksAction[] | Promise<CoreContentLinksAction[]> {
    return [
      {
        action: (siteId, navCtrl) => {
          const pageParams = {
            courseId: Number(params['id']),
            modName: this.modName,
            title: this.translate.instant(this.title),
          };
          void this.linkHelper.goInSite(navCtrl, 'CoreCourseListModTypePage', pageParams, siteId);
        },
      },
    ];
  }
}
