import { inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import type { Subscription } from 'rxjs';
import type { CoreSite } from '@classes/site';
import { CoreAppProvider } from '@providers/app';

interface PaymentAddresses {
  /** Where the payment begins. */
  enrol: string;
  /** Where it leads in the end. */
  course: string;
  /** Where the payment service sends the user back to. */
  return: string;
}

/** A payment in the in-app browser. It tells when the user is back from it. */
export class CoreCoursesPayment {
  private readonly app = inject(CoreAppProvider);
  private readonly platform = inject(Platform);
  private subscriptions: Subscription[] = [];

  constructor(
    private readonly site: CoreSite,
    private readonly addresses: PaymentAddresses,
    private readonly onBack: () => void,
  ) {}

  async start(): Promise<void> {
    const browser = await this.site.openInAppWithAutoLogin(this.addresses.enrol);
    const isDesktop = this.app.isDesktop();
    if (!browser || !(isDesktop || this.app.isMobile())) {
      // A plain browser tells nothing of its other windows.
      return;
    }
    this.end();
    let hasPaid = false;
    const loaded = (event?: { url?: string }): void => {
      const url = event?.url ?? '';
      if (url.includes(this.addresses.return)) {
        hasPaid = true;
      } else if (hasPaid && url.includes(this.addresses.course)) {
        closed();
        browser.close();
      }
    };
    const closed = (): void => {
      this.end();
      this.onBack();
    };
    this.subscriptions = [
      browser.on('loadstart').subscribe(loaded),
      browser.on('exit').subscribe(closed),
      // Some pages tell only of their end there, and the user may change the window by hand.
      ...(isDesktop
        ? [browser.on('loadstop').subscribe(loaded), this.platform.resume.subscribe(() => this.onBack())]
        : []),
    ];
  }

  end(): void {
    this.subscriptions.forEach(subscription => subscription.unsubscribe());
    this.subscriptions = [];
  }
}
