import type { CoreCoursesCourseData } from '../site-functions';

/**
 * Sorts a list in its place. Courses that are alike keep their order.
 *
 * @param sort "fullname", "lastaccess" or "timemodified"; anything else changes nothing.
 */
export function sortCourses(courses: CoreCoursesCourseData[], sort: string): CoreCoursesCourseData[] {
  if (sort === 'fullname') {
    // One for all: each comparison by itself takes many times as long.
    const { compare } = new Intl.Collator(document.documentElement.lang || undefined);
    const name = ({ fullname = '' }: CoreCoursesCourseData): string => fullname.toLocaleLowerCase();

    return courses.sort((a, b) => compare(name(a), name(b)));
  }

  return sort === 'lastaccess' || sort === 'timemodified'
    ? courses.sort((a, b) => (b[sort] ?? 0) - (a[sort] ?? 0))
    : courses;
}
