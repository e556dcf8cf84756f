import { Component, Input, OnInit, ViewChild, inject } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { PAGE_PARTS } from '@components/page-parts';
import { toNumber } from '@providers/utils/utils/flags';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import type { CoreSitePluginsInitResult } from '../../types';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** A course tab with a plugin's content. */
@Component({
  selector: 'core-site-plugins-course-option',
  templateUrl: 'course-option.html',
  imports: [CoreNavBarButtonsComponent, CoreSitePluginsPluginContentComponent, PAGE_PARTS],
})
export class CoreSitePluginsCourseOptionComponent implements OnInit {
  @Input({ transform: toNumber }) courseId?: number;
  @Input() handlerUniqueName?: string;

  component?: string;
  method?: string;
  args?: Record<string, unknown>;
  initResult?: CoreSitePluginsInitResult;

  @ViewChild(CoreSitePluginsPluginContentComponent) content?: CoreSitePluginsPluginContentComponent;

  private readonly sitePlugins = inject(CoreSitePluginsProvider);

  ngOnInit(): void {
    const handler = this.sitePlugins.getSitePluginHandler(this.handlerUniqueName ?? '');
    if (handler) {
      this.component = handler.plugin.component;
      this.method = handler.handlerSchema.method;
      this.args = { courseid: this.courseId };
      this.initResult = handler.initResult;
    }
  }

  async refreshData(refresher: IonRefresher): Promise<void> {
    await this.content?.refreshContent(false).catch(() => undefined);
    void refresher.complete();
  }
}
