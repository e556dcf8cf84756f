import type { CoreSite } from '@classes/site';
import {
  GET_ENTRIES_BY_AUTHOR,
  GET_ENTRIES_BY_CATEGORY,
  GET_ENTRIES_BY_DATE,
  GET_ENTRIES_BY_LETTER,
} from '../site-functions';
import type { AddonModGlossaryBrowseMode } from './lists';

export interface AddonModGlossaryBrowseModeName {
  key: AddonModGlossaryBrowseMode;
  /** Translation key. */
  langkey: string;
}

/** The orders that belong to each of the site's ways of browsing. */
const MODES: Readonly<Record<string, readonly AddonModGlossaryBrowseModeName[]>> = {
  letter: [{ key: 'letter_all', langkey: 'addon.mod_glossary.byalphabet' }],
  cat: [{ key: 'cat_all', langkey: 'addon.mod_glossary.bycategory' }],
  date: [
    { key: 'newest_first', langkey: 'addon.mod_glossary.bynewestfirst' },
    { key: 'recently_updated', langkey: 'addon.mod_glossary.byrecentlyupdated' },
  ],
  author: [{ key: 'author_all', langkey: 'addon.mod_glossary.byauthor' }],
};

const FUNCTIONS: Readonly<Record<string, string>> = {
  letter: GET_ENTRIES_BY_LETTER,
  cat: GET_ENTRIES_BY_CATEGORY,
  date: GET_ENTRIES_BY_DATE,
  author: GET_ENTRIES_BY_AUTHOR,
};

/** The orders in which the app can read the entries of a glossary from its site. */
export function listBrowseModes(
  browsemodes: readonly string[],
  site: CoreSite,
): AddonModGlossaryBrowseModeName[] {
  return browsemodes.flatMap(name => (site.wsAvailable(FUNCTIONS[name]) ? MODES[name] : []));
}
