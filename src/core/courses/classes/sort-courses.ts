import { compareTexts } from '@providers/lang/lists';
import type { CoreCoursesCourseData } from '../site-functions';

/**
 * Sorts an array in place. Equal courses keep their order.
 *
 * @param sort "fullname", "lastaccess" or "timemodified"; any other value changes nothing.
 */
export function sortCourses(courses: CoreCoursesCourseData[], sort: string): CoreCoursesCourseData[] {
  if (sort === 'fullname') {
    // Each name is prepared only once: for hundreds of courses there are thousands of comparisons.
    const names = new Map(courses.map(course => [course, (course.fullname ?? '').toLocaleLowerCase()]));

    return courses.sort((a, b) => compareTexts(names.get(a)!, names.get(b)!));
  }

  return sort === 'lastaccess' || sort === 'timemodified'
    ? courses.sort((a, b) => (b[sort] ?? 0) - (a[sort] ?? 0))
    : courses;
}
