/** A component that shows a plugin's content on a page, and passes calls to the plugin's script. */
interface PluginView {
  callComponentFunction(name: string, params?: unknown[], callWhenCreated?: boolean): any;
}

/**
 * Base class of the pages of plugins: calls the plugin's script at the page's events, and lets the script prevent leaving
 * the page.
 */
export abstract class CoreSitePluginsBasePage {
  abstract content?: PluginView;

  ionViewWillEnter(): void {
    this.content?.callComponentFunction('ionViewWillEnter');
  }

  ionViewDidEnter(): void {
    this.content?.callComponentFunction('ionViewDidEnter');
  }

  ionViewWillLeave(): void {
    this.content?.callComponentFunction('ionViewWillLeave');
  }

  ionViewDidLeave(): void {
    this.content?.callComponentFunction('ionViewDidLeave');
  }

  ionViewWillUnload(): void {
    this.content?.callComponentFunction('ionViewWillUnload');
  }

  /** Before the script has run, there is no unsaved data, and on a slow connection it may never run. */
  ionViewCanLeave(): any {
    return this.content?.callComponentFunction('ionViewCanLeave', [], false);
  }
}
