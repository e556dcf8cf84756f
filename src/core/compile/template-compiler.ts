// Everything that is only needed for compiling templates at runtime, such as the compiler, is loaded with this file.
import '@angular/compiler';
import { Component, Type } from '@angular/core';
import { AddonModAssignComponentsModule } from '@addon/mod/assign/components/components.module';
import { AddonModWorkshopComponentsModule } from '@addon/mod/workshop/components/components.module';
import { CoreComponentsModule } from '@components/components.module';
import { CoreBlockComponentsModule } from '@core/block/components/components.module';
import { CoreCourseComponentsModule } from '@core/course/components/components.module';
import { CoreCourseDirectivesModule } from '@core/course/directives/directives.module';
import { CoreCoursesComponentsModule } from '@core/courses/components/components.module';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreH5PComponentsModule } from '@core/h5p/components/components.module';
import { CoreQuestionComponentsModule } from '@core/question/components/components.module';
import { CoreSearchComponentsModule } from '@core/search/components/components.module';
import { CoreSiteHomeComponentsModule } from '@core/sitehome/components/components.module';
import { CoreSitePluginsDirectivesModule } from '@core/siteplugins/directives/directives.module';
import { CoreUserComponentsModule } from '@core/user/components/components.module';
import { CoreDirectivesModule } from '@directives/directives.module';
import { CorePipesModule } from '@pipes/pipes.module';
import { LIBRARY_PARTS } from './library-parts';
import { escapeBlockSigns } from './template-signs';

type ScreenParts = readonly (Type<unknown> | readonly unknown[])[];

/** Components that every compiled template can use. */
const IMPORTS: ScreenParts = [
  LIBRARY_PARTS,
  CoreComponentsModule,
  CoreDirectivesModule,
  CorePipesModule,
  CoreCourseComponentsModule,
  CoreCoursesComponentsModule,
  CoreSiteHomeComponentsModule,
  CoreUserComponentsModule,
  CoreCourseDirectivesModule,
  CoreSitePluginsDirectivesModule,
  CoreBlockComponentsModule,
  CoreEditorComponentsModule,
  CoreH5PComponentsModule,
  CoreQuestionComponentsModule,
  CoreSearchComponentsModule,
  AddonModAssignComponentsModule,
  AddonModWorkshopComponentsModule,
];

/** Makes the components distinguishable: equal templates produce different ones. */
let lastId = 0;

/** Creates a component from a class and a template. Throws if the template has errors. */
export function compileComponent<T>(
  template: string,
  componentClass: Type<T>,
  extraImports: ScreenParts,
): Type<T> {
  try {
    return compile(template, componentClass, extraImports);
  } catch (error) {
    const escaped = escapeBlockSigns(template);
    if (escaped === undefined || escaped === template) {
      throw error;
    }

    return compile(escaped, componentClass, extraImports);
  }
}

function compile<T>(template: string, componentClass: Type<T>, extraImports: ScreenParts): Type<T> {
  // Each template gets its own class: the compiler stores data on the class that must not affect other templates.
  const component = class extends (componentClass as Type<any>) {} as Type<T> & { ɵcmp?: unknown };

  // Sites write HTML, in which a space between two elements separates words.
  Component({
    selector: `core-compiled-${++lastId}`,
    template,
    preserveWhitespaces: true,
    imports: [...IMPORTS, ...extraImports],
  })(component);
  // The compiler only runs when its result is read.
  void component.ɵcmp;

  return component;
}
