import { Component, ElementRef, OnInit, ViewChild, inject } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslateService } from '@ngx-translate/core';
import { CoreSitePublicConfig } from '@classes/site';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreEventsProvider } from '@providers/events';
import { CoreNavParams, CoreNavStack } from '@providers/navigator';
import { CoreSiteIdentityProvider } from '@providers/site-functions';
import { CoreLoginOrigin, CoreSiteCheckResult, CoreSitesProvider } from '@providers/sites';
import { tellWhenSlow } from '@providers/utils/async';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreConfigConstants } from '../../../../configconstants';
import { CoreLoginIdentityProvidersComponent } from '../../components/identity-providers/identity-providers';
import { CoreLoginPasswordFieldComponent } from '../../components/password-field/password-field';
import { CoreLoginSiteIdentityComponent } from '../../components/site-identity/site-identity';
import { CoreLoginHelperProvider } from '../../providers/helper';

/** The login to one site with user name and password. */
@Component({
  selector: 'page-core-login-credentials',
  templateUrl: 'credentials.html',
  styleUrl: '../login-pages.scss',
  imports: [
    PAGE_PARTS,
    CoreLoginIdentityProvidersComponent,
    CoreLoginPasswordFieldComponent,
    CoreLoginSiteIdentityComponent,
    IonInput,
    ReactiveFormsModule,
  ],
})
export class CoreLoginCredentialsPage implements OnInit {
  private readonly navCtrl = inject(CoreNavStack);
  private readonly params = inject(CoreNavParams);
  private readonly sites = inject(CoreSitesProvider);
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly events = inject(CoreEventsProvider);
  private readonly translate = inject(TranslateService);

  @ViewChild('credentialsForm') private formElement?: ElementRef<HTMLFormElement>;

  siteUrl: string = this.params.get('siteUrl');
  siteConfig?: CoreSitePublicConfig = this.params.get('siteConfig');
  siteChecked = false;
  pageLoaded = false;
  loadingMessage?: string;
  isBrowserSSO = false;
  readonly isFixedUrlSet = this.loginHelper.isFixedUrlSet();
  showForgottenPassword = true;
  logoUrl?: string;
  siteName?: string;
  identityProviders: CoreSiteIdentityProvider[] = [];
  canSignup = false;
  authInstructions?: string;

  readonly credForm = new FormGroup({
    username: new FormControl<string>(this.params.get('username') ?? '', {
      nonNullable: true,
      validators: Validators.required,
    }),
    password: new FormControl('', { nonNullable: true, validators: Validators.required }),
  });

  readonly urlToOpen?: string = this.params.get('urlToOpen');
  readonly origin?: CoreLoginOrigin = this.params.get('origin');
  private siteId?: string;
  private checkResult?: CoreSiteCheckResult;
  private eventThrown = false;
  private viewLeft = false;
  private isLoggingIn = false;

  async ngOnInit(): Promise<void> {
    this.treatSiteConfig();
    if (this.isFixedUrlSet) {
      await this.checkSite(this.siteUrl);
    } else {
      this.siteChecked = true;
      this.pageLoaded = true;
    }
  }

  ionViewDidEnter(): void {
    this.viewLeft = false;
  }

  ionViewDidLeave(): void {
    this.viewLeft = true;
    this.events.trigger(CoreEventsProvider.LOGIN_SITE_UNCHECKED, { config: this.siteConfig }, this.siteId);
  }

  /** Checks which login methods the site has. */
  async checkSite(siteUrl: string): Promise<void> {
    this.pageLoaded = false;
    this.loadingMessage = undefined;
    try {
      const result = await tellWhenSlow(
        this.sites.checkSite(siteUrl),
        () => (this.loadingMessage = this.translate.instant('core.login.siteslow')),
      );
      await this.sites.checkRequiredMinimumVersion(result.config);
      this.checkResult = result;
      this.siteChecked = true;
      this.siteUrl = result.siteUrl;
      this.siteConfig = result.config;
      this.treatSiteConfig();
      this.isBrowserSSO = this.loginHelper.isSSOLoginNeeded(result.code);
      if (result.warning) {
        void this.domUtils.showErrorModal(result.warning, true, 4000);
      }
      if (!this.eventThrown && !this.viewLeft) {
        this.eventThrown = true;
        this.events.trigger(CoreEventsProvider.LOGIN_SITE_CHECKED, { config: this.siteConfig });
      }
    } catch (error) {
      void this.domUtils.showErrorModal(error);
    } finally {
      this.pageLoaded = true;
    }
  }

  async login(event?: Event): Promise<void> {
    event?.preventDefault();
    event?.stopPropagation();

    if (!this.siteChecked) {
      await this.checkSite(this.siteUrl);
    } else if (this.isBrowserSSO) {
      const { siteUrl, code, service, config } = this.checkResult!;
      await this.loginHelper
        .confirmAndOpenBrowserForSSOLogin(
          siteUrl,
          code,
          service,
          config?.launchurl,
          this.urlToOpen,
          this.origin,
        )
        .catch(error => this.domUtils.showErrorModal(error));
    } else if (!this.isLoggingIn && this.credForm.valid) {
      // The Enter key and a tap on the button may both submit the form.
      this.isLoggingIn = true;
      await this.logInWithPassword().finally(() => (this.isLoggingIn = false));
    }
  }

  forgottenPassword(): void {
    void this.loginHelper.forgottenPasswordClicked(
      this.navCtrl,
      this.siteUrl,
      this.credForm.value.username ?? '',
      this.siteConfig,
    );
  }

  signup(): void {
    void this.navCtrl.push('CoreLoginEmailSignupPage', { siteUrl: this.siteUrl });
  }

  openAppSettings(): void {
    void this.navCtrl.push('CoreAppSettingsPage');
  }

  private async logInWithPassword(): Promise<void> {
    if (!(await this.loginHelper.maySendPassword(this.siteUrl))) {
      return;
    }
    const { username, password } = this.credForm.getRawValue();
    const modal = this.domUtils.showModalLoading('core.login.authenticating', true);
    try {
      const data = await this.sites.getUserToken(this.siteUrl, username.trim(), password);
      this.siteId = await this.sites.newSite(
        data.siteUrl,
        data.token,
        data.privateToken,
        true,
        undefined,
        this.origin,
      );
      this.domUtils.triggerFormSubmittedEvent(this.formElement, true);
      await this.loginHelper.goToSiteInitialPage(undefined, undefined, undefined, undefined, this.urlToOpen);
    } catch (error) {
      this.loginHelper.treatUserTokenError(this.siteUrl, error);
    } finally {
      void modal.dismiss();
    }
  }

  private treatSiteConfig(): void {
    const config = this.siteConfig;
    if (!config) {
      return;
    }
    const disabledFeatures = this.loginHelper.getDisabledFeatures(config);
    this.logoUrl = this.loginHelper.getLogoUrl(config);
    this.siteName = CoreConfigConstants.sitename || config.sitename;
    this.identityProviders = this.loginHelper.getValidIdentityProviders(config, disabledFeatures);
    this.showForgottenPassword = !this.loginHelper.isForgottenPasswordDisabled(config, disabledFeatures);
    this.canSignup =
      config.registerauth === 'email' && !this.loginHelper.isEmailSignupDisabled(config, disabledFeatures);
    this.authInstructions =
      config.authinstructions || (this.canSignup ? this.translate.instant('core.login.loginsteps') : '');
  }
}
