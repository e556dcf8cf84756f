import { Component, OnInit } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreQuestionBaseComponent } from '@core/question/classes/base-question-component';

/** A question with its fields in the text. They are the site's own: the form finds them as they are. */
@Component({
  selector: 'addon-qtype-multianswer',
  template: `
    @if (question?.text !== undefined) {
      <div class="core-question-text">
        <core-format-text [text]="question!.text" (afterRender)="questionRendered()" />
      </div>
    }
  `,
  imports: [PAGE_PARTS],
})
export class AddonQtypeMultiAnswerComponent extends CoreQuestionBaseComponent implements OnInit {
  constructor() {
    super('AddonQtypeMultiAnswerComponent');
  }

  ngOnInit(): void {
    this.initTextWithFields();
  }
}
