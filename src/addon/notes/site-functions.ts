import type { CoreWSWarning } from '@providers/site-functions';

/** What the app and a site say to each other about notes. */

export const CREATE_NOTES = 'core_notes_create_notes';
export const DELETE_NOTES = 'core_notes_delete_notes';

// These names are chosen, and not verified with a site. So are their parameters, and the answers of all of them.
export const GET_COURSE_NOTES = 'core_notes_get_course_notes';
export const VIEW_NOTES = 'core_notes_view_notes';

/** Who may read a note: only its author, the teachers of the course, or those of all courses. */
export type AddonNotesPublishState = 'personal' | 'course' | 'site';

/** The format of a text that is HTML. */
export const HTML_FORMAT = 1;

export interface AddonNotesNewNote {
  /** Whom it is about. */
  userid: number;
  publishstate: AddonNotesPublishState;
  courseid: number;
  text: string;
  /** That of the text. */
  format: number;
}

export interface AddonNotesCreateParams {
  notes: AddonNotesNewNote[];
}

/** What has become of one of the new notes, in their order. */
export interface AddonNotesCreateResult {
  /** -1 for a note that was not added. */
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
  /** 0 for the notes about everybody. */
  userid: number;
}

/** The newest notes come first. */
export interface AddonNotesAnswer {
  personalnotes?: AddonNotesNoteData[];
  coursenotes?: AddonNotesNoteData[];
  sitenotes?: AddonNotesNoteData[];
  warnings?: CoreWSWarning[];
}

export interface AddonNotesNoteData {
  id: number;
  /** Whom it is about. */
  userid: number;
  courseid: number;
  publishstate: AddonNotesPublishState;
  /** HTML. */
  content: string;
  /** Unix seconds. */
  created: number;
  /** Unix seconds. */
  lastmodified: number;
  /** Who wrote it, or changed it last. */
  usermodified: number;
}
