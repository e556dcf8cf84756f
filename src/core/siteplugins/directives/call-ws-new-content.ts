import { Directive, Input } from '@angular/core';
import type { CoreSiteRequestPreSets } from '@classes/site/presets';
import { injectPageStack } from '@components/split-view/page-stack';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { CoreSitePluginsCallWSOnClickBaseDirective } from '../classes/call-ws-click-directive';
import { openNewContent } from '../classes/new-content';
import type { CoreSitePluginsData } from '../types';

/** Calls a function with a click, then shows a content whose arguments hold the answer. */
@Directive({ selector: '[core-site-plugins-call-ws-new-content]', host: { '[attr.title]': 'null' } })
export class CoreSitePluginsCallWSNewContentDirective extends CoreSitePluginsCallWSOnClickBaseDirective {
  @Input() component?: string;
  @Input() method?: string;
  @Input() args?: CoreSitePluginsData;
  /** Of the new page. The element itself doesn't show it. */
  @Input() title?: string;
  /** Whether the new content takes the place of this one. */
  @Input({ transform: isTrueOrOne }) samePage = false;
  /** What of the content's other data joins the arguments: a list of names; all, with any other value. */
  @Input() useOtherData?: unknown;
  /** What the new template and its script see. True: the same record as here. */
  @Input() jsData?: CoreSitePluginsData | true;
  @Input() newContentPreSets?: CoreSiteRequestPreSets;

  private readonly navCtrl = injectPageStack();

  protected override wsCallSuccess(result: any): void {
    const { args, parentContent, useOtherData } = this;
    const ownArgs = parentContent
      ? this.sitePlugins.loadOtherDataInArgs(args, parentContent.otherData, useOtherData)
      : args;

    openNewContent(
      { ...this, args: { ...ownArgs, ...result }, preSets: this.newContentPreSets },
      parentContent,
      this.navCtrl,
    );
  }
}
