/** A value in a statement's parameters or results. */
export type SqlValue = string | number | bigint | boolean | null | undefined | Uint8Array;

/** One statement with the values for its "?" placeholders. */
export type SqlStatement = [sql: string, params?: SqlValue[]];

interface Numbered {
  /** Increases with each request of a window. */
  id: number;
  /** The window that sent the request: a random positive integer of at most 31 bits. */
  window: number;
  db: string;
}

/** A request from the app to the database worker. Requests are answered in order. */
export type SqlRequest = Numbered &
  (
    | { statement: SqlStatement }
    /** Runs all statements or none. */
    | { batch: SqlStatement[] }
    | { remove: true }
    /** Returns the space of deleted rows to the disk. */
    | { compact: true }
  );

/**
 * The first message of a window: requests of earlier windows that weren't confirmed. The worker processes them before
 * anything else, and runs none of them twice.
 */
export interface SqlLeftovers {
  leftovers: SqlRequest[];
}

/** Rows that may be deleted when the disk is full: in each database with this table, the rows with certain ids. */
export interface SqlSpareRows {
  table: string;
  /** Selects the ids, in the order in which the rows may be deleted. */
  rows: SqlStatement;
}

/** Whether data would be lost if the request weren't processed. */
export function isWrite(request: SqlRequest): boolean {
  if ('remove' in request || 'compact' in request) {
    return 'remove' in request;
  }

  return ('batch' in request ? request.batch : [request.statement]).some(([sql]) => WRITES.test(sql));
}

const WRITES = /^\s*(INSERT|REPLACE|UPDATE|DELETE|CREATE|DROP|ALTER)\b/i;

export interface SqlResult {
  columns: string[];
  rows: SqlValue[][];
  insertId?: number;
}

export type SqlAnswer = { id: number; result?: SqlResult } | { id: number; error: string };

/**
 * Messages from the worker about leftovers: they are processed, or the window should look for them again, because another
 * window was still open at the first look.
 */
export type SqlNews = 'leftovers done' | 'look for leftovers';

/**
 * The name of a worker with databases in memory, for tests. With any other name they are stored, so that nothing is lost
 * by mistake.
 */
export const IN_MEMORY = 'memory';

/** Why this window can't use the databases: another window uses them, or the browser has no storage. */
export type SqlProblem = 'elsewhere' | 'unavailable';

/** Sent instead of the first answers if there is a problem. */
export interface SqlRefusal {
  problem: SqlProblem;
  reason: string;
}

/** Contains the settings of the app, and the sessions of its accounts. */
export const APP_DATABASE = 'OrvaneMobile';

/**
 * The folder of the databases in the browser's private storage. The window that uses it holds the lock with this name.
 */
export const FOLDER = '.orvane-databases';
