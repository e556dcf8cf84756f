import { Directive, Injector, Input, OnInit } from '@angular/core';
import type { IonRefresher } from '@ionic/angular/ion-refresher';
import { readToShow } from '@classes/site/reading';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { CoreLoggerInstance, CoreLoggerProvider } from '@providers/logger';
import type { CorePageParams } from '@providers/navigator';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreBlockConfig, CoreBlockRecord } from '../site-functions';

/**
 * Base of the components that show one block. A block fills in `fetchContent` and `invalidateContent`. Scripts of sites
 * derive from it too, so it takes its collaborators from the injector that it is given.
 */
@Directive()
export class CoreBlockBaseComponent implements OnInit {
  /** Translation key, or a text. */
  @Input() title?: string;
  @Input() block?: CoreBlockRecord;
  /** "user" on the dashboard, "course" beside a course. */
  @Input() contextLevel?: string;
  @Input() instanceId?: number;
  /** The page that a block without contents opens. */
  @Input() link?: string;
  @Input() linkParams?: CorePageParams;

  /** Whether the first load has ended. */
  loaded = false;
  /** Whether the last load failed: where nothing is shown then, that doesn't mean that there is nothing. */
  hasFailed = false;

  /** Translation key of what is shown when a load fails with nothing to say. */
  protected fetchContentDefaultError = 'core.errorloadingcontent';
  protected readonly domUtils: CoreDomUtilsProvider;
  protected readonly tellLoadFailure = injectLoadFailureTeller();
  protected readonly logger: CoreLoggerInstance;
  protected readonly textUtils: CoreTextUtilsProvider;
  protected readonly utils: CoreUtilsProvider;
  private readonly currentSites: CoreSitesProvider;

  // eslint-disable-next-line @angular-eslint/prefer-inject
  constructor(injector: Injector, loggerName = 'AddonBlockComponent') {
    this.domUtils = injector.get(CoreDomUtilsProvider);
    this.logger = injector.get(CoreLoggerProvider).getInstance(loggerName);
    this.textUtils = injector.get(CoreTextUtilsProvider);
    this.utils = injector.get(CoreUtilsProvider);
    this.currentSites = injector.get(CoreSitesProvider);
    reloadWhenSessionIsBack(() => this.refreshContent());
  }

  ngOnInit(): void {
    this.loaded = false;
    void this.loadContent();
  }

  async doRefresh(refresher?: unknown, done?: () => void, showErrors = false): Promise<void> {
    if (!this.loaded) {
      return;
    }
    await this.refreshContent(showErrors).catch(() => undefined);
    void (refresher as IonRefresher | undefined)?.complete();
    done?.();
  }

  async refreshContent(showErrors = false): Promise<void> {
    await this.run(() => this.invalidateContent()).catch(() => undefined);
    await this.loadContent(true, showErrors);
  }

  /** For the button where the content couldn't be loaded. */
  retry(): void {
    this.loaded = false;
    void this.refreshContent();
  }

  /** Has everything asked anew that the block shows. */
  async invalidateContent(): Promise<unknown> {
    return undefined;
  }

  /** Never fails. */
  async loadContent(refresh?: boolean, _showErrors = false): Promise<void> {
    this.decodeConfigs();
    const siteId = this.currentSites.getCurrentSiteId();
    try {
      await readToShow(() => this.run(() => this.fetchContent(refresh)));
      this.hasFailed = false;
    } catch (error) {
      this.hasFailed = true;
      // The user has left the account: show no error.
      if (this.currentSites.getCurrentSiteId() === siteId) {
        this.tellLoadFailure(error, this.fetchContentDefaultError);
      }
    } finally {
      this.loaded = true;
    }
  }

  async fetchContent(_refresh?: boolean): Promise<unknown> {
    return undefined;
  }

  /** The value of a setting of the block. */
  protected getConfig(name: string): unknown {
    this.decodeConfigs();

    return (this.block?.configs as Record<string, CoreBlockConfig> | undefined)?.[name]?.value;
  }

  /** Whether a setting says 1. */
  protected isConfigOn(name: string): boolean {
    return this.getConfig(name) === true || String(this.getConfig(name)) === '1';
  }

  /** A refreshed list of blocks brings new settings, in the form in which the site sends them. */
  private decodeConfigs(): void {
    const configs = this.block?.configs;
    if (Array.isArray(configs) && configs.length) {
      this.block!.configs = Object.fromEntries(
        configs.map(config => [config.name, { ...config, value: this.decode(config.value) }]),
      );
    }
  }

  private decode(value: unknown): unknown {
    return typeof value === 'string' ? this.textUtils.parseJSON(value, value, () => undefined) : value;
  }

  /** A fault in a block's own code is logged, and the block goes on with what it has. */
  private async run(work: () => Promise<unknown>): Promise<void> {
    let running: Promise<unknown>;
    try {
      running = work();
    } catch (error) {
      this.logger.error('The block has failed', error);

      return;
    }
    await running;
  }
}
