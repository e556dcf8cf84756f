/** The numbers that sites use for jumps and for the types of pages. */

// Jumps: where an answer leads. Any other number is the id of a page.
export const LESSON_THISPAGE = 0;
/** Any page that wasn't seen before. */
export const LESSON_UNSEENPAGE = 1;
/** Any page that wasn't answered correctly. */
export const LESSON_UNANSWEREDPAGE = 2;
export const LESSON_NEXTPAGE = -1;
/** The end of the lesson. */
export const LESSON_EOL = -9;
/** A page of the branch that wasn't seen before. */
export const LESSON_UNSEENBRANCHPAGE = -50;
/** Any page of the branch. */
export const LESSON_RANDOMPAGE = -60;
export const LESSON_RANDOMBRANCH = -70;
/** A page of the cluster. */
export const LESSON_CLUSTERJUMP = -80;

// Kinds of pages.
export const TYPE_QUESTION = 0;
/** Pages with contents only, or with nothing to show. */
export const TYPE_STRUCTURE = 1;

// Types of pages.
export const LESSON_PAGE_SHORTANSWER = 1;
export const LESSON_PAGE_TRUEFALSE = 2;
export const LESSON_PAGE_MULTICHOICE = 3;
export const LESSON_PAGE_MATCHING = 5;
export const LESSON_PAGE_NUMERICAL = 8;
export const LESSON_PAGE_ESSAY = 10;
/** A page with contents and buttons to other pages. */
export const LESSON_PAGE_BRANCHTABLE = 20;
export const LESSON_PAGE_ENDOFBRANCH = 21;
export const LESSON_PAGE_CLUSTER = 30;
export const LESSON_PAGE_ENDOFCLUSTER = 31;

/** Marks the last answer of a page as the one for all texts that match no other answer. */
export const LESSON_OTHER_ANSWERS = '@#wronganswer#@';
/** Separates the parts of an answer. */
export const MULTIANSWER_DELIMITER = '@^#|';

export function getPageKind(type: number): number {
  return type >= LESSON_PAGE_BRANCHTABLE ? TYPE_STRUCTURE : TYPE_QUESTION;
}
