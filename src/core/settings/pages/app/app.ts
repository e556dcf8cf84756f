import { Component, ViewChild, inject } from '@angular/core';
import { IonContent, IonHeader, IonItem, IonLabel, IonList, IonTitle, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreComponentsModule } from '@components/components.module';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreDirectivesModule } from '@directives/directives.module';
import { CoreAppProvider } from '@providers/app';
import { CorePageParams } from '@providers/navigator';

interface CoreAppSettingsEntry {
  icon: string;
  title: string;
  page: string;
  params?: CorePageParams;
}

const ENTRIES: CoreAppSettingsEntry[] = [
  { icon: 'construct', title: 'core.settings.general', page: 'CoreSettingsGeneralPage' },
  { icon: 'stats-chart', title: 'core.settings.spaceusage', page: 'CoreSettingsSpaceUsagePage' },
  { icon: 'sync', title: 'core.settings.synchronization', page: 'CoreSettingsSynchronizationPage' },
  { icon: 'people', title: 'core.settings.about', page: 'CoreSettingsAboutPage' },
];

const SHARED_FILES: CoreAppSettingsEntry = {
  icon: 'folder',
  title: 'core.sharedfiles.sharedfiles',
  page: 'CoreSharedFilesListPage',
  params: { manage: true },
};

/** The settings of the app itself, the same for every site. */
@Component({
  selector: 'page-core-app-settings',
  templateUrl: 'app.html',
  imports: [
    IonContent,
    IonHeader,
    IonItem,
    IonLabel,
    IonList,
    IonTitle,
    IonToolbar,
    TranslatePipe,
    ...CoreComponentsModule,
    ...CoreDirectivesModule,
  ],
})
export class CoreAppSettingsPage {
  @ViewChild(CoreSplitViewComponent) private splitView!: CoreSplitViewComponent;

  // Only that system hands files over by way of the app's own folder.
  readonly entries = inject(CoreAppProvider).isIOS()
    ? [...ENTRIES.slice(0, 3), SHARED_FILES, ...ENTRIES.slice(3)]
    : ENTRIES;
  selectedPage?: string;

  openHandler(page: string, params?: CorePageParams): void {
    this.selectedPage = page;
    void this.splitView.push(page, params);
  }
}
