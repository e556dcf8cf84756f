/** The constants of SCORM packages. */

/** The component for files, downloads and synchronisation. */
export const COMPONENT = 'zqaModScorm';

// Modes of an attempt.
/** Without a grade. */
export const MODEBROWSE = 'browse';
export const MODENORMAL = 'normal';
/** Looking at an attempt that is over. */
export const MODEREVIEW = 'review';

// How one attempt is graded.
/** By the number of completed SCOs. */
export const GRADESCOES = 0;
export const GRADEHIGHEST = 1;
export const GRADEAVERAGE = 2;
export const GRADESUM = 3;

// How the final grade is calculated from several attempts.
export const HIGHESTATTEMPT = 0;
export const AVERAGEATTEMPT = 1;
export const FIRSTATTEMPT = 2;
export const LASTATTEMPT = 3;

// When opening the package automatically starts a new attempt.
export const SCORM_FORCEATTEMPT_NO = 0;
export const SCORM_FORCEATTEMPT_ONCOMPLETE = 1;
export const SCORM_FORCEATTEMPT_ALWAYS = 2;

// When the page before the package is skipped.
export const SKIPVIEW_NEVER = 0;
export const SKIPVIEW_FIRST = 1;
export const SKIPVIEW_ALWAYS = 2;

export const LAUNCH_NEXT_SCO_EVENT = 'addon_mod_scorm_launch_next_sco';
export const LAUNCH_PREV_SCO_EVENT = 'addon_mod_scorm_launch_prev_sco';
export const UPDATE_TOC_EVENT = 'addon_mod_scorm_update_toc';
/** Triggered after values were sent to the site. */
export const DATA_SENT_EVENT = 'addon_mod_scorm_data_sent';

/** The elements of the data model that the app itself reads. */
export const STATUS = 'cmi.core.lesson_status';
export const SCORE = 'cmi.core.score.raw';
export const EXIT = 'cmi.core.exit';
export const TOTAL_TIME = 'cmi.core.total_time';
/** The start of the attempt, in Unix seconds. Packages don't use it. */
export const START_TIME = 'x.start.time';
