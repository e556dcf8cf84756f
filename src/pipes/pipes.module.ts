import { CoreBytesToSizePipe } from './bytes-to-size';
import { CoreCreateLinksPipe } from './create-links';
import { CoreDateDayOrTimePipe } from './date-day-or-time';
import { CoreDurationPipe } from './duration';
import { CoreFormatDatePipe } from './format-date';
import { CoreNoTagsPipe } from './no-tags';
import { CoreSecondsToHMSPipe } from './seconds-to-hms';
import { CoreTimeAgoPipe } from './time-ago';
import { CoreToLocaleStringPipe } from './to-locale-string';

// The compiler needs the members of the list as exports of this file.
export {
  CoreBytesToSizePipe,
  CoreCreateLinksPipe,
  CoreDateDayOrTimePipe,
  CoreDurationPipe,
  CoreFormatDatePipe,
  CoreNoTagsPipe,
  CoreSecondsToHMSPipe,
  CoreTimeAgoPipe,
  CoreToLocaleStringPipe,
};

/** The pipes for templates of the app and of sites. */
export const CorePipesModule = [
  CoreBytesToSizePipe,
  CoreCreateLinksPipe,
  CoreDateDayOrTimePipe,
  CoreDurationPipe,
  CoreFormatDatePipe,
  CoreNoTagsPipe,
  CoreSecondsToHMSPipe,
  CoreTimeAgoPipe,
  CoreToLocaleStringPipe,
] as const;
