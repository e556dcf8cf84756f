import type { AddonModFeedbackItem } from '../site-functions';
import { parseChoices, parseChosen } from './choices';

/**
 * The answers to one or more pages. The keys are the type of the item, "_" and its id. Selected choices are separated by
 * "|".
 */
export type AddonModFeedbackResponses = Record<string, string | number>;

export function getFieldName({ typ, id }: Pick<AddonModFeedbackItem, 'typ' | 'id'>): string {
  return `${typ}_${id}`;
}

/** The pages of a form. Which of them are shown depends on the answers. */
export class AddonModFeedbackPages {
  private readonly pages: AddonModFeedbackItem[][] = [[]];

  constructor(items: AddonModFeedbackItem[]) {
    for (const item of items) {
      if (item.typ === 'pagebreak') {
        this.pages.push([]);
      } else {
        this.pages.at(-1)!.push(item);
      }
    }
  }

  /** Returns the items of a page that are shown after the given answers. */
  getItems(page: number, responses: AddonModFeedbackResponses): AddonModFeedbackItem[] {
    return (this.pages[page] ?? []).filter(item => this.isAsked(item, page, responses));
  }

  /**
   * The same for a page that the site has chosen. If it seems to have no questions, all of them are returned, because the
   * site may have newer answers.
   */
  getNamedItems(page: number, responses: AddonModFeedbackResponses): AddonModFeedbackItem[] {
    const items = this.getItems(page, responses);

    return items.length ? items : (this.pages[page] ?? []);
  }

  /** Returns the nearest page with questions before or after another page. */
  find(from: number, step: 1 | -1, responses: AddonModFeedbackResponses): number | undefined {
    for (let page = from + step; page in this.pages; page += step) {
      if (this.getItems(page, responses).length) {
        return page;
      }
    }

    return undefined;
  }

  /**
   * Whether an item is shown depends only on answers from earlier pages. If the other question is itself hidden, its
   * answer doesn't count.
   */
  private isAsked(item: AddonModFeedbackItem, page: number, responses: AddonModFeedbackResponses): boolean {
    const place = this.pages
      .slice(0, page)
      .findIndex(items => items.some(({ id }) => id === item.dependitem));
    const other = this.pages[place]?.find(({ id }) => id === item.dependitem);

    return (
      !other ||
      (this.isAsked(other, place, responses) &&
        // If the site doesn't return the required answer, any answer is enough: an unnecessary question is better than a
        // missing one.
        (!item.dependvalue || hasAnswer(other, item.dependvalue, responses)))
    );
  }
}

function hasAnswer(
  item: AddonModFeedbackItem,
  wanted: string,
  responses: AddonModFeedbackResponses,
): boolean {
  const answer = responses[getFieldName(item)] ?? '';
  if (!item.typ.startsWith('multichoice')) {
    return String(answer).trim() === wanted.trim();
  }
  const { choices } = parseChoices(item.presentation);
  const choice = choices.find(({ name }) => name.trim() === wanted.trim());

  // Some sites send the position of the choice instead of its text.
  return parseChosen(answer).includes(choice?.value ?? Number(wanted));
}
