import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavStack } from '@providers/navigator';
import { CoreConfigConstants } from '../../../../configconstants';

/** Which app this is, and the ways to what support and lawyers ask for. */
@Component({
  selector: 'page-core-app-settings-about',
  templateUrl: 'about.html',
  imports: [PAGE_PARTS],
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
