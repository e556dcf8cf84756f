/** One column of a table. */
export interface SQLiteDBColumnSchema {
  name: string;
  type?: 'TEXT' | 'INTEGER' | 'REAL';
  primaryKey?: boolean;
  /** Only together with `primaryKey`. */
  autoIncrement?: boolean;
  notNull?: boolean;
  unique?: boolean;
  /** SQL expression. */
  check?: string;
  /** Written into the statement as it is. */
  default?: any;
}

export interface SQLiteDBForeignKeySchema {
  columns: string[];
  table: string;
  foreignColumns?: string[];
  /** Clauses such as "ON DELETE CASCADE". */
  actions?: string;
}

export interface SQLiteDBTableSchema {
  name: string;
  columns: SQLiteDBColumnSchema[];
  primaryKeys?: string[];
  /** Sets of columns that are unique together. */
  uniqueKeys?: string[][];
  foreignKeys?: SQLiteDBForeignKeySchema[];
  /** SQL expression. */
  tableCheck?: string;
}

/** One named local database. */
export class SQLiteDB {
  execute(_sql: string, _params?: any[]): Promise<any> {
    throw new Error('Not built yet');
  }
}
