import { CoreContentLinksAction, CoreContentLinksHandler } from '../providers/delegate';

/** Base class of most link handlers: a pattern decides which links they handle. */
export class CoreContentLinksHandlerBase implements CoreContentLinksHandler {
  name = 'CoreContentLinksHandlerBase';
  priority = 0;
  checkAllUsers = false;
  featureName = '';
  pattern?: RegExp;

  handles(url: string): boolean {
    return !!this.pattern && url.search(this.pattern) >= 0;
  }

  getSiteUrl(url: string): string | undefined {
    const position = this.pattern ? url.search(this.pattern) : -1;

    return position >= 0 ? url.slice(0, position) : undefined;
  }

  isEnabled(
    _siteId: string,
    _url: string,
    _params: Record<string, string>,
    _courseId?: number,
  ): boolean | Promise<boolean> {
    return true;
  }

  getActions(
    _siteIds: string[],
    _url: string,
    _params: Record<string, string>,
    _courseId?: number,
    _data?: any,
  ): CoreContentLinksAction[] | Promise<CoreContentLinksAction[]> {
    return [];
  }
}
