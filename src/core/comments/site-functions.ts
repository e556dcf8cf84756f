/** What the app and a site say to each other about comments. */

// These names are chosen, and not verified with a site. So are those of their parameters and answers.
export const GET_COMMENTS = 'core_comment_get_comments';
export const ADD_COMMENTS = 'core_comment_add_comments';
export const DELETE_COMMENTS = 'core_comment_delete_comments';

/** Names the comments of one thing. */
export interface CoreCommentsList {
  /** "module", "course", "user"… */
  contextlevel: string;
  /** The id of the module, course or user. */
  instanceid: number;
  /** Whose comments they are: "mod_data", "blog"… */
  component: string;
  itemid: number;
  /** Empty for none. */
  area: string;
}

export interface CoreCommentsGetParams extends CoreCommentsList {
  /** From 0 on. How many comments are on a page, the site decides. */
  page: number;
}

export interface CoreCommentsAnswer {
  /** The newest first. */
  comments: CoreCommentsCommentData[];
  /** Whether the user may write here. Older sites don't say. */
  canpost?: boolean;
}

export interface CoreCommentsCommentData {
  id: number;
  /** HTML. */
  content: string;
  /** Unix seconds. */
  timecreated: number;
  userid: number;
  fullname: string;
  profileimageurl?: string;
  /** Whether the user may delete it. */
  delete?: boolean;
}

export interface CoreCommentsAddParams {
  comments: (CoreCommentsList & { content: string })[];
}

export interface CoreCommentsDeleteParams {
  /** Ids. */
  comments: number[];
}
