import { Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreBackButtonDirective } from '@directives/back-button';
import { CoreLinkDirective } from '@directives/link';
import { CoreNavStack } from '@providers/navigator';
import { CoreConfigConstants } from '../../../../configconstants';

/** Which app this is, and the ways to what support and lawyers ask for. */
@Component({
  selector: 'page-core-app-settings-about',
  templateUrl: 'about.html',
  imports: [
    CoreBackButtonDirective,
    CoreIconComponent,
    CoreLinkDirective,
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
export class CoreSettingsAboutPage {
  private readonly navCtrl = inject(CoreNavStack);

  readonly appName = CoreConfigConstants.appname;
  readonly versionName = CoreConfigConstants.versionname;
  readonly privacyPolicy = CoreConfigConstants.privacypolicy;

  openPage(page: string): void {
    void this.navCtrl.push(page);
  }
}
