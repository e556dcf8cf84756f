import type { AddonModFeedbackItem } from '../../src/addon/mod/feedback/site-functions';

/** The answers of a user, by the ids of the items. */
export type Answers = Map<number, string>;

/** The items of each page. */
export function getPages(items: AddonModFeedbackItem[]): AddonModFeedbackItem[][] {
  const breaks = items.flatMap(({ typ }, index) => (typ === 'pagebreak' ? index : []));

  return [-1, ...breaks].map((from, page) => items.slice(from + 1, breaks[page]));
}

/** Whether an item is shown after these answers: it may depend on another item. */
export function isAsked(
  item: AddonModFeedbackItem,
  items: AddonModFeedbackItem[],
  answers: Answers,
): boolean {
  const other = items.find(({ id }) => id === item.dependitem);

  return (
    !other || (isAsked(other, items, answers) && print(other, answers.get(other.id)) === item.dependvalue)
  );
}

/** Whether the site accepts an answer. */
export function isAccepted({ typ, presentation, required }: AddonModFeedbackItem, answer = ''): boolean {
  if (typ === 'captcha') {
    return answer === 'right';
  }
  if (!answer || (typ.startsWith('multichoice') && answer === '0')) {
    return !required;
  }
  const [from, to] = presentation.split('|').map(Number);

  return typ !== 'numeric' || !(Number(answer) < from || Number(answer) > to);
}

/** Formats an answer for people. */
export function print({ typ, presentation }: AddonModFeedbackItem, answer = ''): string {
  if (!typ.startsWith('multichoice')) {
    return answer;
  }
  const choices = presentation
    .replace(/^.*>>>>>/, '')
    .replace(/<<<<<.*/, '')
    .split('|');
  const chosen = answer.split('|').map(position => choices[Number(position) - 1] ?? '');

  return chosen.map(choice => choice.replace(/^.*####/, '')).join(', ');
}
