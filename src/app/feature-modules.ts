import { Type } from '@angular/core';
import { AddonBlocksModule } from '@addon/block/block-addons.module';
import { AddonFilterModule } from '@addon/filter/filter.module';
import { AddonRemoteThemesModule } from '@addon/remotethemes/remotethemes.module';
import { CoreCourseModule } from '@core/course/course.module';
import { CoreCoursesModule } from '@core/courses/courses.module';
import { CoreEmulatorModule } from '@core/emulator/emulator.module';
import { CoreLoginModule } from '@core/login/login.module';
import { CoreMainMenuModule } from '@core/mainmenu/mainmenu.module';
import { CoreSettingsModule } from '@core/settings/settings.module';

/**
 * The features of the app, in the order in which they register themselves. Creating a module registers its handlers,
 * tables, periodic work and start-up processes; its pages and big libraries wait until they are needed.
 */
export const FEATURE_MODULES: readonly Type<unknown>[] = [
  CoreEmulatorModule,
  CoreLoginModule,
  CoreMainMenuModule,
  CoreCoursesModule,
  CoreCourseModule,
  CoreSettingsModule,
  AddonBlocksModule,
  AddonRemoteThemesModule,
  AddonFilterModule,
];
