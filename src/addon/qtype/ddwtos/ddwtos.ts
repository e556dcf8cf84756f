import { Component, ElementRef, OnInit, QueryList, ViewChildren } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/question/classes/base-question-component';
import { readTextWithFields } from '@core/question/classes/parsers/text';
import { isExtraAnswer } from '@core/question/providers/answer-names';
import { AddonQtypeDdFixedPlace } from '../dd/fixed-places';
import { AddonQtypeDdFrameComponent } from '../dd/frame';
import { findPart, readItems, readNumber } from '../dd/markup';
import { AddonQtypeDdPlaceComponent } from '../dd/place';
import { AddonQtypeDdwtosQuestion } from './question';

/** A question in which words are put into the gaps of a text. */
@Component({
  selector: 'addon-qtype-ddwtos',
  template: `
    @if (drag) {
      <addon-qtype-dd-frame
        class="addon-qtype-ddwtos-container"
        [drag]="drag"
        [text]="question!.text"
        [about]="about"
        (textRendered)="fillGaps()"
      >
        <div hidden>
          @for (place of drag.places; track place) {
            <addon-qtype-dd-place #place [drag]="drag" [place]="place" [question]="question!.number" />
          }
        </div>
      </addon-qtype-dd-frame>
    }
  `,
  imports: [AddonQtypeDdFrameComponent, AddonQtypeDdPlaceComponent],
})
export class AddonQtypeDdwtosComponent extends CoreQuestionBaseComponent implements OnInit {
  protected drag?: AddonQtypeDdwtosQuestion;

  @ViewChildren('place', { read: ElementRef })
  private readonly placeElements!: QueryList<ElementRef<HTMLElement>>;

  constructor() {
    super('AddonQtypeDdwtosComponent');
  }

  ngOnInit(): void {
    this.parse(readTextWithFields, element => {
      this.read(element);

      return {};
    });
  }

  /** Moves the places into the gaps of the text. After the text was shown again, the same elements are moved again. */
  protected fillGaps(): void {
    this.placeElements.forEach(({ nativeElement }, index) => {
      const gap = this.element.querySelector(`core-format-text .drop.place${this.drag!.places[index].no}`);
      gap?.replaceChildren(nativeElement);
    });
    this.questionRendered();
  }

  private read(element: Element): void {
    const area = findPart(element, '.answercontainer');
    const fields = [...element.querySelectorAll<HTMLInputElement>('input[type="hidden"]')].filter(
      ({ name }) => !isExtraAnswer(name),
    );
    const places = [...element.querySelectorAll('.qtext .drop')].flatMap(gap => readPlace(gap, fields));
    const items = readItems(area, group => places.filter(place => place.group === group).length);
    this.drag = new AddonQtypeDdwtosQuestion(items, places, area.classList.contains('readonly'));
  }
}

/** Returns an empty list for a gap without a field, because it can't be filled. */
function readPlace(gap: Element, fields: HTMLInputElement[]): AddonQtypeDdFixedPlace[] {
  const no = readNumber(gap, 'place');
  const field = fields[no - 1];

  return field
    ? [{ no, group: readNumber(gap, 'group'), label: '', name: field.name, value: field.value }]
    : [];
}
