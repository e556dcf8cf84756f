import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** What the app and a site say to each other about books. */

// The name is chosen, and not verified with a site.
export const GET_BOOKS = 'mod_book_get_books_by_courses';
export const VIEW_BOOK = 'mod_book_view_book';

/** The names of its own fields are chosen. */
export interface AddonModBookRecord extends CoreCourseActivityRecord {
  /** What leads to the chapters around the one shown. 0: nothing, 1: arrows, 2: arrows with titles. Arrows when absent. */
  navstyle?: number;
  /** How the table of contents looks. 0: plain, 1: with numbers, 2: with dots, 3: indented. With numbers when absent. */
  numbering?: number;
}

/** An entry of the table of contents, which the first file of a book's contents holds as JSON. */
export interface AddonModBookTocItem {
  title: string;
  /** The page of the chapter: its id, and "/index.html". */
  href: string;
  level: number | string;
  /** 1: students don't see it. */
  hidden?: number | string;
  subitems?: AddonModBookTocItem[];
}
