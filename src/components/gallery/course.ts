import { Component, ViewChild } from '@angular/core';
import { IonContent, IonItem, IonLabel, IonList } from '@ionic/angular';
import { CoreSplitViewComponent } from '@components/split-view/split-view';

/** What most screens of a school are like: a list and, beside it or above it, the item that was chosen. */
@Component({
  selector: 'core-gallery-course',
  template: `
    <core-split-view>
      <ion-content>
        <ion-list>
          @for (lesson of lessons; track lesson) {
            <ion-item button [class.core-split-item-selected]="lesson === selected" (click)="open(lesson)">
              <ion-label>{{ lesson }}</ion-label>
            </ion-item>
          }
        </ion-list>
      </ion-content>
    </core-split-view>
  `,
  styles: `
    core-split-view {
      height: 480px;
      border-block: 1px solid var(--ion-border-color);
    }
  `,
  imports: [CoreSplitViewComponent, IonContent, IonItem, IonLabel, IonList],
})
export class CourseSection {
  @ViewChild(CoreSplitViewComponent) private readonly splitView!: CoreSplitViewComponent;

  protected readonly lessons = ['Osmosis', 'Photosynthesis'];
  protected selected?: string;

  protected open(lesson: string): void {
    this.selected = lesson;
    void this.splitView.push('CoreGalleryLessonPage', { lesson });
  }
}
