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

/** In the worker's address: the databases are kept in the browser's private storage, and not in memory. */
export const LASTING = 'lasting';

/** The failure of every statement while another window of the app uses the databases. */
export const OPEN_ELSEWHERE = 'The databases are open in another window';
