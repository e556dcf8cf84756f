import { Type, inject } from '@angular/core';
import type { CoreTagAreaHandler } from '../providers/area-delegate';
import { CoreTagFeedItem, CoreTagHelperProvider } from '../providers/helper';

/** The handler for areas with the standard list of sites. Create it where `inject` is allowed. */
export class CoreTagFeedAreaHandler implements CoreTagAreaHandler<CoreTagFeedItem> {
  protected readonly tagHelper = inject(CoreTagHelperProvider);

  /** @param type The component and the item type on the site. */
  constructor(
    readonly name: string,
    readonly type: string,
  ) {}

  isEnabled(): boolean | Promise<boolean> {
    return true;
  }

  parseContent(content: string): CoreTagFeedItem[] | Promise<CoreTagFeedItem[]> {
    return this.tagHelper.parseFeedContent(content);
  }

  async getComponent(): Promise<Type<unknown>> {
    return (await import('../components/feed/feed')).CoreTagFeedComponent;
  }
}
