import { Directive, OnChanges, SimpleChange, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { getScriptFunction } from '../classes/script-functions';
import { CoreSitePluginsProvider } from '../providers/siteplugins';
import { CoreSitePluginsRegistries } from '../providers/registries';
import type { CoreSitePluginsInitResult } from '../types';

// The compiler looks for the members of the list among the exports of this file.
export { CoreCompileHtmlComponent, PAGE_PARTS };

/** What `compile-init.html`, the template of these components, is made of. */
export const COMPILE_INIT_PARTS = [CoreCompileHtmlComponent, PAGE_PARTS];

/** What isn't given to a plugin that can't do anything with it. */
const RIGHTS = ['edit', 'canEdit'];

/**
 * Base of the components that show a plugin's part of something else, such as a question. The template came with the
 * plugin's first answer. Without one, nothing is shown.
 */
@Directive()
export abstract class CoreSitePluginsCompileInitComponent implements OnChanges {
  /** What the template can use: the data of the plugin, and over it what the component is given. */
  jsData: Record<string, unknown> = {};
  content = '';
  /** Whether the plugin lacks what is needed to keep or send what is typed into it. */
  protected isReadOnly = false;

  protected readonly registries = inject(CoreSitePluginsRegistries);
  private readonly sitePlugins = inject(CoreSitePluginsProvider);
  protected initResult: CoreSitePluginsInitResult = {};

  /** What the host has loaded anew is new to the plugin too: what is typed would go into what was there before. */
  ngOnChanges(changes: Record<string, SimpleChange>): void {
    for (const [name, { currentValue }] of Object.entries(changes)) {
      if (name in this.jsData && !(this.isReadOnly && RIGHTS.includes(name))) {
        this.jsData[name] = currentValue;
      }
    }
  }

  /** Lets the plugin's script work with the component that was made of its template. */
  componentCreated(instance: unknown): void {
    getScriptFunction(this.initResult, 'componentCreated')?.(instance);
  }

  /** @param handlerName As the registry gives it: empty when no handler serves the item. */
  protected getHandlerData(handlerName = ''): void {
    this.initResult = this.sitePlugins.getSitePluginHandler(handlerName)?.initResult ?? {};
    this.content = this.initResult.templates?.[0]?.html ?? '';
    this.jsData = this.sitePlugins.createDataForJS(this.initResult);
  }
}
