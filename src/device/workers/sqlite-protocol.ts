/** A value that a statement takes or gives. */
export type SqlValue = string | number | bigint | boolean | null | undefined | Uint8Array;

/** One statement with the values of its "?" marks. */
export type SqlStatement = [sql: string, params?: SqlValue[]];

interface Numbered {
  /** Grows with each request of a window. */
  id: number;
  /** The window that asks: a random whole number above 0, of 31 bits at the most. */
  window: number;
  db: string;
}

/** What the app asks of the database worker. Requests are answered in their order. */
export type SqlRequest = Numbered &
  (
    | { statement: SqlStatement }
    /** All statements take effect or none. */
    | { batch: SqlStatement[] }
    | { remove: true }
    /** Gives back the room that deleted rows have left. */
    | { compact: true }
  );

/**
 * The first thing that a window says: what earlier windows asked for without hearing that it was done. The worker sees
 * to it before anything else, and does nothing twice.
 */
export interface SqlLeftovers {
  leftovers: SqlRequest[];
}

/** What the app can do without when the disk is full: in each database with this table, the rows with certain numbers. */
export interface SqlSpareRows {
  table: string;
  /** Gives the numbers, those of the rows that go first at first. */
  rows: SqlStatement;
}

/** Whether something would be lost if the request weren't carried out. */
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
 * What the worker says unasked about leftovers: that they are done, or that the window should look for them again, because
 * another window was still open when it looked.
 */
export type SqlNews = 'leftovers done' | 'look for leftovers';

/** The name of a worker that doesn't keep its databases, for tests. Any other keeps them: nothing gets lost by mistake. */
export const IN_MEMORY = 'memory';

/** Why this window can't use the databases: another one does, or the browser gives no storage. */
export type SqlProblem = 'elsewhere' | 'unavailable';

/** What the worker says in place of its first answers when there is a problem. */
export interface SqlRefusal {
  problem: SqlProblem;
  reason: string;
}

/** Holds the settings of the app, and the sessions of its accounts. */
export const APP_DATABASE = 'OrvaneMobile';

/** Holds the databases in the browser's private storage. The window that uses it has the lock of this name. */
export const FOLDER = '.orvane-databases';
