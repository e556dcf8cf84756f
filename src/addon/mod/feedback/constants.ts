/** Separates the choices of a question, and the selected ones in an answer. */
export const LINE_SEP = '|';
/** Follows the letter for the type of the choices. */
export const MULTICHOICE_TYPE_SEP = '>>>>>';
/** Precedes the setting for how the choices are arranged. */
export const MULTICHOICE_ADJUST_SEP = '<<<<<';
/** Option of an item: there is no choice "Not selected". */
export const MULTICHOICE_HIDENOSELECT = 'h';
/** Separates the value of a rated choice from its text. */
export const MULTICHOICERATED_VALUE_SEP = '####';

/** The `presentation` of an info item that shows the time. Others show the name of the course or of its category. */
export const INFO_TIME = 1;
