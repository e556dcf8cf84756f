import type { CoreQuestionHiddenInput } from '@core/question/types';

/** Something that is to be put where it belongs. */
export interface AddonQtypeDdItem {
  choice: number;
  /** It fits into places of the same group. */
  group: number;
  /** How many of it there are. */
  count: number;
  /** HTML. */
  text: string;
  /** Whether it is scaled with the picture on which it is put. */
  isPicture?: boolean;
  /** What readers hear of it. */
  label: string;
}

/** Where an item lies, or can lie. */
export interface AddonQtypeDdPlace {
  item?: AddonQtypeDdItem;
}

/**
 * What lies where. Items are moved by two taps, one on the item and one on its place. The fields of the form and all that
 * is on screen are drawn from this, and nothing is read back from there.
 */
export abstract class AddonQtypeDdQuestion<Place extends AddonQtypeDdPlace = AddonQtypeDdPlace> {
  /** The item that was tapped, and waits for its place. */
  chosen?: AddonQtypeDdItem;
  /** Where it lies meanwhile. Nothing when it is at home. */
  from?: Place;

  /** The answer, as the site takes it. */
  abstract readonly fields: readonly CoreQuestionHiddenInput[];

  constructor(
    readonly items: readonly AddonQtypeDdItem[],
    public places: Place[],
    /** Whether the answer can't change any more. */
    readonly isReadOnly: boolean,
  ) {}

  /** Whether one of its kind is still to be placed. */
  isAtHome(item: AddonQtypeDdItem): boolean {
    return this.places.filter(place => place.item === item).length < item.count;
  }

  isChosen(item: AddonQtypeDdItem, from?: Place): boolean {
    return this.chosen === item && this.from === from;
  }

  /** Chooses an item in place of the one before, or leaves it alone when it was chosen already. */
  choose(item: AddonQtypeDdItem, from?: Place): void {
    const wasChosen = this.isChosen(item, from);
    this.chosen = wasChosen ? undefined : item;
    this.from = wasChosen ? undefined : from;
  }

  release(): void {
    this.chosen = undefined;
    this.from = undefined;
  }

  /** Sends the chosen item home. */
  takeBack(): void {
    if (this.from) {
      this.empty(this.from);
    }
    this.release();
  }

  protected abstract empty(place: Place): void;
}
