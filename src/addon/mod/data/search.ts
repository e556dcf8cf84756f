import type { AddonModDataSearched } from './providers/data';
import type { AddonModDataSearchItem } from './providers/fields-delegate';
import type { AddonModDataOrder } from './site-functions';

/** What is searched for in a list of entries, and how they are sorted. */
export interface AddonModDataSearch {
  /** The id of a field, or a code as in `getEntries`. */
  sortBy: string;
  sortDirection: AddonModDataOrder;
  text: string;
  advanced: readonly AddonModDataSearchItem[];
  /** Whether it searches field by field, and not for the text. */
  searchingAdvanced: boolean;
  /** Whether something is searched for at all. */
  searching: boolean;
}

export const NO_SEARCH: Readonly<AddonModDataSearch> = {
  sortBy: '0',
  sortDirection: 'DESC',
  text: '',
  advanced: [],
  searchingAdvanced: false,
  searching: false,
};

export function getSearched({ searchingAdvanced, advanced, text }: AddonModDataSearch): AddonModDataSearched {
  return searchingAdvanced ? advanced : text;
}

/** Whether the list stands in its own order, by which single entries follow each other. */
export function isWholeList({ searching, sortBy, sortDirection }: AddonModDataSearch): boolean {
  return !searching && sortBy === NO_SEARCH.sortBy && sortDirection === NO_SEARCH.sortDirection;
}
