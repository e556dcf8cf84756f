import type { CoreQuestionHiddenInput } from '@core/question/types';
import { AddonQtypeDdItem, AddonQtypeDdPlace, AddonQtypeDdQuestion } from './question';

/** A place for one item, with the form field that contains the number of the chosen item. */
export interface AddonQtypeDdFixedPlace extends AddonQtypeDdPlace, CoreQuestionHiddenInput {
  /** The number of the place on the site. */
  no: number;
  group: number;
  /** Plain text. Empty if the place has no name. */
  label: string;
}

/** A question in which items are put into fixed places. */
export class AddonQtypeDdFixedPlaces<
  Place extends AddonQtypeDdFixedPlace = AddonQtypeDdFixedPlace,
> extends AddonQtypeDdQuestion<Place> {
  protected readonly emptyValue: string = '';

  constructor(items: readonly AddonQtypeDdItem[], places: Place[], isReadOnly: boolean) {
    super(items, places, isReadOnly);
    for (const place of places) {
      const item = items.find(({ choice, group }) => choice === Number(place.value) && group === place.group);
      if (item && (isReadOnly || this.isAtHome(item))) {
        place.item = item;
      }
    }
  }

  get fields(): readonly CoreQuestionHiddenInput[] {
    return this.places;
  }

  /** Handles a tap on a place: puts the chosen item there, and takes out the previous one. If none is chosen, chooses the item in it. */
  press(place: Place): void {
    const { chosen, from } = this;
    if (chosen?.group === place.group && from !== place) {
      if (from) {
        this.empty(from);
      }
      place.item = chosen;
      place.value = String(chosen.choice);
      this.release();
    } else if (place.item) {
      this.choose(place.item, place);
    } else {
      this.refuse();
    }
  }

  /** Called if the chosen item doesn't fit. */
  protected refuse(): void {
    this.release();
  }

  protected empty(place: Place): void {
    place.item = undefined;
    place.value = this.emptyValue;
  }
}
