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

/** A question with its fields in the text. They are the site's own: the form finds them as they are. */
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

/** The same by a name of its own, which styles of sites know. */
@Component({
  selector: 'addon-qtype-gapselect',
  template: TEMPLATE,
  host: { class: 'addon-qtype-gapselect-container' },
  imports: [PAGE_PARTS],
})
export class AddonQtypeGapSelectComponent extends AddonQtypeMultiAnswerComponent {}
