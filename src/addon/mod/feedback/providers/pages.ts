import type { AddonModFeedbackItem } from '../site-functions';
import { parseChoices, parseChosen } from './choices';

/** The answers to a page, or to several: by the type of their item, "_" and its id. Ticked choices are separated by "|". */
export type AddonModFeedbackResponses = Record<string, string | number>;

export function getFieldName({ typ, id }: Pick<AddonModFeedbackItem, 'typ' | 'id'>): string {
  return `${typ}_${id}`;
}

/** The pages of a form, and which of them are shown after given answers. */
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

  /** What is asked on a page. */
  getItems(page: number, responses: AddonModFeedbackResponses): AddonModFeedbackItem[] {
    return (this.pages[page] ?? []).filter(item => this.isAsked(item, page, responses));
  }

  /** The same for a page that the site has named: it may know better what somebody is asked. */
  getNamedItems(page: number, responses: AddonModFeedbackResponses): AddonModFeedbackItem[] {
    const items = this.getItems(page, responses);

    return items.length ? items : (this.pages[page] ?? []);
  }

  /** The nearest page before or after another on which anything is asked. */
  find(from: number, step: 1 | -1, responses: AddonModFeedbackResponses): number | undefined {
    for (let page = from + step; page in this.pages; page += step) {
      if (this.getItems(page, responses).length) {
        return page;
      }
    }

    return undefined;
  }

  /** Only an answer from an earlier page decides. What it was given to may not be asked any more. */
  private isAsked(item: AddonModFeedbackItem, page: number, responses: AddonModFeedbackResponses): boolean {
    const place = this.pages
      .slice(0, page)
      .findIndex(items => items.some(({ id }) => id === item.dependitem));
    const other = this.pages[place]?.find(({ id }) => id === item.dependitem);

    return (
      !other ||
      (this.isAsked(other, place, responses) &&
        // Where a site doesn't say which answer it needs, any will do: better one question too many.
        (item.dependvalue === undefined || hasAnswer(other, item.dependvalue, responses)))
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
  const chosen = parseChosen(answer);

  return parseChoices(item.presentation).choices.some(
    ({ value, name }) => chosen.includes(value) && name.trim() === wanted.trim(),
  );
}
