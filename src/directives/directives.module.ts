import { CoreAutoFocusDirective } from './auto-focus';
import { CoreAutoRowsDirective } from './auto-rows';
import { CoreBackButtonDirective } from './back-button';
import { CoreDownloadFileDirective } from './download-file';
import { CoreExternalContentDirective } from './external-content';
import { CoreFabDirective } from './fab';
import { CoreFormatTextDirective } from './format-text';
import { CoreKeepKeyboardDirective } from './keep-keyboard';
import { CoreLinkDirective } from './link';
import { CoreLongPressDirective } from './long-press';
import { CoreSupressEventsDirective } from './suppress-events';
import { CoreUserLinkDirective } from './user-link';

// The compiler looks for the members of the list among the exports of this file.
export {
  CoreAutoFocusDirective,
  CoreDownloadFileDirective,
  CoreExternalContentDirective,
  CoreFabDirective,
  CoreFormatTextDirective,
  CoreKeepKeyboardDirective,
  CoreLinkDirective,
  CoreUserLinkDirective,
  CoreAutoRowsDirective,
  CoreLongPressDirective,
  CoreBackButtonDirective,
  CoreSupressEventsDirective,
};

/** The attributes that every template can use, those that sites send for their plugins too. */
export const CoreDirectivesModule = [
  CoreAutoFocusDirective,
  CoreDownloadFileDirective,
  CoreExternalContentDirective,
  CoreFabDirective,
  CoreFormatTextDirective,
  CoreKeepKeyboardDirective,
  CoreLinkDirective,
  CoreUserLinkDirective,
  CoreAutoRowsDirective,
  CoreLongPressDirective,
  CoreBackButtonDirective,
  CoreSupressEventsDirective,
] as const;
