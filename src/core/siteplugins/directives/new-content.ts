import { Directive, ElementRef, Input, inject } from '@angular/core';
import type { CoreSiteRequestPreSets } from '@classes/site/presets';
import { injectPageStack } from '@components/split-view/page-stack';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { getFormValues } from '../classes/form-values';
import { openNewContent } from '../classes/new-content';
import { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';
import { CoreSitePluginsProvider } from '../providers/siteplugins';
import type { CoreSitePluginsData } from '../types';

/**
 * Shows another content with a click:
 *
 *     <ion-item button core-site-plugins-new-content method="mobile_entry" [args]="{ id: 5 }" title="The entry">
 */
@Directive({
  selector: '[core-site-plugins-new-content]',
  host: { '(click)': 'open($event)', '[attr.title]': 'null' },
})
export class CoreSitePluginsNewContentDirective {
  @Input() component?: string;
  @Input() method?: string;
  @Input() args?: CoreSitePluginsData;
  /** Of the new page. The element itself doesn't show it. */
  @Input() title?: string;
  /** Whether the new content takes the place of this one. */
  @Input({ transform: isTrueOrOne }) samePage = false;
  /** What of the content's other data joins the arguments: a list of names; all, with any other value. */
  @Input() useOtherData?: unknown;
  /** Name or id of a form whose values join the arguments. They go before other data. */
  @Input() form?: string;
  /** What the new template and its script see. True: the same record as here. */
  @Input() jsData?: CoreSitePluginsData | true;
  @Input() preSets?: CoreSiteRequestPreSets;

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly navCtrl = injectPageStack();
  private readonly parentContent =
    inject(CoreSitePluginsPluginContentComponent, { optional: true }) ?? undefined;
  private readonly sitePlugins = inject(CoreSitePluginsProvider);

  open(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    const { args, parentContent, useOtherData } = this;
    const ownArgs = parentContent
      ? this.sitePlugins.loadOtherDataInArgs(args, parentContent.otherData, useOtherData)
      : args;

    openNewContent(
      {
        ...this,
        args: { ...ownArgs, ...getFormValues(this.element, this.form) },
        // Outside the contents of plugins there is nothing that it could take the place of.
        samePage: this.samePage && !!parentContent,
      },
      parentContent,
      this.navCtrl,
    );
  }
}
