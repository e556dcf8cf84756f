import type { CoreWSServerError } from '../site-functions';

/** A file as a site describes it. */
export interface CoreWSFile {
  fileurl?: string;
  /** Stands in some answers in place of `fileurl`. */
  url?: string;
  filename?: string;
  /** Stands in some answers in place of `filename`. */
  name?: string;
  /** The folder within the file's area, with "/" at both ends. */
  filepath?: string;
  /** Bytes. */
  filesize?: number;
  /** Unix seconds. */
  timemodified?: number;
  mimetype?: string;
  /** Whether the file lives in a store outside the site. */
  isexternalfile?: boolean;
  /** The kind of that store. */
  repositorytype?: string;
}

/** The options of one call with the user's token. */
export interface CoreWSCallPreSets {
  /** The site's root address. */
  siteUrl: string;
  wsToken: string;
  /** Whether characters that the site cannot store were stripped from the parameters. */
  cleanUnicode?: boolean;
  /** Type of the decoded answer, as `typeof` names it, or "any"; "object" when absent. */
  typeExpected?: string;
  /** Whether an empty answer is a failure. True when absent. */
  responseExpected?: boolean;
}

/** The options of one call that needs no token. */
export interface CoreWSCallAjaxPreSets {
  /** The site's root address. */
  siteUrl: string;
  /** Whether to use the endpoint that needs no login. */
  noLogin?: boolean;
  /** Whether to send the parameters in the address; only together with `noLogin`. */
  useGet?: boolean;
  /** Whether an empty answer is a failure. True when absent. */
  responseExpected?: boolean;
}

/** A failure that the app found itself. Having no `errorcode`, it is never final: work is kept and sent later. */
export interface CoreWSFakeError {
  /** Already translated. */
  message: string;
  /** Whether the site has failed to store what it was sent, and may fail every time. */
  isUnstorable?: boolean;
}

/** `available`: 1 when the function exists on the site and failed, -1 when it does not exist, 0 when nobody can tell. */
export type CoreWSAjaxError = Partial<CoreWSServerError> & { error?: any; available: 1 | 0 | -1 };

export interface CoreWSUploadOptions {
  fileName: string;
  mimeType?: string;
  /** The draft area to add the file to; none or 0 asks the site for a new one. */
  itemId?: number;
  /** "draft" when absent. */
  fileArea?: string;
}
