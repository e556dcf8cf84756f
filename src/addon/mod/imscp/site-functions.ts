/** The site's functions for content packages. */

export const GET_IMSCPS = 'mod_imscp_get_imscps_by_courses';
export const VIEW_IMSCP = 'mod_imscp_view_imscp';

/** An entry of the table of contents. The table is in the first file of a package's contents, as JSON. */
export interface AddonModImscpTocItem {
  /** The path of its page inside the package. Empty for a heading without a page. */
  href: string;
  title: string;
  level: number | string;
  subitems?: AddonModImscpTocItem[];
}
