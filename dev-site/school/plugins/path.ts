import type { SchoolPlugin } from './plugin';

/** A course format: the sections are steps, which open in place. */
export const PATH: SchoolPlugin = {
  component: 'format_path',
  addon: 'format_path',
  handlers: {
    format: { registry: 'CoreCourseFormatDelegate', method: 'mobile_view', displaysectionselector: false },
  },
  lang: { en: { pluginname: 'Path' } },
  contents: {
    mobile_view: () => ({
      html: `
        <h2 class="ion-padding-horizontal">Your path through {{ course.fullname }}</h2>
        <ion-list>
          <ng-container *ngFor="let section of sections; let step = index">
            <ion-item button *ngIf="step" (click)="open = step">
              <ion-label>Step {{ step }}: {{ section.name }}</ion-label>
            </ion-item>
            <ng-container *ngIf="step && open === step">
              <core-course-module *ngFor="let module of section.modules" [module]="module" [courseId]="course.id"
                [section]="section" [downloadEnabled]="downloadEnabled"></core-course-module>
            </ng-container>
          </ng-container>
        </ion-list>`,
      javascript: 'this.open = 1;',
    }),
  },
  formatOf: 5,
};
