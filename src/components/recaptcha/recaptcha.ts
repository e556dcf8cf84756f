import { Component, Input, OnInit, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLangProvider } from '@providers/lang';
import { CoreNavigator } from '@providers/navigator';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreRecaptchaModalComponent, CoreRecaptchaResult } from './recaptcha-modal';

/** The security question (reCAPTCHA) of a form. It is a page of the site that opens in a modal. */
@Component({
  selector: 'core-recaptcha',
  templateUrl: './recaptcha.html',
  imports: [IonButton, TranslatePipe],
})
export class CoreRecaptchaComponent implements OnInit {
  /** Receives the answer. */
  @Input() model: Record<string, any> = {};
  /** Without a key, there is no question. */
  @Input() publicKey?: string;
  /** The field of `model` that receives the answer. */
  @Input() modelValueName = 'recaptcharesponse';
  /** Default: the current site. */
  @Input() siteUrl?: string;

  protected expired = false;

  private readonly lang = inject(CoreLangProvider).getCurrentLanguage();
  private readonly navigator = inject(CoreNavigator);
  private readonly sites = inject(CoreSitesProvider);
  private readonly textUtils = inject(CoreTextUtilsProvider);

  ngOnInit(): void {
    this.siteUrl ||= this.sites.getCurrentSite()?.getURL();
  }

  protected async answerRecaptcha(): Promise<void> {
    const page = `webservice/recaptcha.php?lang=${encodeURIComponent(await this.lang)}`;
    const modal = await this.navigator.openModal<CoreRecaptchaResult>(
      CoreRecaptchaModalComponent,
      { src: this.textUtils.concatenatePaths(this.siteUrl, page) },
      { cssClass: 'core-modal-fullscreen' },
    );

    const { data } = await modal.dismissed;
    if (data) {
      this.expired = data.expired;
      this.model[this.modelValueName] = data.value;
    }
  }
}
