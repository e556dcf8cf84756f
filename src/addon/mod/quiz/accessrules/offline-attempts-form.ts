import { Component, Input, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { PAGE_PARTS } from '@components/page-parts';
import type { AddonModQuizQuizData } from '../site-functions';

/** Tells when the quiz was last synchronised. Whoever goes on agrees. */
@Component({
  selector: 'addon-mod-quiz-access-offline-attempts',
  template: `
    <ion-item class="ion-text-wrap">
      <ion-label>
        <h2>{{ 'core.settings.synchronization' | translate }}</h2>
        <p>{{ 'addon.mod_quiz.confirmcontinueoffline' | translate: { $a: quiz?.syncTimeReadable } }}</p>
      </ion-label>
    </ion-item>
  `,
  imports: [PAGE_PARTS],
})
export class AddonModQuizAccessOfflineAttemptsComponent implements OnInit {
  @Input() quiz?: AddonModQuizQuizData;
  @Input() form?: FormGroup;

  ngOnInit(): void {
    this.form?.addControl('confirmdatasaved', new FormControl(1));
  }
}
