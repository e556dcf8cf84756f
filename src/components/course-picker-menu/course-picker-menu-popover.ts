import { Component, inject } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';

interface ListedCourse {
  id: number;
  fullname: string;
}

/** Lets the user choose one of several courses. Closes with the course, or with undefined. */
@Component({
  selector: 'core-course-picker-menu-popover',
  templateUrl: 'course-picker-menu-popover.html',
  imports: [CoreFormatTextDirective, IonItem, IonRadio, IonRadioGroup, TranslatePipe],
})
export class CoreCoursePickerMenuPopoverComponent {
  private readonly params = inject(CoreNavParams);
  private readonly overlay = inject<CoreModalRef<ListedCourse>>(CoreModalRef);

  protected readonly courses: ListedCourse[] = this.params.get('courses') ?? [];
  protected readonly courseId: number = this.params.get('courseId');

  coursePicked(course: ListedCourse): void {
    void this.overlay.dismiss(course);
  }
}
