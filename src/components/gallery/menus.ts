import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreCoursePickerMenuPopoverComponent } from '@components/course-picker-menu/course-picker-menu-popover';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { CoreNavigator } from '@providers/navigator';

@Component({
  selector: 'core-gallery-menus',
  template: `
    <core-navbar-buttons end prepend>
      <ion-button aria-label="Search"><ion-icon slot="icon-only" name="search" /></ion-button>
      <core-context-menu title="This page">
        <core-context-menu-item
          content="Refresh"
          [priority]="900"
          [iconAction]="refreshing ? 'spinner' : 'refresh'"
          [closeOnClick]="false"
          (action)="refresh($event)"
        />
        <core-context-menu-item
          content="Open in browser"
          href="https://example.com"
          iconDescription="open"
          [priority]="1000"
        />
        <core-context-menu-item
          content="Notifications, with a text that is much too long for a single line"
          iconAction="notifications"
          iconSlash="true"
          (action)="hasMore = !hasMore"
        />
        <core-context-menu-item
          content="More"
          badge="3"
          badgeClass="ion-color ion-color-primary"
          [hidden]="!hasMore"
          (action)="hasMore = false"
        />
      </core-context-menu>
    </core-navbar-buttons>
    <p class="ion-padding-horizontal">The buttons and the menu of this section stand in the header.</p>
    <ion-button class="ion-margin-horizontal" (click)="pickCourse($event)">{{ course.fullname }}</ion-button>
  `,
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreNavBarButtonsComponent,
    IonButton,
    IonIcon,
  ],
})
export class MenusSection {
  private readonly navigator = inject(CoreNavigator);
  private readonly courses = [
    { id: 1, fullname: 'Biology' },
    { id: 2, fullname: 'Chemistry' },
  ];

  protected course = this.courses[0]!;
  protected refreshing = false;
  protected hasMore = true;

  protected refresh(close: () => void): void {
    this.refreshing = true;
    setTimeout(() => {
      this.refreshing = false;
      close();
    }, 2000);
  }

  protected async pickCourse(event: Event): Promise<void> {
    const params = { courses: this.courses, courseId: this.course.id };
    const popover = await this.navigator.openPopover(CoreCoursePickerMenuPopoverComponent, params, { event });
    this.course = (await popover.dismissed).data ?? this.course;
  }
}
