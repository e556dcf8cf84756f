import { Component, inject } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreNavParams } from '@providers/navigator';
import { CoreCourseUnsupportedModuleComponent } from '../../components/unsupported-module/unsupported-module';
import type { CoreCourseModuleData } from '../../site-functions';

/** Shown instead of an activity that the app doesn't support. */
@Component({
  selector: 'page-core-course-unsupported-module',
  template: `
    <ion-header>
      <ion-toolbar core-back-button>
        <ion-title>
          <core-format-text
            contextLevel="module"
            [text]="module.name"
            [contextInstanceId]="module.id"
            [courseId]="courseId"
          />
        </ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <core-course-unsupported-module [module]="module" [courseId]="courseId" />
    </ion-content>
  `,
  imports: [CoreCourseUnsupportedModuleComponent, PAGE_PARTS],
})
export class CoreCourseUnsupportedModulePage {
  private readonly params = inject(CoreNavParams);

  readonly module: CoreCourseModuleData = this.params.get('module');
  readonly courseId: number = this.params.get('courseId');
}
