import { Component, inject } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreShowPasswordComponent } from '@components/show-password/show-password';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreModalRef } from '@providers/navigator';

/** Asks for the password of a lesson. The modal closes with it. */
@Component({
  selector: 'page-addon-mod-lesson-password-modal',
  templateUrl: './password-modal.html',
  imports: [
    CoreAutoFocusDirective,
    CoreModalHeaderComponent,
    CoreShowPasswordComponent,
    IonInput,
    PAGE_PARTS,
    ReactiveFormsModule,
  ],
})
export class AddonModLessonPasswordModalPage {
  protected readonly password = new FormControl('', { nonNullable: true });
  private readonly modal = inject<CoreModalRef<string>>(CoreModalRef);

  protected submit(event: Event): void {
    event.preventDefault();
    void this.modal.dismiss(this.password.value);
  }
}
