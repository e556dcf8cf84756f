import { INFO_TIME, MULTICHOICERATED_VALUE_SEP } from '../constants';
import type { AddonModFeedbackAnalysis, AddonModFeedbackItem } from '../site-functions';
import { AddonModFeedbackChoice, parseChoices, parseChosen } from './choices';

/** What people have answered to one question. */
export interface AddonModFeedbackAnalysisItem extends AddonModFeedbackItem {
  data: string[];
  /** Its place among all items, counted from 1. */
  number: number;
  template: 'chart' | 'list' | 'numeric';
  /** Whether the answers are times, in Unix seconds. */
  areTimes?: boolean;
  average?: number;
  /** As the chart library names it. */
  chartType?: 'bar' | 'pie';
  /** How often each choice was chosen. */
  chartData?: number[];
  /** HTML. */
  labels?: string[];
}

type AnsweredItem = Pick<AddonModFeedbackAnalysisItem, 'data' | 'number'> & AddonModFeedbackItem;

/** The questions that somebody has answered, each with the form that shows its answers. */
export function getAnalysisItems({ itemsdata }: AddonModFeedbackAnalysis): AddonModFeedbackAnalysisItem[] {
  return itemsdata.flatMap(({ item, data = [] }, index) =>
    data.length ? parseAnalysisInfo({ ...item, data, number: index + 1 }) || [] : [],
  );
}

/** Gives false where there is nothing to show. */
export function parseAnalysisInfo(item: AnsweredItem): AddonModFeedbackAnalysisItem | false {
  switch (item.typ) {
    case 'numeric':
      return { ...item, template: 'numeric', average: getAverage(item.data.map(Number)) };
    case 'info':
    case 'textarea':
    case 'textfield':
      return {
        ...item,
        template: 'list',
        data: item.data.filter(value => value.trim()),
        ...(item.typ === 'info' && Number(item.presentation) === INFO_TIME && { areTimes: true }),
      };
    case 'multichoice':
    case 'multichoicerated':
      return countChoices(item);
    default:
      return false;
  }
}

function countChoices(item: AnsweredItem): AddonModFeedbackAnalysisItem {
  const { subtype, choices } = parseChoices(item.presentation);
  const chosen = item.data.flatMap(parseChosen);
  const isRated = item.presentation.includes(MULTICHOICERATED_VALUE_SEP);
  const getRating = ({ rating }: AddonModFeedbackChoice): number => Number(rating);

  return {
    ...item,
    template: 'chart',
    average: isRated
      ? getAverage(chosen.flatMap(value => choices.filter(one => one.value === value).map(getRating)))
      : 0,
    // Where one person can choose several, and where they have an order, they are no parts of a whole.
    chartType: subtype === 'c' || isRated ? 'bar' : 'pie',
    chartData: choices.map(({ value }) => chosen.filter(one => one === value).length),
    labels: choices.map(({ label }) => label),
  };
}

function getAverage(numbers: number[]): number {
  const known = numbers.filter(Number.isFinite);

  return known.length ? known.reduce((sum, number) => sum + number, 0) / known.length : 0;
}
