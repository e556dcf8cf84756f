import { Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreAboutPipe } from '@pipes/about';

/** Stands where there is nothing to show because it couldn't be loaded, which says nothing of what there is. */
@Component({
  selector: 'core-load-failure',
  template: `
    <core-empty-box icon="cloud-offline" [message]="message || ('core.errorloadingcontent' | translate)">
      <ion-button
        fill="outline"
        [attr.aria-label]="about ? ('core.tryagain' | translate | coreAbout: about) : null"
        (click)="retry.emit()"
      >
        {{ 'core.tryagain' | translate }}
      </ion-button>
    </core-empty-box>
  `,
  imports: [CoreAboutPipe, CoreEmptyBoxComponent, IonButton, TranslatePipe],
})
export class CoreLoadFailureComponent {
  /** Already translated. */
  @Input() message?: string;
  /** What is missing, where several things stand on one page. Already translated. */
  @Input() about?: string;
  /** The user wants another try. */
  @Output() readonly retry = new EventEmitter<void>();
}
