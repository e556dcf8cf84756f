import { compareTexts } from '@providers/lang/lists';
import type { CoreCoursesCourseData } from '../site-functions';

/**
 * Sorts a list in its place. Courses that are alike keep their order.
 *
 * @param sort "fullname", "lastaccess" or "timemodified"; anything else changes nothing.
 */
export function sortCourses(courses: CoreCoursesCourseData[], sort: string): CoreCoursesCourseData[] {
  if (sort === 'fullname') {
    // Each name once: hundreds of courses are compared thousands of times.
    const names = new Map(courses.map(course => [course, (course.fullname ?? '').toLocaleLowerCase()]));

    return courses.sort((a, b) => compareTexts(names.get(a)!, names.get(b)!));
  }

  return sort === 'lastaccess' || sort === 'timemodified'
    ? courses.sort((a, b) => (b[sort] ?? 0) - (a[sort] ?? 0))
    : courses;
}
