/** The name is chosen, and not verified with a site. So is that of its parameter. */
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

  // The app adds the rest.
  iconUrl?: string;
}
