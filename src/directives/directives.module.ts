import { CoreAutoFocusDirective } from './auto-focus';
import { CoreAutoRowsDirective } from './auto-rows';
import { CoreBackButtonDirective } from './back-button';
import { CoreDownloadFileDirective } from './download-file';
import { CoreFabDirective } from './fab';
import { CoreKeepKeyboardDirective } from './keep-keyboard';
import { CoreLongPressDirective } from './long-press';
import { CoreSupressEventsDirective } from './suppress-events';

/** The attributes that every template can use, those that sites send for their plugins too. */
export const CoreDirectivesModule = [
  CoreAutoFocusDirective,
  CoreDownloadFileDirective,
  CoreFabDirective,
  CoreKeepKeyboardDirective,
  CoreAutoRowsDirective,
  CoreLongPressDirective,
  CoreBackButtonDirective,
  CoreSupressEventsDirective,
] as const;
