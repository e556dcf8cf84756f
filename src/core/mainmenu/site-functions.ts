/**
 * The site's setting for entries of its own in the More page. No function returns it alone: it comes with the site's
 * configuration. The format is an assumption: one entry per line, its parts separated by "|":
 *
 * label | address | type ("app", "inappbrowser", "browser" or "embedded") | language codes, comma separated (optional)
 * | icon (optional)
 */
export const CUSTOM_MENU_ITEMS_SETTING = 'tool_mobile_custommenuitems';
