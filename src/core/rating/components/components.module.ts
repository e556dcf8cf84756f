import { CoreRatingAggregateComponent } from './aggregate/aggregate';
import { CoreRatingRateComponent } from './rate/rate';

// The compiler looks for the members of the list among the exports of this file.
export { CoreRatingAggregateComponent, CoreRatingRateComponent };

/** What shows and takes the ratings of something. */
export const CoreRatingComponentsModule = [CoreRatingAggregateComponent, CoreRatingRateComponent] as const;
