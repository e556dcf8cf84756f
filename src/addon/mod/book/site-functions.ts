import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';

/** The site's functions for books, with their parameters and answers. */

// The name is an assumption that hasn't been checked with a real site.
export const GET_BOOKS = 'mod_book_get_books_by_courses';
export const VIEW_BOOK = 'mod_book_view_book';

/** The names of its own fields are assumptions. */
export interface AddonModBookRecord extends CoreCourseActivityRecord {
  /** The navigation to the previous and next chapter. 0: none, 1: arrows, 2: arrows with titles. Default: arrows. */
  navstyle?: number;
  /**
   * The style of the table of contents. 0: plain, 1: with numbers, 2: with bullets, 3: indented. Default: with numbers.
   */
  numbering?: number;
}

/** An entry of the table of contents, which is the first file of a book's contents, as JSON. */
export interface AddonModBookTocItem {
  title: string;
  /** The path of the chapter's page: its id, and "/index.html". */
  href: string;
  level: number | string;
  /** Whether it is hidden from students. */
  hidden?: boolean | number | string;
  subitems?: AddonModBookTocItem[];
}
