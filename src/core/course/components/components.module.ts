import { CoreCourseFormatComponent } from './format/format';
import { CoreCourseModuleCompletionComponent } from './module-completion/module-completion';
import { CoreCourseModuleDescriptionComponent } from './module-description/module-description';
import { CoreCourseModuleComponent } from './module/module';
import { CoreCourseTagAreaComponent } from './tag-area/tag-area';
import { CoreCourseUnsupportedModuleComponent } from './unsupported-module/unsupported-module';

/** Components for courses that the pages of site plugins can use. */
export const CoreCourseComponentsModule = [
  CoreCourseFormatComponent,
  CoreCourseModuleComponent,
  CoreCourseModuleCompletionComponent,
  CoreCourseModuleDescriptionComponent,
  CoreCourseTagAreaComponent,
  CoreCourseUnsupportedModuleComponent,
];
