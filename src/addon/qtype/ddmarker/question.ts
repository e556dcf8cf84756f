import type { CoreQuestionHiddenInput } from '@core/question/types';
import { AddonQtypeDdItem, AddonQtypeDdPlace, AddonQtypeDdQuestion } from '../dd/question';
import type { AddonQtypeDdPoint } from '../dd/picture';

/** One kind of marker. Its field contains the positions of all its markers, such as "120,45;300,210". */
export interface AddonQtypeDdMarkerItem extends AddonQtypeDdItem, CoreQuestionHiddenInput {}

/** One marker on the picture. */
export interface AddonQtypeDdMarker extends AddonQtypeDdPlace, AddonQtypeDdPoint {
  item: AddonQtypeDdMarkerItem;
}

/** A question in which markers are put on a picture. */
export class AddonQtypeDdMarkerQuestion extends AddonQtypeDdQuestion<AddonQtypeDdMarker> {
  constructor(
    readonly fields: readonly AddonQtypeDdMarkerItem[],
    isReadOnly: boolean,
  ) {
    super(fields, fields.flatMap(readMarkers), isReadOnly);
  }

  /** Puts the chosen marker to a position. Does nothing if none is chosen. */
  put({ x, y }: AddonQtypeDdPoint): AddonQtypeDdMarker | undefined {
    const item = this.fields.find(field => field === this.chosen);
    const marker = item && { item, x, y };
    if (marker) {
      this.places = [...this.places.filter(place => place !== this.from), marker];
      this.write(item);
    }
    this.release();

    return marker;
  }

  move(marker: AddonQtypeDdMarker, { x, y }: AddonQtypeDdPoint): void {
    Object.assign(marker, { x, y });
    this.write(marker.item);
  }

  protected empty(marker: AddonQtypeDdMarker): void {
    this.places = this.places.filter(place => place !== marker);
    this.write(marker.item);
  }

  private write(item: AddonQtypeDdMarkerItem): void {
    const own = this.places.filter(place => place.item === item);
    item.value = own.map(({ x, y }) => `${x},${y}`).join(';');
  }
}

function readMarkers(item: AddonQtypeDdMarkerItem): AddonQtypeDdMarker[] {
  return item.value.split(';').flatMap(position => {
    const [x, y] = position.split(',').map(Number);

    return Number.isFinite(x) && Number.isFinite(y) ? [{ item, x, y }] : [];
  });
}
