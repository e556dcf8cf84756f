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
 *
 * The list also contains the place of each feature that loads later. Core: emulator, login, main menu, courses, file
 * uploader, shared files, course, site home, content links, user, grades, settings, site plugins, compile, question,
 * comments, block, rating, push notifications, tag, filter, H5P, search, editor, tidying.
 *
 * Add-ons: badges, blog, calendar, competency, course completion, user profile fields, files.
 *
 * Blocks: activity modules, badges, blog menu, blog recent, blog tags, calendar month, calendar upcoming, comments,
 * completion status, glossary random, HTML, learning plans, my overview, news items, online users, private files, site
 * main menu, timeline, recently accessed courses, recently accessed items, recent activity, RSS client, starred courses,
 * self completion, tags.
 *
 * Activities: assign, book, chat, choice, data, label, lesson, resource, feedback, folder, forum, glossary, LTI, page,
 * quiz, SCORM, URL, survey, workshop, IMSCP, wiki.
 *
 * At the end: message output, airnotifier, messages, notes, notifications, remote themes, question behaviours, question
 * types, storage manager, filters.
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
