import { Component, inject } from '@angular/core';
import { IonContent, IonHeader, IonItem, IonLabel, IonList, IonTitle, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreComponentsModule } from '@components/components.module';
import { CoreDirectivesModule } from '@directives/directives.module';
import { CoreNavStack } from '@providers/navigator';
import { CoreConfigConstants } from '../../../../configconstants';

/** Which app this is, and the ways to what support and lawyers ask for. */
@Component({
  selector: 'page-core-app-settings-about',
  templateUrl: 'about.html',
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
export class CoreSettingsAboutPage {
  private readonly navCtrl = inject(CoreNavStack);

  readonly appName = CoreConfigConstants.appname;
  readonly versionName = CoreConfigConstants.versionname;
  readonly privacyPolicy = CoreConfigConstants.privacypolicy;

  openPage(page: string): void {
    void this.navCtrl.push(page);
  }
}
