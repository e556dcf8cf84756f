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

/** The orders in which the entries of a glossary can be read. Those that the app doesn't know are left out. */
export function listBrowseModes(browsemodes: readonly string[]): AddonModGlossaryBrowseModeName[] {
  return browsemodes.flatMap(name => MODES[name] ?? []);
}
