import type { CoreWSWarning } from '@providers/site-functions';

/** What the app and a site say to each other about ratings. */

export const ADD_RATING = 'core_rating_add_rating';

// This name is chosen, and not verified with a site. So are the parameters and answers of both functions.
export const GET_ITEM_RATINGS = 'core_rating_get_item_ratings';

/** Names something that is rated. */
export interface CoreRatingItemName {
  /** Whose ratings they are, such as "mod_forum"… */
  component: string;
  /** …and what of it is rated, such as "post". */
  ratingarea: string;
  /** "module" for every activity. */
  contextlevel: string;
  /** The id of the course module. */
  instanceid: number;
  itemid: number;
}

export interface CoreRatingAddParams extends CoreRatingItemName {
  scaleid: number;
  /** -999 takes the user's rating back. */
  rating: number;
  /** Who made what is rated. */
  rateduserid: number;
  /** How ratings are summed up. */
  aggregation: number;
}

export interface CoreRatingAddAnswer {
  success: boolean;
  /** As it is shown. Missing where the user may not see it. */
  aggregate?: string;
  count?: number;
  warnings?: CoreWSWarning[];
}

export interface CoreRatingItemRatingsParams extends CoreRatingItemName {
  scaleid: number;
  sort: string;
}

export interface CoreRatingItemRatingsAnswer {
  ratings: CoreRatingItemRating[];
  warnings?: CoreWSWarning[];
}

/** What one person gave. */
export interface CoreRatingItemRating {
  id: number;
  userid: number;
  userfullname: string;
  userpictureurl?: string;
  /** As it is shown. */
  rating: string;
  /** Unix seconds. */
  timemodified?: number;
}

/** Comes with a list of things that can be rated. */
export interface CoreRatingInfo {
  component: string;
  ratingarea: string;
  /** Whether the user may see who gave what. */
  canviewall?: boolean;
  ratings?: CoreRatingInfoItem[];
  /** The scales whose values have names. */
  scales?: CoreRatingScale[];
}

export interface CoreRatingInfoItem {
  itemid: number;
  /** What the user gave; null for nothing. */
  rating?: number | null;
  canrate?: boolean;
  canviewaggregate?: boolean;
  /** As it is shown. */
  aggregatestr?: string;
  /** The number of ratings. */
  count?: number;
}

export interface CoreRatingScale {
  /** Negative. A positive id is not in the list: it is the highest number that can be given. */
  id: number;
  items: CoreRatingScaleItem[];
}

export interface CoreRatingScaleItem {
  value: number;
  name: string;
}
