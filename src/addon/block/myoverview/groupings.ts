import type { CoreCoursesCourseData } from '@core/courses/site-functions';

/** The order matters: if one can't be shown, the next one is used. */
export const GROUPINGS = [
  'all',
  'allincludinghidden',
  'past',
  'inprogress',
  'future',
  'favourite',
  'hidden',
  'custom',
] as const;

export type AddonBlockMyOverviewGrouping = (typeof GROUPINGS)[number];
export type AddonBlockMyOverviewCourses = Record<AddonBlockMyOverviewGrouping, CoreCoursesCourseData[]>;
export type AddonBlockMyOverviewShowState = 'show' | 'disabled' | 'hidden';

/** @param now Unix seconds. */
export function groupCourses(courses: CoreCoursesCourseData[], now: number): AddonBlockMyOverviewCourses {
  const shown = courses.filter(({ hidden }) => !hidden);
  const isPast = ({ enddate, completed }: CoreCoursesCourseData): boolean =>
    (!!enddate && enddate < now) || !!completed;
  const isFuture = ({ startdate }: CoreCoursesCourseData): boolean => !!startdate && startdate > now;

  return {
    all: shown,
    allincludinghidden: courses,
    past: shown.filter(isPast),
    inprogress: shown.filter(course => !isPast(course) && !isFuture(course)),
    future: shown.filter(course => !isPast(course) && isFuture(course)),
    favourite: shown.filter(({ isfavourite }) => isfavourite),
    hidden: courses.filter(({ hidden }) => hidden),
    custom: [],
  };
}
