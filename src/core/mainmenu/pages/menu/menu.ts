import { Component, HostListener, OnDestroy, OnInit, ViewChild, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { Subscription } from 'rxjs';
import { CoreIonTabComponent } from '@components/ion-tabs/ion-tab';
import { CoreIonTabsComponent } from '@components/ion-tabs/ion-tabs';
import { CoreAppProvider } from '@providers/app';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreNavParams, CoreNavStack, CorePageParams } from '@providers/navigator';
import { CoreSitesProvider } from '@providers/sites';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/helper';
import { CoreLoadPageMainMenuData } from '@core/login/providers/helper';
import { CoreMainMenuDelegate, CoreMainMenuHandlerData } from '../../providers/delegate';
import { CoreMainMenuProvider } from '../../providers/mainmenu';

/** The root of a site that is open: its first entries as tabs, and More for all others. */
@Component({
  selector: 'page-core-mainmenu',
  templateUrl: 'menu.html',
  styleUrl: 'menu.scss',
  imports: [CoreIonTabComponent, CoreIonTabsComponent, TranslatePipe],
})
export class CoreMainMenuPage implements OnInit, OnDestroy {
  private readonly menu = inject(CoreMainMenuDelegate);
  private readonly menuProvider = inject(CoreMainMenuProvider);
  private readonly sites = inject(CoreSitesProvider);
  private readonly app = inject(CoreAppProvider);
  private readonly events = inject(CoreEventsProvider);
  private readonly links = inject(CoreContentLinksHelperProvider);
  private readonly navCtrl = inject(CoreNavStack);
  private readonly params = inject(CoreNavParams);

  tabs: CoreMainMenuHandlerData[] = [];
  loaded = false;
  showTabs = false;
  tabsPlacement: 'side' | 'bottom' = 'bottom';
  /** The page in the hidden tab, which has no entry of its own. */
  redirectPage?: string;
  redirectParams?: CorePageParams;

  @ViewChild('mainTabs') private mainTabs?: CoreIonTabsComponent;
  @ViewChild('hiddenTab') private hiddenTab?: CoreIonTabComponent;

  private readonly mainMenuId = this.app.getMainMenuId();
  private readonly siteId = this.sites.getCurrentSiteId();
  private entries: CoreMainMenuHandlerData[] = [];
  private pendingRedirect?: CoreLoadPageMainMenuData;
  private urlToOpen?: string;
  private subscription?: Subscription;
  private redirectObserver?: CoreEventObserver;

  ngOnInit(): void {
    if (this.params.get('redirectPage')) {
      this.pendingRedirect = {
        redirectPage: this.params.get('redirectPage'),
        redirectParams: this.params.get('redirectParams'),
      };
    }
    this.urlToOpen = this.params.get('urlToOpen');

    this.subscription = this.menu.getHandlers().subscribe(entries => {
      // An empty list after the logout must not take the tabs away while the page is still on the screen.
      if (this.sites.getCurrentSiteId() === this.siteId) {
        this.entries = entries;
        this.layOut();
        this.loaded = this.menu.areHandlersLoaded();
        if (this.loaded) {
          // The new tabs exist after the next rendering.
          setTimeout(() => this.openWhatWaits());
        }
      }
    });
    this.redirectObserver = this.events.on(
      CoreEventsProvider.LOAD_PAGE_MAIN_MENU,
      (data: CoreLoadPageMainMenuData) => this.redirect(data),
    );
    this.showTabs = true;
  }

  ngOnDestroy(): void {
    this.subscription?.unsubscribe();
    this.redirectObserver?.off();
    this.app.setMainMenuOpen(this.mainMenuId, false);
  }

  @HostListener('window:resize')
  layOut(): void {
    this.tabsPlacement = this.menuProvider.getTabPlacement(this.navCtrl);
    this.tabs = this.entries.slice(0, this.menuProvider.getTabCount());
  }

  private openWhatWaits(): void {
    if (this.pendingRedirect) {
      this.redirect(this.pendingRedirect);
      this.pendingRedirect = undefined;
    }
    // Whoever hears that the menu is open may send it a page at once.
    this.app.setMainMenuOpen(this.mainMenuId, true);
    if (this.urlToOpen) {
      void this.links.handleLink(this.urlToOpen, undefined, this.navCtrl);
      this.urlToOpen = undefined;
    }
  }

  /** Selects the tab that a page is the root of, or shows the page in the hidden tab. */
  private redirect({ redirectPage, redirectParams }: CoreLoadPageMainMenuData): void {
    const index = this.tabs.findIndex(tab => tab.page === redirectPage);
    if (index >= 0) {
      this.mainTabs?.selectByRoot(redirectPage);

      return;
    }
    this.redirectPage = redirectPage;
    this.redirectParams = redirectParams;
    setTimeout(() => this.hiddenTab && this.mainTabs?.select(this.hiddenTab));
  }
}
