import { Component, OnInit, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreLoginSiteIdentityComponent } from '../../components/site-identity/site-identity';
import { CoreLoginHelperProvider } from '../../providers/helper';
import { PASSWORD_PAGE } from '../../site-functions';

/** The site requires a new password first. It can only be changed on the site itself. */
@Component({
  selector: 'page-core-login-change-password',
  templateUrl: 'change-password.html',
  styleUrl: '../login-pages.scss',
  imports: [PAGE_PARTS, CoreLoginSiteIdentityComponent],
})
export class CoreLoginChangePasswordPage implements OnInit {
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly sites = inject(CoreSitesProvider);

  protected readonly siteId: string = inject(CoreNavParams).get('siteId');

  protected readonly site = inject(CoreSitesProvider).getCurrentSite();
  protected logoUrl?: string;

  async ngOnInit(): Promise<void> {
    this.logoUrl = this.loginHelper.getLogoUrl(await this.site?.getPublicConfig().catch(() => undefined));
  }

  async openChangePasswordPage(): Promise<void> {
    const site = await this.sites.getSite(this.siteId);
    await site.openInAppWithAutoLogin(site.getURL() + PASSWORD_PAGE);
  }

  /** If the password wasn't changed, the site reports that in its next answer, which opens this page again. */
  async goOn(): Promise<void> {
    const modal = this.domUtils.showModalLoading();
    await this.loginHelper.passObstacle().finally(() => modal.dismiss());
  }

  logout(): void {
    void this.loginHelper.leaveSite();
  }
}
