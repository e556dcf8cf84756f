import { decodeHTMLEntities } from '@providers/utils/text/html';
import { foldText } from '@providers/utils/text/plain';
import type { CoreCoursesCourseData } from '../site-functions';

/** The courses whose names contain a text. */
export function filterCourses(courses: CoreCoursesCourseData[], text: string): CoreCoursesCourseData[] {
  const wanted = foldText(text.trim());
  if (!wanted) {
    return courses;
  }

  return courses.filter(({ fullname, displayname, shortname }) =>
    [fullname, displayname, shortname].some(name =>
      foldText(decodeHTMLEntities(name ?? '')).includes(wanted),
    ),
  );
}
