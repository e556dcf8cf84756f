import { AddonQtypeDdFixedPlace, AddonQtypeDdFixedPlaces } from '../dd/fixed-places';
import type { AddonQtypeDdItem } from '../dd/question';

/** The words in the gaps of a text. */
export class AddonQtypeDdwtosQuestion extends AddonQtypeDdFixedPlaces {
  protected override readonly emptyValue = '0';

  constructor(items: readonly AddonQtypeDdItem[], places: AddonQtypeDdFixedPlace[], isReadOnly: boolean) {
    super(items, places, isReadOnly);
    if (!isReadOnly) {
      // Clear values that can't be shown, so that they aren't sent.
      places.filter(({ item, value }) => !item && Number(value) !== 0).forEach(place => this.empty(place));
    }
  }

  /** Keeps the word chosen if it doesn't fit into a gap, for a tap on another one. */
  protected override refuse(): void {}
}
