/** What shows a plugin on a page, and passes calls on to the plugin's script. */
interface PluginView {
  callComponentFunction(name: string, params?: unknown[], callWhenCreated?: boolean): any;
}

/** Base of the pages of plugins: tells the plugin's script what happens to the page, and lets it keep the user there. */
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

  /** Before the script has run there is nothing to lose, and on a slow line it may never run. */
  ionViewCanLeave(): any {
    return this.content?.callComponentFunction('ionViewCanLeave', [], false);
  }
}
