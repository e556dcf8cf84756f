import { AddonQtypeDdFixedPlace, AddonQtypeDdFixedPlaces } from '../dd/fixed-places';
import type { AddonQtypeDdItem } from '../dd/question';

/** Words in the gaps of a text. */
export class AddonQtypeDdwtosQuestion extends AddonQtypeDdFixedPlaces {
  protected override readonly emptyValue = '0';

  constructor(items: readonly AddonQtypeDdItem[], places: AddonQtypeDdFixedPlace[], isReadOnly: boolean) {
    super(items, places, isReadOnly);
    if (!isReadOnly) {
      // What can't be shown must not be sent either.
      places.filter(({ item, value }) => !item && Number(value) !== 0).forEach(place => this.empty(place));
    }
  }

  /** A word that doesn't fit into one gap waits for another. */
  protected override refuse(): void {}
}
