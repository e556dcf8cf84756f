/** The name is an assumption that hasn't been checked with a real site. So is that of its parameter. */
export const GET_RECENT_ITEMS = 'block_recentlyaccesseditems_get_recent_items';

export interface AddonBlockRecentlyAccessedItemRecord {
  cmid: number;
  courseid: number;
  /** HTML. */
  coursename: string;
  /** HTML. */
  name: string;
  /** The type of the activity. */
  modname?: string;
  viewurl: string;

  // The following fields are added by the app.
  iconUrl?: string;
}
