import type { AddonModDataSearched } from './providers/data';
import type { AddonModDataSearchItem } from './providers/fields-delegate';
import type { AddonModDataOrder } from './site-functions';

/** A search in the list of entries, and their order. */
export interface AddonModDataSearch {
  /** The id of a field, or a code as in `getEntries`. */
  sortBy: string;
  sortDirection: AddonModDataOrder;
  text: string;
  advanced: readonly AddonModDataSearchItem[];
  /** Whether it uses conditions for single fields, and not the text. */
  searchingAdvanced: boolean;
  /** Whether there is a search. If not, only the order is used. */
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

/** Whether the list is complete and in the default order, which the buttons to the previous and next entry use. */
export function isWholeList({ searching, sortBy, sortDirection }: AddonModDataSearch): boolean {
  return !searching && sortBy === NO_SEARCH.sortBy && sortDirection === NO_SEARCH.sortDirection;
}
