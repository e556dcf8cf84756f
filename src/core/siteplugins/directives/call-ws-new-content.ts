import { Directive, Input } from '@angular/core';
import type { CoreSiteRequestPreSets } from '@classes/site/presets';
import { injectPageStack } from '@components/split-view/page-stack';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { CoreSitePluginsCallWSOnClickBaseDirective } from '../classes/call-ws-click-directive';
import { openNewContent } from '../classes/new-content';
import type { CoreSitePluginsData } from '../types';

/** Calls a site function on a click, then shows a content that gets the answer in its arguments. */
@Directive({ selector: '[core-site-plugins-call-ws-new-content]', host: { '[attr.title]': 'null' } })
export class CoreSitePluginsCallWSNewContentDirective extends CoreSitePluginsCallWSOnClickBaseDirective {
  @Input() component?: string;
  @Input() method?: string;
  @Input() args?: CoreSitePluginsData;
  /** Title of the new page. It isn't shown as a tooltip of the element. */
  @Input() title?: string;
  /** Whether the new content replaces this one. */
  @Input({ transform: isTrueOrOne }) samePage = false;
  /** Which other data of the content is added to the arguments: a list of names; all for any other value. */
  @Input() useOtherData?: unknown;
  /** The data for the new template and its script. True: the same object as here. */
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
