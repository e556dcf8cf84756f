import type { SQLiteDB, SQLiteDBTableSchema } from '@classes/sqlitedb';
import type { CorePageParams } from '../navigator';
import type { CoreSitePublicConfig } from '../site-functions';

/** Tables that a feature keeps in the database of every site. */
export interface CoreSiteSchema {
  name: string;
  /** From 1 on; raised with every change of the tables. */
  version: number;
  tables: SQLiteDBTableSchema[];
  /** Runs after the tables were made. `oldVersion` is 0 for a site that never had the schema. */
  migrate?(db: SQLiteDB, oldVersion: number, siteId: string): Promise<void>;
  /** Tables that the user may empty. */
  canBeCleared?: string[];
  /** The only site that has these tables. */
  siteId?: string;
}

/** A stored site as lists show it. */
export interface CoreSiteListEntry {
  id: string;
  siteUrl: string;
  siteName: string;
  fullName: string;
  avatar?: string;
}

/** What is known of an address that was checked. */
export interface CoreSiteCheckResult {
  /** The address to use from now on. */
  siteUrl: string;
  /** How the user must log in: 2 in the system's browser, 3 in a browser inside the app, else in the app. */
  code: number;
  /** Translation key of a remark for the user. */
  warning?: string;
  /** The service to ask tokens for. */
  service: string;
  config?: CoreSitePublicConfig;
}

export interface CoreSiteCheckError {
  /** For the user. */
  error?: string;
  errorcode?: string;
  /** Whether trying the other protocol is pointless. */
  critical?: boolean;
}

export interface CoreSiteUserToken {
  token: string;
  /** Where the token came from. */
  siteUrl: string;
  privateToken?: string;
}

/** What a login began with, where it matters for the account. */
export interface CoreLoginOrigin {
  /** The account that its user logs in to again. Its site may have moved. */
  siteId?: string;
  /** Whether a link has brought the site, rather than the edition or the user. */
  isFromLink?: boolean;
}

/** The data of the event "session_expired". */
export interface CoreSessionExpiredData {
  siteId?: string;
  /** The page to open after the new login. */
  pageName?: string;
  params?: CorePageParams;
}

/** Why a site and this app don't fit together. */
export interface CoreSiteVersionError {
  error: string;
  errorcode: string;
  loggedout: true;
}
