/** A value that a statement takes or gives. */
export type SqlValue = string | number | bigint | boolean | null | undefined | Uint8Array;

/** One statement with the values of its "?" marks. */
export type SqlStatement = [sql: string, params?: SqlValue[]];

/** What the app asks of the database worker. Requests are answered in their order. */
export type SqlRequest =
  | { id: number; db: string; statement: SqlStatement }
  /** All statements take effect or none. */
  | { id: number; db: string; batch: SqlStatement[] }
  | { id: number; db: string; remove: true };

export interface SqlResult {
  columns: string[];
  rows: SqlValue[][];
  insertId?: number;
}

export type SqlAnswer = { id: number; result?: SqlResult } | { id: number; error: string };

/** The name of a worker that doesn't keep its databases, for tests. Any other keeps them: nothing gets lost by mistake. */
export const IN_MEMORY = 'memory';

/** Why this window can't use the databases: another one does, or the browser gives no storage. */
export type SqlProblem = 'elsewhere' | 'unavailable';

/** What the worker says in place of its first answers when there is a problem. */
export interface SqlRefusal {
  problem: SqlProblem;
  reason: string;
}

/** Holds the databases in the browser's private storage. The window that uses it has the lock of this name. */
export const FOLDER = '.orvane-databases';
