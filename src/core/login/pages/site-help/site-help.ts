import { Component, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreConfigConstants } from '../../../../configconstants';

/** Questions and answers about the address of a site. */
@Component({
  selector: 'page-core-login-site-help',
  templateUrl: 'site-help.html',
  styleUrl: '../login-pages.scss',
  imports: [PAGE_PARTS, CoreModalHeaderComponent],
})
export class CoreLoginSiteHelpPage {
  private readonly translate = inject(TranslateService);

  readonly urlImageHtml = '<img src="assets/img/login/faq_url.png" alt="" role="presentation">';
  readonly setupLinkHtml = inject(CoreUrlUtilsProvider)
    .buildLink(CoreConfigConstants.newsitelink, CoreConfigConstants.newsitelink)
    .replace('<a ', `<a title="${this.translate.instant('core.login.faqsetupsitelinktitle')}" `);
}
