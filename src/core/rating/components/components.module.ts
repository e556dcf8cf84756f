import { CoreRatingAggregateComponent } from './aggregate/aggregate';
import { CoreRatingRateComponent } from './rate/rate';

// The compiler needs the members of the list as exports of this file.
export { CoreRatingAggregateComponent, CoreRatingRateComponent };

/** The components for showing and giving ratings. */
export const CoreRatingComponentsModule = [CoreRatingAggregateComponent, CoreRatingRateComponent] as const;
