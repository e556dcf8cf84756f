import { Directive, Input } from '@angular/core';
import { promiseFails } from '@providers/utils/async';
import { isFalseOrZero } from '@providers/utils/utils/flags';
import { CoreSitePluginsCallWSBaseDirective } from './call-ws-directive';

/** Base of the attributes that call a function when their element is clicked. */
@Directive({ host: { '(click)': 'onClick($event)' } })
export class CoreSitePluginsCallWSOnClickBaseDirective extends CoreSitePluginsCallWSBaseDirective {
  /** What the user is asked before. Empty: whether they are sure. */
  @Input() confirmMessage?: string;
  /** Whether the user is told when the call fails. Absent: yes. */
  @Input() showError?: unknown;

  private isCalling = false;

  async onClick(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    // People tap twice when nothing seems to happen. What they send must arrive once.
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
