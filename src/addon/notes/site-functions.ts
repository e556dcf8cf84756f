import type { CoreWSWarning } from '@providers/site-functions';

/** The site's functions for notes. */

export const CREATE_NOTES = 'core_notes_create_notes';
export const DELETE_NOTES = 'core_notes_delete_notes';

// These names are assumptions that haven't been checked with a real site. So are their parameters, and the answers of all
// of them.
export const GET_COURSE_NOTES = 'core_notes_get_course_notes';
export const VIEW_NOTES = 'core_notes_view_notes';

/** Who may read a note: only its author, the teachers of the course, or those of all courses. */
export type AddonNotesPublishState = 'personal' | 'course' | 'site';

/** The number of the format HTML. */
export const HTML_FORMAT = 1;

export interface AddonNotesNewNote {
  /** The user whom it is about. */
  userid: number;
  publishstate: AddonNotesPublishState;
  courseid: number;
  text: string;
  /** The format of the text. */
  format: number;
}

export interface AddonNotesCreateParams {
  notes: AddonNotesNewNote[];
}

/** The result for one of the new notes. Results have the order of the notes. */
export interface AddonNotesCreateResult {
  /** -1 if the note wasn't added. */
  noteid: number;
  /** Why it was not added. */
  errormessage?: string;
}

export interface AddonNotesDeleteParams {
  /** Ids. */
  notes: number[];
}

export interface AddonNotesGetParams {
  courseid: number;
  /** 0 for the notes about all users. */
  userid: number;
}

export interface AddonNotesAnswer {
  personalnotes?: AddonNotesNoteData[];
  coursenotes?: AddonNotesNoteData[];
  sitenotes?: AddonNotesNoteData[];
  warnings?: CoreWSWarning[];
}

export interface AddonNotesNoteData {
  id: number;
  /** The user whom it is about. */
  userid: number;
  courseid: number;
  /** HTML. */
  content: string;
  /** Unix seconds. */
  created: number;
  /** Unix seconds. */
  lastmodified: number;
  /** Who wrote it, or changed it last. */
  usermodified: number;
}
