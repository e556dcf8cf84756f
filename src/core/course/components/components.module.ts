import { CoreCourseFormatComponent } from './format/format';
import { CoreCourseModuleCompletionComponent } from './module-completion/module-completion';
import { CoreCourseModuleDescriptionComponent } from './module-description/module-description';
import { CoreCourseModuleComponent } from './module/module';
import { CoreCourseTagAreaComponent } from './tag-area/tag-area';
import { CoreCourseUnsupportedModuleComponent } from './unsupported-module/unsupported-module';

/** What the pages of site plugins can use of courses. */
export const CoreCourseComponentsModule = [
  CoreCourseFormatComponent,
  CoreCourseModuleComponent,
  CoreCourseModuleCompletionComponent,
  CoreCourseModuleDescriptionComponent,
  CoreCourseTagAreaComponent,
  CoreCourseUnsupportedModuleComponent,
];
