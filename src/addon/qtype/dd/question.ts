import type { CoreQuestionHiddenInput } from '@core/question/types';

/** An item that has to be placed. */
export interface AddonQtypeDdItem {
  choice: number;
  /** The item fits into places of the same group. */
  group: number;
  /** The number of copies of the item. */
  count: number;
  /** HTML. */
  text: string;
  /** Whether it is a picture, which is scaled together with the background. */
  isPicture?: boolean;
  /** The label for screen readers. */
  label: string;
}

/** A place for an item. */
export interface AddonQtypeDdPlace {
  item?: AddonQtypeDdItem;
}

/**
 * The state of a question with items to place. Two taps move an item: one on the item, and one on the place. The form and the
 * screen are drawn from this state, and never read back.
 */
export abstract class AddonQtypeDdQuestion<Place extends AddonQtypeDdPlace = AddonQtypeDdPlace> {
  /** The chosen item, which the next tap puts to a place. */
  chosen?: AddonQtypeDdItem;
  /** The place of the chosen item; undefined if it isn't placed. */
  from?: Place;

  /** The fields with the answer for the site. */
  abstract readonly fields: readonly CoreQuestionHiddenInput[];

  constructor(
    readonly items: readonly AddonQtypeDdItem[],
    public places: Place[],
    /** Whether the answer can't be changed. */
    readonly isReadOnly: boolean,
  ) {}

  /** Whether a copy of the item isn't placed yet. */
  isAtHome(item: AddonQtypeDdItem): boolean {
    return this.places.filter(place => place.item === item).length < item.count;
  }

  isChosen(item: AddonQtypeDdItem, from?: Place): boolean {
    return this.chosen === item && this.from === from;
  }

  /** Chooses an item instead of the previous one. If it was already chosen, nothing is chosen then. */
  choose(item: AddonQtypeDdItem, from?: Place): void {
    const wasChosen = this.isChosen(item, from);
    this.chosen = wasChosen ? undefined : item;
    this.from = wasChosen ? undefined : from;
  }

  release(): void {
    this.chosen = undefined;
    this.from = undefined;
  }

  /** Takes the chosen item from its place. */
  takeBack(): void {
    if (this.from) {
      this.empty(this.from);
    }
    this.release();
  }

  protected abstract empty(place: Place): void;
}
