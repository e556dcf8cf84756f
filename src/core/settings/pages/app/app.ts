import { Component, ViewChild, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreBackButtonDirective } from '@directives/back-button';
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
    CoreBackButtonDirective,
    CoreIconComponent,
    CoreSplitViewComponent,
    IonContent,
    IonHeader,
    IonItem,
    IonLabel,
    IonList,
    IonTitle,
    IonToolbar,
    TranslatePipe,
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
