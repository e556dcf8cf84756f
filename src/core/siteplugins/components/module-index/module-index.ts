import { Component, Input, OnDestroy, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import type { CoreDownloadStatus } from '@constants';
import { CoreCourseHelperProvider } from '@core/course/providers/helper';
import {
  CoreCourseModuleDelegate,
  CoreCourseModuleMainComponent,
} from '@core/course/providers/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/course/providers/module-prefetch-delegate';
import type { CoreCourseModuleData } from '@core/course/site-functions';
import type { CoreEventObserver } from '@providers/events';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { isFalseOrZero, toNumber } from '@providers/utils/utils/flags';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import type { CoreSitePluginsData, CoreSitePluginsInitResult } from '../../types';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** The menu entries that plugins can remove, with the fields of the definition for it. */
const MENU_ENTRIES = {
  displayOpenInBrowser: 'displayopeninbrowser',
  displayDescription: 'displaydescription',
  displayRefresh: 'displayrefresh',
  displayPrefetch: 'displayprefetch',
  displaySize: 'displaysize',
} as const;

type MenuEntry = keyof typeof MENU_ENTRIES;

/** An activity of a plugin: the plugin's content, and the menu that every activity has. */
@Component({
  selector: 'core-site-plugins-module-index',
  templateUrl: 'module-index.html',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreNavBarButtonsComponent,
    CoreSitePluginsPluginContentComponent,
    TranslatePipe,
  ],
})
export class CoreSitePluginsModuleIndexComponent implements CoreCourseModuleMainComponent, OnInit, OnDestroy {
  @Input() module?: CoreCourseModuleData;
  @Input({ transform: toNumber }) courseId?: number;
  /** The title of the page that contains the activity. */
  @Input() pageTitle?: string;

  /** Identifies the files of the activity and the status of its download. */
  component?: string;
  method?: string;
  args?: CoreSitePluginsData;
  initResult?: CoreSitePluginsInitResult;
  jsData?: CoreSitePluginsData;

  displayOpenInBrowser = true;
  displayDescription = true;
  displayRefresh = true;
  displayPrefetch = true;
  displaySize = true;

  /** HTML. */
  description?: string;
  externalUrl?: string;
  refreshIcon = 'spinner';

  // Download entries of the menu, updated by `fillContextMenu`.
  size?: string | number;
  prefetchStatusIcon?: string;
  prefetchStatus?: CoreDownloadStatus;
  prefetchText?: string;
  contextMenuStatusObserver?: CoreEventObserver;

  @ViewChild(CoreSitePluginsPluginContentComponent) content?: CoreSitePluginsPluginContentComponent;

  protected isDestroyed = false;

  private readonly courseHelper = inject(CoreCourseHelperProvider);
  private readonly modules = inject(CoreCourseModuleDelegate);
  private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
  private readonly sitePlugins = inject(CoreSitePluginsProvider);
  private readonly textUtils = inject(CoreTextUtilsProvider);
  private readonly translate = inject(TranslateService);

  /** Whether there is content that can be reloaded. */
  get loaded(): boolean {
    return !!this.content?.dataLoaded;
  }

  ngOnInit(): void {
    const { module, courseId } = this;
    if (!module) {
      return;
    }
    this.description = module.description;
    this.externalUrl = module.url;

    const handler = this.sitePlugins.getSitePluginHandler(this.modules.getHandlerName(module.modname));
    if (handler) {
      this.component = handler.plugin.component;
      this.method = handler.handlerSchema.method;
      this.args = { courseid: courseId, cmid: module.id };
      this.initResult = handler.initResult;
      this.jsData = { module, courseId };
      for (const entry of Object.keys(MENU_ENTRIES) as MenuEntry[]) {
        this[entry] = !isFalseOrZero(handler.handlerSchema[MENU_ENTRIES[entry]]);
      }
    }
  }

  ngOnDestroy(): void {
    this.isDestroyed = true;
    this.contextMenuStatusObserver?.off();
  }

  /** When it has finished, the refresher or the menu is told. */
  async doRefresh(refresher?: unknown, done?: () => void): Promise<void> {
    try {
      if (this.content) {
        this.refreshIcon = 'spinner';
        await this.content.refreshContent(false);
      }
    } finally {
      void (refresher as IonRefresher | undefined)?.complete();
      done?.();
    }
  }

  contentLoading(): void {
    this.refreshIcon = 'spinner';
  }

  contentLoaded(refresh?: boolean): void {
    this.refreshIcon = 'refresh';
    if (!this.isDestroyed && this.prefetchDelegate.getPrefetchHandlerFor(this.module!)) {
      // If this fails, the download entries are missing in the menu.
      this.courseHelper
        .fillContextMenu(this, this.module!, this.courseId!, refresh, this.component)
        .catch(() => undefined);
    }
  }

  expandDescription(): void {
    const { component, courseId, description, module } = this;
    this.textUtils.expandText(
      this.translate.instant('core.description'),
      description,
      component,
      module?.id,
      [],
      true,
      'module',
      module?.id,
      courseId,
    );
  }

  prefetch(done?: () => void): void {
    void this.courseHelper.contextMenuPrefetch(this, this.module!, this.courseId!, done);
  }

  removeFiles(): void {
    void this.courseHelper.confirmAndRemoveFiles(this.module!, this.courseId!);
  }

  callComponentFunction(name: string, params?: unknown[], callWhenCreated?: boolean): any {
    return this.content?.callComponentFunction(name, params, callWhenCreated);
  }

  // The activity's page calls the plugin itself. A course that consists of one activity has no such events.

  ionViewDidEnter(): void {}

  ionViewDidLeave(): void {}

  /** Whether a menu entry is shown. The plugin's script may change this at any time. */
  protected isDisplayed(entry: MenuEntry): boolean {
    return this[entry] && this.content?.compileComponent?.componentInstance?.[entry] !== false;
  }
}
