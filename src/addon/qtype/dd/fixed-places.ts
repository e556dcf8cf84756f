import type { CoreQuestionHiddenInput } from '@core/question/types';
import { AddonQtypeDdItem, AddonQtypeDdPlace, AddonQtypeDdQuestion } from './question';

/** A place for one item, with a field that holds the item's choice. */
export interface AddonQtypeDdFixedPlace extends AddonQtypeDdPlace, CoreQuestionHiddenInput {
  /** As the site counts the places. */
  no: number;
  group: number;
  /** Plain text. Empty for a place without a name. */
  label: string;
}

/** Items that are put into given places. */
export class AddonQtypeDdFixedPlaces<
  Place extends AddonQtypeDdFixedPlace = AddonQtypeDdFixedPlace,
> extends AddonQtypeDdQuestion<Place> {
  /** What the site takes for an empty place. */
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

  /** A tap on a place puts the chosen item there, and sends home what was in it. Without one it chooses what is in it. */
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

  /** The chosen item doesn't fit. */
  protected refuse(): void {
    this.release();
  }

  protected empty(place: Place): void {
    place.item = undefined;
    place.value = this.emptyValue;
  }
}
