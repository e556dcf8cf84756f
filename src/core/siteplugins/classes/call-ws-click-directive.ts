import { Directive, Input } from '@angular/core';
import { promiseFails } from '@providers/utils/async';
import { isFalseOrZero } from '@providers/utils/utils/flags';
import { CoreSitePluginsCallWSBaseDirective } from './call-ws-directive';

/** Base class of the directives that call a site function when their element is clicked. */
@Directive({ host: { '(click)': 'onClick($event)' } })
export class CoreSitePluginsCallWSOnClickBaseDirective extends CoreSitePluginsCallWSBaseDirective {
  /** The question before the call. If empty, a general question is used. */
  @Input() confirmMessage?: string;
  /** Whether to show an error if the call fails. Default: yes. */
  @Input() showError?: unknown;

  private isCalling = false;

  async onClick(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    // Ignores further taps while the call is running, so that the data is sent only once.
    if (this.isCalling) {
      return;
    }
    this.isCalling = true;
    try {
      if (!(await this.isConfirmed())) {
        return;
      }
      const modal = this.domUtils.showModalLoading();
      try {
        await this.callWS();
      } catch (error) {
        if (!isFalseOrZero(this.showError)) {
          void this.domUtils.showErrorModalDefault(error, 'core.serverconnection', true);
        }
      } finally {
        void modal.dismiss();
      }
    } finally {
      this.isCalling = false;
    }
  }

  private async isConfirmed(): Promise<boolean> {
    const { confirmMessage } = this;

    return (
      confirmMessage === undefined ||
      !(await promiseFails(
        this.domUtils.showConfirm(confirmMessage || this.translate.instant('core.areyousure')),
      ))
    );
  }
}
