import { Component, OnInit, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { loadPage } from '@app/pages';
import { CoreAppProvider } from '@providers/app';
import { CoreDbProvider } from '@providers/db';
import { CoreInitDelegate } from '@providers/init';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreLoginHelperProvider } from '../../providers/helper';

/** How long a page that was asked for before a restart is worth opening, in milliseconds. */
const REDIRECT_LIFETIME = 20_000;

/** The first page of the app. It decides where the user starts. */
@Component({
  selector: 'page-core-login-init',
  template: `<ion-content><ion-spinner class="core-init-spinner" aria-hidden="true" /></ion-content>`,
  styles: `
    .core-init-spinner {
      position: absolute;
      inset: 0;
      margin: auto;
    }
  `,
  imports: [IonContent, IonSpinner],
})
export class CoreLoginInitPage implements OnInit {
  private readonly app = inject(CoreAppProvider);
  private readonly databases = inject(CoreDbProvider);
  private readonly init = inject(CoreInitDelegate);
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly logger = inject(CoreLoggerProvider).getInstance('CoreLoginInitPage');
  private readonly sites = inject(CoreSitesProvider);

  async ngOnInit(): Promise<void> {
    this.loadNextPages();
    await this.init.ready();
    try {
      await this.goOn();
    } catch (error) {
      this.logger.error('The app cannot open its first page', error);
      // The login needs little more than the list of accounts.
      await this.loginHelper.goToLoginStart().catch(() => this.databases.reportUseless());
    }
  }

  /** The files of the page that comes next load while the app gets ready. */
  private loadNextPages(): void {
    for (const name of ['CoreMainMenuPage', 'CoreMainMenuMorePage', 'CoreLoginCredentialsPage']) {
      loadPage(name).catch(() => undefined);
    }
  }

  private async goOn(): Promise<void> {
    const { siteId, page, params, timemodified = 0 } = this.app.getRedirect();
    if (siteId) {
      // It serves once.
      this.app.storeRedirect('', '', {});
    }
    if (siteId && Date.now() - timemodified < REDIRECT_LIFETIME) {
      await this.loginHelper.loadSiteAndPage(page, params, siteId);
    } else if (this.sites.isLoggedIn() && !this.loginHelper.isSiteLoggedOut()) {
      await this.loginHelper.goToSiteInitialPage();
    } else {
      await this.loginHelper.goToLoginStart();
    }
  }
}
