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

// The compiler needs the members of the list as exports of this file.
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

/** The directives that every template can use, including those that sites send for their plugins. */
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
