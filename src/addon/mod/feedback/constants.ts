/** Between the choices of a question, and between those that somebody has ticked. */
export const LINE_SEP = '|';
/** Behind the letter that says how choices are shown. */
export const MULTICHOICE_TYPE_SEP = '>>>>>';
/** Before the letter that says how choices stand beside each other. */
export const MULTICHOICE_ADJUST_SEP = '<<<<<';
/** An option of an item: there is no choice for no answer. */
export const MULTICHOICE_HIDENOSELECT = 'h';
/** Between what a choice counts and its text. */
export const MULTICHOICERATED_VALUE_SEP = '####';

/** What an info item says, when it is a time. Others say the name of the course, or that of its category. */
export const INFO_TIME = 1;
