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
 * Shows another content on a click:
 *
 * <ion-item button core-site-plugins-new-content method="mobile_entry" [args]="{ id: 5 }" title="The entry">
 */
@Directive({
  selector: '[core-site-plugins-new-content]',
  host: { '(click)': 'open($event)', '[attr.title]': 'null' },
})
export class CoreSitePluginsNewContentDirective {
  @Input() component?: string;
  @Input() method?: string;
  @Input() args?: CoreSitePluginsData;
  /** Title of the new page. It isn't shown as a tooltip of the element. */
  @Input() title?: string;
  /** Whether the new content replaces this one. */
  @Input({ transform: isTrueOrOne }) samePage = false;
  /** Which other data of the content is added to the arguments: a list of names; all for any other value. */
  @Input() useOtherData?: unknown;
  /** Name or id of a form whose values are added to the arguments. They override other data. */
  @Input() form?: string;
  /** The data for the new template and its script. True: the same object as here. */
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
        // Outside a plugin's content there is none to replace.
        samePage: this.samePage && !!parentContent,
      },
      parentContent,
      this.navCtrl,
    );
  }
}
