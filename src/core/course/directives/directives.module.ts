import { CoreCourseDownloadModuleMainFileDirective } from './download-module-main-file';

// The compiler needs the members of the list as exports of this file.
export { CoreCourseDownloadModuleMainFileDirective };

/** The directives of this feature that templates of site plugins can use. */
export const CoreCourseDirectivesModule = [CoreCourseDownloadModuleMainFileDirective] as const;
