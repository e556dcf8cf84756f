/** What the app and a site say to each other about content packages. */

export const GET_IMSCPS = 'mod_imscp_get_imscps_by_courses';
export const VIEW_IMSCP = 'mod_imscp_view_imscp';

/** An entry of the table of contents, which the first file of a package's contents holds as JSON. */
export interface AddonModImscpTocItem {
  /** The path of its page inside the package. Empty for a mere heading. */
  href: string;
  title: string;
  level: number | string;
  subitems?: AddonModImscpTocItem[];
}
