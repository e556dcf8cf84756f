import { Component, Input, OnInit } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreShowPasswordComponent } from '@components/show-password/show-password';
import { CoreAutoFocusDirective } from '@directives/auto-focus';

/** Asks for the password of a quiz. */
@Component({
  selector: 'addon-mod-quiz-access-password',
  template: `
    <ion-item class="ion-text-wrap" lines="none">
      <ion-label>
        <h2>{{ 'addon.mod_quiz.quizpassword' | translate }}</h2>
        <p>{{ 'addon.mod_quiz.requirepasswordmessage' | translate }}</p>
      </ion-label>
    </ion-item>
    <ion-item class="core-field ion-margin-horizontal" lines="none">
      <core-show-password name="quizpassword">
        <ion-input
          id="addon-mod_quiz-accessrule-password-input"
          type="password"
          name="quizpassword"
          core-auto-focus
          labelPlacement="stacked"
          [label]="'addon.mod_quiz.quizpassword' | translate"
          [clearOnEdit]="false"
          [formControl]="password"
        />
      </core-show-password>
    </ion-item>
  `,
  imports: [CoreAutoFocusDirective, CoreShowPasswordComponent, IonInput, PAGE_PARTS, ReactiveFormsModule],
})
export class AddonModQuizAccessPasswordComponent implements OnInit {
  @Input() form?: FormGroup;

  protected readonly password = new FormControl('');

  ngOnInit(): void {
    this.form?.addControl('quizpassword', this.password);
  }
}
