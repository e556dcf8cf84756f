import { Component, inject } from '@angular/core';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';

/** Explains what to do if a site can't be reached. */
@Component({
  selector: 'page-core-login-site-error',
  templateUrl: 'site-error.html',
  styleUrl: '../login-pages.scss',
  imports: [PAGE_PARTS, CoreModalHeaderComponent],
})
export class CoreLoginSiteErrorPage {
  private readonly modal = inject(CoreModalRef);
  private readonly params = inject(CoreNavParams);

  readonly siteUrl: string = this.params.get('siteUrl');
  /** The problem that the site's administrator should solve. May contain markup. */
  readonly issue?: string = this.params.get('issue');

  readonly closeModal = (): void => {
    void this.modal.dismiss();
  };
}
