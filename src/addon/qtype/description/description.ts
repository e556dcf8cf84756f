import { Component, OnInit } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreQuestionBaseComponent } from '@core/question/classes/base-question-component';

/** A text between the questions. Its behaviour reports to the site that it was seen. */
@Component({
  selector: 'addon-qtype-description',
  template: `
    @if (question?.text !== undefined) {
      <div class="core-question-text">
        <core-format-text [text]="question!.text" />
      </div>
    }
  `,
  imports: [PAGE_PARTS],
})
export class AddonQtypeDescriptionComponent extends CoreQuestionBaseComponent implements OnInit {
  constructor() {
    super('AddonQtypeDescriptionComponent');
  }

  ngOnInit(): void {
    this.initComponent();
  }
}
