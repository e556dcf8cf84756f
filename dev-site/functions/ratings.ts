import {
  ADD_RATING,
  CoreRatingAddAnswer,
  CoreRatingAddParams,
  CoreRatingInfo,
  CoreRatingItemRatingsAnswer,
  CoreRatingItemRatingsParams,
  CoreRatingScale,
  GET_ITEM_RATINGS,
} from '../../src/core/rating/site-functions';
import { Refusal, Sent, UserCallContext, UserFunctions } from '../call';
import { SiteState, featureState } from '../state';
import { refuseMissing } from './comments';
import { fullName, pictureUrl } from './site';

/** How an activity is rated. */
export interface RatingSettings {
  /** 0 for no ratings, then average, count, highest, lowest and sum. */
  assessed: number;
  /** The highest number; negative for a scale with names. */
  scale: number;
  /** Unix seconds: posts that were made later can't be rated. */
  assesstimefinish?: number;
}

interface Rating {
  /** The component, area and id of the rated item. */
  item: string;
  userId: number;
  value: number;
  /** Unix seconds. */
  time: number;
}

const SCALES: CoreRatingScale[] = [
  {
    id: -1,
    items: ['Not convincing', 'Good', 'Excellent'].map((name, index) => ({ value: index + 1, name })),
  },
];

const AGGREGATES: Record<number, (values: number[], scale: number) => string> = {
  1: (values, scale) => describeValue(values.reduce((sum, value) => sum + value, 0) / values.length, scale),
  2: values => String(values.length),
  3: (values, scale) => describeValue(Math.max(...values), scale),
  4: (values, scale) => describeValue(Math.min(...values), scale),
  5: values => String(values.reduce((sum, value) => sum + value, 0)),
};

const getRatings = featureState((): Rating[] => {
  const time = Math.floor(Date.now() / 1000) - 7200;

  return [9, 12].map((userId, index) => ({
    item: 'mod_forum:post:10400001',
    userId,
    value: 7 + index,
    time: time + index * 60,
  }));
});

export const RATING_FUNCTIONS: UserFunctions = {
  [ADD_RATING]: (params: Sent<CoreRatingAddParams>, context): CoreRatingAddAnswer => {
    const item = nameItem(params.component, params.ratingarea, params.itemid);
    const userId = context.user.id;
    refuseMissing(params, context.state);
    if (Number(params.rateduserid) === userId) {
      throw new Refusal('rateownnotallowed', 'Nobody can rate what they have written themselves.');
    }
    const ratings = getRatings(context.state);
    const index = ratings.findIndex(rating => rating.item === item && rating.userId === userId);
    if (index >= 0) {
      ratings.splice(index, 1);
    }
    const value = Number(params.rating);
    if (value >= 0) {
      ratings.push({ item, userId, value, time: context.state.now() });
    }

    return { warnings: [] };
  },
  [GET_ITEM_RATINGS]: (
    { component, ratingarea, itemid, scaleid }: Sent<CoreRatingItemRatingsParams>,
    context,
  ): CoreRatingItemRatingsAnswer => ({
    ratings: getRatings(context.state)
      .filter(({ item }) => item === nameItem(component, ratingarea, itemid))
      .sort((a, b) => a.time - b.time)
      .map(({ userId, value, time }) => {
        const user = context.state.users.find(({ id }) => id === userId)!;

        return {
          id: userId,
          userid: userId,
          userfullname: fullName(user),
          userpictureurl: pictureUrl(user, context),
          rating: describeValue(value, Number(scaleid)),
          timemodified: time,
        };
      }),
    warnings: [],
  }),
};

/** The part of an answer that describes the ratings of its items. */
export function describeRatings(
  component: string,
  ratingarea: string,
  items: { id: number; userId: number; created?: number }[],
  settings: RatingSettings,
  { state, user }: UserCallContext,
): CoreRatingInfo | undefined {
  if (!settings.assessed) {
    return undefined;
  }

  return {
    component,
    ratingarea,
    canviewall: true,
    ratings: items.map(({ id, userId, created = 0 }) => {
      const item = nameItem(component, ratingarea, id);
      const own = getRatings(state).find(rating => rating.item === item && rating.userId === user.id);
      const { aggregate, count } = sumUp(item, settings, state);

      return {
        itemid: id,
        rating: own?.value ?? null,
        canrate: userId !== user.id && created <= (settings.assesstimefinish || Infinity),
        canviewaggregate: true,
        aggregatestr: aggregate,
        count,
      };
    }),
    scales: SCALES.filter(({ id }) => id === settings.scale),
  };
}

function sumUp(
  item: string,
  { assessed, scale }: RatingSettings,
  state: SiteState,
): { aggregate: string; count: number } {
  const values = getRatings(state)
    .filter(rating => rating.item === item)
    .map(({ value }) => value);

  return { aggregate: values.length ? AGGREGATES[assessed](values, scale) : '', count: values.length };
}

function describeValue(value: number, scale: number): string {
  const named = SCALES.find(({ id }) => id === scale)?.items;

  return named ? named[Math.round(value) - 1].name : String(Math.round(value * 100) / 100);
}

function nameItem(component: string, area: string, id: number | string): string {
  return [component, area, id].join(':');
}
