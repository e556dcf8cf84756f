import { INFO_TIME, MULTICHOICERATED_VALUE_SEP } from '../constants';
import type { AddonModFeedbackAnalysis, AddonModFeedbackItem } from '../site-functions';
import { AddonModFeedbackChoice, parseChoices, parseChosen } from './choices';

/** The answers to a question. */
export interface AddonModFeedbackAnalysisItem extends AddonModFeedbackItem {
  data: string[];
  /** The position among all items, counted from 1. */
  number: number;
  template: 'chart' | 'list' | 'numeric';
  /** Whether the answers are times in Unix seconds. */
  areTimes?: boolean;
  average?: number;
  /** The name of the type in the chart library. */
  chartType?: 'bar' | 'pie';
  /** How often each choice was selected. */
  chartData?: number[];
  /** HTML. */
  labels?: string[];
}

type AnsweredItem = Pick<AddonModFeedbackAnalysisItem, 'data' | 'number'> & AddonModFeedbackItem;

/** Returns the questions that have answers, each with the template that shows them. */
export function getAnalysisItems({ itemsdata }: AddonModFeedbackAnalysis): AddonModFeedbackAnalysisItem[] {
  return itemsdata.flatMap(({ item, data = [] }, index) =>
    data.length ? parseAnalysisInfo({ ...item, data, number: index + 1 }) || [] : [],
  );
}

/** Returns false if the item has nothing to show. */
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
    // A pie chart shows parts of a whole, so it doesn't fit if people can select several choices, or if the choices are
    // rated.
    chartType: subtype === 'c' || isRated ? 'bar' : 'pie',
    chartData: choices.map(({ value }) => chosen.filter(one => one === value).length),
    labels: choices.map(({ label }) => label),
  };
}

function getAverage(numbers: number[]): number {
  const known = numbers.filter(Number.isFinite);

  return known.length ? known.reduce((sum, number) => sum + number, 0) / known.length : 0;
}
