import { Component, OnInit } from '@angular/core';
import { CoreQuestionBaseComponent } from '@core/question/classes/base-question-component';
import { readText } from '@core/question/classes/parsers/text';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { AddonQtypeDdFixedPlace, AddonQtypeDdFixedPlaces } from '../dd/fixed-places';
import { AddonQtypeDdFrameComponent } from '../dd/frame';
import { findPart, readItems, readPicture } from '../dd/markup';
import { AddonQtypeDdPicture, AddonQtypeDdPictureComponent } from '../dd/picture';
import { AddonQtypeDdPlaceComponent } from '../dd/place';

/** A place on the picture, from the parameters of the site's script. */
interface Drop {
  group: number | string;
  /** Plain text. */
  text: string;
  /** The upper left corner in pixels of the picture, such as "120,45". */
  xy: string;
  /** The name of the form field. */
  fieldname: string;
}

interface PlaceOnPicture extends AddonQtypeDdFixedPlace {
  x: number;
  y: number;
}

/** A question in which items are put to places on a picture. */
@Component({
  selector: 'addon-qtype-ddimageortext',
  template: `
    @if (drag) {
      <addon-qtype-dd-frame
        class="addon-qtype-ddimageortext-container"
        [drag]="drag"
        [text]="question!.text"
        [about]="about"
      >
        <addon-qtype-dd-picture
          #sheet
          [picture]="picture!"
          [component]="component"
          [componentId]="componentId"
        >
          @for (place of drag.places; track place) {
            <addon-qtype-dd-place
              class="on-picture"
              [drag]="drag"
              [place]="place"
              [question]="question!.number"
              [style.--left.%]="(place.x / sheet.width) * 100"
              [style.--top.%]="(place.y / sheet.height) * 100"
            />
          }
        </addon-qtype-dd-picture>
      </addon-qtype-dd-frame>
    }
  `,
  imports: [AddonQtypeDdFrameComponent, AddonQtypeDdPictureComponent, AddonQtypeDdPlaceComponent],
})
export class AddonQtypeDdImageOrTextComponent extends CoreQuestionBaseComponent implements OnInit {
  protected drag?: AddonQtypeDdFixedPlaces<PlaceOnPicture>;
  protected picture?: AddonQtypeDdPicture;

  constructor() {
    super('AddonQtypeDdImageOrTextComponent');
  }

  ngOnInit(): void {
    this.parse(readText, element => {
      this.read(findPart(element, '.ddarea'), element);

      return {};
    });
  }

  /** @param element The whole question, because the fields may be anywhere in it. */
  private read(area: Element, element: Element): void {
    const { initObjects, amdArgs } = this.question!;
    const [isReadOnly, drops] = initObjects
      ? [initObjects.readonly, initObjects.drops]
      : [amdArgs?.[1], amdArgs?.[2]];
    const places = Object.entries<Drop>(drops ?? {}).map(([no, drop]) =>
      readPlace(element, Number(no), drop),
    );
    const items = readItems(area, group => places.filter(place => place.group === group).length || 1);
    this.picture = readPicture(area);
    this.drag = new AddonQtypeDdFixedPlaces(items, places, isTrueOrOne(isReadOnly));
  }
}

function readPlace(element: Element, no: number, { group, text, xy, fieldname }: Drop): PlaceOnPicture {
  const [x, y] = xy.split(',').map(Number);
  const field = element.querySelector<HTMLInputElement>(`input[name="${CSS.escape(fieldname)}"]`);

  return { no, group: Number(group), label: text, x, y, name: fieldname, value: field?.value ?? '' };
}
