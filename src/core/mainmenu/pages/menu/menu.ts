import { Component, HostListener, OnDestroy, OnInit, ViewChild, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { Subscription } from 'rxjs';
import { CoreIonTabComponent } from '@components/ion-tabs/ion-tab';
import { CoreIonTabsComponent } from '@components/ion-tabs/ion-tabs';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/helper';
import { CoreLoadPageMainMenuData } from '@core/login/providers/helper';
import { CoreAppProvider } from '@providers/app';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreNavParams, CoreNavStack, CoreNavigator } from '@providers/navigator';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreMainMenuDelegate, CoreMainMenuHandlerData } from '../../providers/delegate';
import { CoreMainMenuLastLength } from '../../providers/last-length';
import { CoreMainMenuProvider } from '../../providers/mainmenu';

interface CoreMainMenuTab extends CoreMainMenuHandlerData {
  /** Whether the tab has no place in the bar. */
  hide?: boolean;
}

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
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly lastLength = inject(CoreMainMenuLastLength);
  private readonly links = inject(CoreContentLinksHelperProvider);
  private readonly navCtrl = inject(CoreNavStack);
  private readonly navigator = inject(CoreNavigator);
  private readonly params = inject(CoreNavParams);

  tabs: CoreMainMenuTab[] = [];
  /** For how many tabs room is kept. */
  comingTabs = 0;
  loaded = false;
  showTabs = false;
  tabsPlacement: 'side' | 'bottom' = 'bottom';

  @ViewChild('mainTabs') private mainTabs?: CoreIonTabsComponent;
  /** Shows the pages that come from elsewhere and have no tab of their own. */
  @ViewChild('hiddenTab') private hiddenTab?: CoreIonTabComponent;

  private readonly mainMenuId = this.app.getMainMenuId();
  private readonly siteId = this.sites.getCurrentSiteId();
  private entries: CoreMainMenuHandlerData[] = [];
  /** How many entries are expected, until all features are there. */
  private expected = this.lastLength.get(this.siteId);
  private pendingRedirect?: CoreLoadPageMainMenuData;
  private lastRedirect: Promise<void> = Promise.resolve();
  private urlToOpen?: string;
  private isOpen = false;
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
    void this.menu.handlersInitPromise.then(() => this.settleEntries());
    this.redirectObserver = this.events.on(
      CoreEventsProvider.LOAD_PAGE_MAIN_MENU,
      (data: CoreLoadPageMainMenuData) => {
        // The menu of a site that has been left may still be on its way out.
        if (this.sites.getCurrentSiteId() === this.siteId) {
          this.redirect(data);
        }
      },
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
    const count = this.menuProvider.getTabCount();
    const tabs: CoreMainMenuTab[] = this.entries.slice(0, count);
    this.comingTabs = Math.max(0, Math.min(count, this.expected) - tabs.length);
    tabs.forEach(tab => (tab.hide = false));
    // A tab that loses its place keeps its pages, and what was typed there, until there is room again. It stays where it
    // stands among the others, because a stack of pages doesn't survive being moved.
    this.tabs.forEach((tab, index) => {
      if (!tabs.some(({ name }) => name === tab.name)) {
        tab.hide = true;
        tabs.splice(tabs.findIndex(({ name }) => name === this.tabs[index - 1]?.name) + 1, 0, tab);
      }
    });
    this.tabs = tabs;
  }

  private settleEntries(): void {
    this.expected = 0;
    if (this.loaded && this.sites.getCurrentSiteId() === this.siteId) {
      this.layOut();
      this.lastLength.keep(this.siteId, this.entries);
    }
  }

  /** Runs once, when the tabs are there. */
  private openWhatWaits(): void {
    if (this.isOpen || this.subscription?.closed) {
      return;
    }
    this.isOpen = true;
    if (this.pendingRedirect) {
      this.redirect(this.pendingRedirect);
      this.pendingRedirect = undefined;
    }
    // Listeners of this event may open a page in the menu at once.
    this.app.setMainMenuOpen(this.mainMenuId, true);
    if (this.urlToOpen) {
      void this.openUrl(this.urlToOpen);
      this.urlToOpen = undefined;
    }
  }

  private async openUrl(url: string): Promise<void> {
    if (!(await this.links.handleLink(url, undefined, undefined, true))) {
      void this.domUtils.showErrorModal('core.contentlinks.errornoactions', true);
    }
  }

  /** Pages come one after the other, whatever their road: the one asked for last is the one that stays. */
  private redirect(data: CoreLoadPageMainMenuData): void {
    this.lastRedirect = this.lastRedirect.then(() => this.show(data)).catch(() => undefined);
  }

  /** Selects the tab that has the page at its start, or shows the page in the hidden tab. */
  private async show({ redirectPage, redirectParams }: CoreLoadPageMainMenuData): Promise<void> {
    await this.navigator.uncoverPages();
    if (!this.mainTabs?.selectByRoot(redirectPage, redirectParams) && this.hiddenTab) {
      await this.mainTabs?.select(this.hiddenTab);
      await this.hiddenTab.setRoot(redirectPage, redirectParams);
    }
  }
}
