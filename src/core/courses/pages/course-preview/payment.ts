import { inject } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import type { Subscription } from 'rxjs';
import type { CoreSite } from '@classes/site';
import { CoreAppProvider } from '@providers/app';

interface PaymentAddresses {
  /** The page on which the payment starts. */
  enrol: string;
  /** The page that is opened at the end. */
  course: string;
  /** The page to which the payment service redirects the user. */
  return: string;
}

/** A payment in the in-app browser. It calls `onBack` when the user has returned. */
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
      // In a plain browser, the events of other windows aren't available.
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
      // On the desktop, some pages only fire "loadstop", and the user may switch windows without closing this one.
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
