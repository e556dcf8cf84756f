import { CoreCourseDownloadModuleMainFileDirective } from './download-module-main-file';

// The compiler looks for the members of the list among the exports of this file.
export { CoreCourseDownloadModuleMainFileDirective };

/** The feature's attributes that templates can use which sites send for their plugins. */
export const CoreCourseDirectivesModule = [CoreCourseDownloadModuleMainFileDirective] as const;
