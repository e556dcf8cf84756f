import {
  Component,
  DoCheck,
  EventEmitter,
  Input,
  KeyValueDiffers,
  OnInit,
  Output,
  ViewChild,
  inject,
} from '@angular/core';
import { Subject } from 'rxjs';
import type { CoreSiteRequestPreSets } from '@classes/site/presets';
import { CoreLoadFailureComponent } from '@components/load-failure/load-failure';
import { CoreLoadingComponent } from '@components/loading/loading';
import { injectPageStack } from '@components/split-view/page-stack';
import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { injectLoadFailureTeller } from '@providers/load-failures';
import { reloadWhenSessionIsBack } from '@providers/session-back';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import type {
  CoreSitePluginsContentResult,
  CoreSitePluginsData,
  CoreSitePluginsInitResult,
  CoreSitePluginsPluginPageParams,
} from '../../types';

/** In place of a template: the script runs all the same, and there is an instance for code that waits for it. */
const EMPTY_TEMPLATE = '<div></div>';

/**
 * Shows one content of a plugin. Its template and its script can fetch it anew, show another one in its place, and open
 * others on pages of their own.
 */
@Component({
  selector: 'core-site-plugins-plugin-content',
  template: `
    @if (!dataLoaded) {
      <core-loading />
    } @else if (hasFailed) {
      <core-load-failure (retry)="refreshContent()" />
    }
    <core-compile-html
      [hidden]="!dataLoaded"
      [text]="content"
      [javascript]="javascript"
      [jsData]="jsData"
      [forceCompile]="forceCompile"
    />
  `,
  imports: [CoreCompileHtmlComponent, CoreLoadFailureComponent, CoreLoadingComponent],
})
export class CoreSitePluginsPluginContentComponent implements OnInit, DoCheck {
  @Input() component!: string;
  @Input() method!: string;
  @Input() args?: CoreSitePluginsData;
  /** Of the handler that leads here. */
  @Input() initResult?: CoreSitePluginsInitResult;
  /** What the template and the script see. They may add to this record, which others can share. */
  @Input() data?: CoreSitePluginsData;
  @Input() preSets?: CoreSiteRequestPreSets;
  /** What pages that are opened from here are called, when nothing else is said. */
  @Input() pageTitle?: string;

  /** Each tells whether everything is asked anew. */
  @Output() readonly onLoadingContent = new EventEmitter<boolean | undefined>();
  @Output() readonly onContentLoaded = new EventEmitter<boolean | undefined>();

  content = '';
  javascript?: string;
  otherData: CoreSitePluginsData = {};
  jsData?: CoreSitePluginsData;
  /** Counts the contents: each is compiled, even if it equals the one before. */
  forceCompile = 0;
  dataLoaded = false;
  /** Tells the parts of the template that their stored answers are old too. */
  readonly invalidateObservable = new Subject<void>();

  @ViewChild(CoreCompileHtmlComponent) compileComponent?: CoreCompileHtmlComponent;

  private readonly navCtrl = injectPageStack();
  private readonly sitePlugins = inject(CoreSitePluginsProvider);
  private readonly differ = inject(KeyValueDiffers).find({}).create<string, any>();
  private readonly tellLoadFailure = injectLoadFailureTeller();

  /** What the template and the script can have done. Contents that share their data have each their own. */
  private readonly operations = {
    fetchContent: this.fetchContent.bind(this),
    openContent: this.openContent.bind(this),
    refreshContent: this.refreshContent.bind(this),
    updateContent: this.updateContent.bind(this),
  };
  protected hasFailed = false;
  /** The latest request. Answers to earlier ones change nothing. */
  private fetching?: Promise<void>;

  constructor() {
    // What is typed into a content that is there has to stay.
    reloadWhenSessionIsBack(() => this.hasFailed && this.refreshContent());
  }

  ngOnInit(): void {
    void this.fetchContent();
  }

  ngDoCheck(): void {
    if (this.data && this.jsData && this.differ.diff(this.data)) {
      Object.assign(this.jsData, this.data, this.operations);
    }
  }

  /** Never fails: it tells the user itself. */
  fetchContent(refresh?: boolean): Promise<void> {
    const fetching = this.load(refresh, () => fetching === this.fetching);
    this.fetching = fetching;

    return fetching;
  }

  /**
   * Opens a content on a page of its own.
   *
   * @param jsData What its template and script see. True: the same record as here.
   */
  openContent(
    title?: string,
    args?: CoreSitePluginsData,
    component?: string,
    method?: string,
    jsData?: CoreSitePluginsData | true,
    preSets?: CoreSiteRequestPreSets,
  ): void {
    void this.navCtrl?.push('CoreSitePluginsPluginPage', {
      title,
      component: component || this.component,
      method: method || this.method,
      args,
      initResult: this.initResult,
      jsData: jsData === true ? this.data : jsData,
      preSets,
    } satisfies CoreSitePluginsPluginPageParams);
  }

  async refreshContent(showSpinner = true): Promise<void> {
    if (showSpinner) {
      this.dataLoaded = false;
    }
    this.invalidateObservable.next();
    try {
      await this.sitePlugins.invalidateContent(this.component, this.method, this.args);
    } finally {
      await this.fetchContent(true);
    }
  }

  /** Shows another content in place of this one. */
  updateContent(
    args?: CoreSitePluginsData,
    component?: string,
    method?: string,
    jsData?: CoreSitePluginsData,
    preSets?: CoreSiteRequestPreSets,
  ): void {
    this.component = component || this.component;
    this.method = method || this.method;
    this.args = args;
    this.preSets = preSets || this.preSets;
    this.dataLoaded = false;
    if (jsData) {
      this.data = Object.assign(this.data ?? {}, jsData);
    }
    void this.fetchContent();
  }

  /** Calls a method of the template's script: as soon as it has run, unless that would be too late. */
  callComponentFunction(name: string, params?: unknown[], callWhenCreated?: boolean): any {
    return this.compileComponent?.callComponentFunction(name, params, callWhenCreated);
  }

  private async load(refresh: boolean | undefined, isLatest: () => boolean): Promise<void> {
    this.onLoadingContent.emit(refresh);
    let failure: { error: unknown } | undefined;
    try {
      const result = await this.sitePlugins.getContent(this.component, this.method, this.args, {
        ...this.preSets,
        // The stored answer may have come with a download, and be known by another key.
        ...(refresh && { getFromCache: false }),
      });
      if (isLatest()) {
        this.show(result);
      }
    } catch (error) {
      failure = { error };
    }
    if (!isLatest()) {
      return this.fetching;
    }

    this.hasFailed = !!failure;
    if (failure) {
      this.content = EMPTY_TEMPLATE;
    }
    this.onContentLoaded.emit(refresh);
    this.dataLoaded = true;
    if (failure) {
      this.tellLoadFailure(failure.error, 'core.errorloadingcontent');
    }
  }

  private show(result: CoreSitePluginsContentResult): void {
    this.content = result.templates[0]?.html || EMPTY_TEMPLATE;
    this.javascript = result.javascript;
    this.otherData = result.otherdata;
    this.data = Object.assign(this.data ?? {}, this.sitePlugins.createDataForJS(this.initResult, result));
    this.jsData = { ...this.data, ...this.operations };
    this.forceCompile++;
  }
}
