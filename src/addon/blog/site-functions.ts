import type { CoreTagItem } from '@core/tag/site-functions';
import type { CoreWSWarning } from '@providers/site-functions';
import type { CoreWSFile } from '@providers/ws/types';

// The parameters of the first function are chosen, and the whole of the second, and not verified with a site.

export const GET_ENTRIES = 'core_blog_get_entries';
export const VIEW_ENTRIES = 'core_blog_view_entries';

/** Which entries are meant: all that the user may see, but for what is set. */
export interface AddonBlogFilter {
  /** The author. */
  userid?: number;
  courseid?: number;
  /** An activity. */
  cmid?: number;
  entryid?: number;
  groupid?: number;
  tagid?: number;
}

export interface AddonBlogViewParams {
  filters: { name: string; value: number }[];
}

export interface AddonBlogGetParams extends AddonBlogViewParams {
  /** From 0. */
  page: number;
  perpage: number;
}

export interface AddonBlogEntriesPageAnswer {
  entries: AddonBlogEntry[];
  /** Over all pages. */
  totalentries: number;
  warnings?: CoreWSWarning[];
}

export interface AddonBlogEntry {
  id: number;
  userid: number;
  /** 0 or missing when it belongs to none. */
  courseid?: number;
  /** HTML. */
  subject: string;
  /** HTML. */
  summary: string;
  /** Who may read it: "draft", "site", "public", or something newer. */
  publishstate: string;
  /** Unix seconds. */
  created: number;
  /** Unix seconds. */
  lastmodified: number;
  tags?: CoreTagItem[];
  attachmentfiles?: CoreWSFile[];
  /** The address where it was first published, if that was somewhere else. */
  uniquehash?: string;
}
