import { Component, OnInit } from '@angular/core';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreQuestionBaseComponent } from '@core/question/classes/base-question-component';

const TEMPLATE = `
  @if (question?.text !== undefined) {
    <div class="core-question-text">
      <core-format-text [text]="question!.text" (afterRender)="questionRendered()" />
    </div>
  }
`;

/** A question with its fields in the text. The site's own fields are used, and the form reads them. */
@Component({
  selector: 'addon-qtype-multianswer',
  template: TEMPLATE,
  host: { class: 'addon-qtype-multianswer-container' },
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

/** The same component with another selector, which styles of sites use. */
@Component({
  selector: 'addon-qtype-gapselect',
  template: TEMPLATE,
  host: { class: 'addon-qtype-gapselect-container' },
  imports: [PAGE_PARTS],
})
export class AddonQtypeGapSelectComponent extends AddonQtypeMultiAnswerComponent {}
