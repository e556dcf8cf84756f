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

/** The rows of a statement, and the row id after an insert. */
export interface SQLiteDBResult {
  rows: { length: number; item(index: number): any };
  insertId?: number;
}

/** A statement, alone or with the values of its `?` marks. */
export type SQLiteDBStatement = string | [sql: string, params: any[]];

type Conditions = Record<string, any>;

const notBuilt = (..._args: unknown[]): never => {
  throw new Error('Not built yet');
};

/**
 * One named local database. A `select` is a condition without the word WHERE, and `params` are the values of its `?`
 * marks. Reading a single record, a field or whether something exists fails with null when nothing matches.
 */
export class SQLiteDB {
  async execute(sql: string, params?: any[]): Promise<SQLiteDBResult> {
    return notBuilt(sql, params);
  }

  /** Either all statements take effect, or none. */
  async executeBatch(statements: SQLiteDBStatement[]): Promise<void> {
    return notBuilt(statements);
  }

  async createTablesFromSchema(tables: SQLiteDBTableSchema[]): Promise<void> {
    return notBuilt(tables);
  }

  async tableExists(name: string): Promise<void> {
    return notBuilt(name);
  }

  async dropTable(name: string): Promise<void> {
    return notBuilt(name);
  }

  /** Replaces a row with the same primary key. Fields without a value are taken out of the record. */
  async insertRecord(table: string, data: Record<string, any>): Promise<number> {
    return notBuilt(table, data);
  }

  async getRecord<T = any>(table: string, conditions?: Conditions, fields = '*'): Promise<T> {
    return notBuilt(table, conditions, fields);
  }

  async getRecords<T = any>(
    table: string,
    conditions?: Conditions,
    sort = '',
    fields = '*',
    limitFrom = 0,
    limitNum = 0,
  ): Promise<T[]> {
    return notBuilt(table, conditions, sort, fields, limitFrom, limitNum);
  }

  async getRecordsSelect<T = any>(
    table: string,
    select = '',
    params: any[] = [],
    sort = '',
    fields = '*',
    limitFrom = 0,
    limitNum = 0,
  ): Promise<T[]> {
    return notBuilt(table, select, params, sort, fields, limitFrom, limitNum);
  }

  async getAllRecords<T = any>(table: string): Promise<T[]> {
    return notBuilt(table);
  }

  async countRecords(table: string, conditions?: Conditions): Promise<number> {
    return notBuilt(table, conditions);
  }

  /** Without conditions, every row changes. */
  async updateRecords(table: string, data: Record<string, any>, conditions?: Conditions): Promise<void> {
    return notBuilt(table, data, conditions);
  }

  async updateRecordsWhere(
    table: string,
    data: Record<string, any>,
    where: string,
    whereParams?: any[],
  ): Promise<void> {
    return notBuilt(table, data, where, whereParams);
  }

  /** Without conditions, every row goes. */
  async deleteRecords(table: string, conditions?: Conditions): Promise<void> {
    return notBuilt(table, conditions);
  }

  async deleteRecordsSelect(table: string, select = '', params: any[] = []): Promise<void> {
    return notBuilt(table, select, params);
  }
}
