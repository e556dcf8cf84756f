import { SQLiteDB, SQLiteDBResult, SQLiteDBStatement } from '@classes/sqlitedb';
import { SqlResult, SqlStatement, SqlValue } from '../workers/sqlite-protocol';
import type { SqliteClient } from './sqlite-client';

/**
 * A local database outside the phone. Its statements are queued until the engine has loaded, so it can be used at once.
 */
export class SQLiteDBMock extends SQLiteDB {
  private isRemoved = false;

  constructor(
    name: string,
    private readonly client: SqliteClient,
  ) {
    super(name);
  }

  /** The database stays open while the app runs. */
  override async close(): Promise<void> {}

  override async open(): Promise<void> {}

  override async execute(sql: string, params?: unknown[]): Promise<SQLiteDBResult> {
    const { columns, rows, insertId } = await this.getClient().run(this.name, toStatement([sql, params]));

    return { rows: new ResultRows(columns, rows), insertId };
  }

  override async executeBatch(statements: SQLiteDBStatement[]): Promise<void> {
    await this.getClient().runBatch(
      this.name,
      statements.map(statement => toStatement(typeof statement === 'string' ? [statement] : statement)),
    );
  }

  override async compact(): Promise<void> {
    await this.getClient().compact(this.name);
  }

  /** Deletes the database. This object can't be used afterwards. */
  async remove(): Promise<void> {
    this.isRemoved = true;
    try {
      await this.client.remove(this.name);
    } catch (error) {
      this.isRemoved = false;
      throw error;
    }
  }

  protected override async init(): Promise<void> {}

  /** Later statements are refused: they would create the deleted database again. */
  private getClient(): SqliteClient {
    if (this.isRemoved) {
      throw new Error(`The database ${this.name} was deleted`);
    }

    return this.client;
  }
}

/**
 * Copies the values, since the caller may change its array before they are sent. Throws if a value can't be stored: it
 * would block all requests that are sent with it.
 */
function toStatement([sql, params = []]: [sql: string, params?: unknown[]]): SqlStatement {
  const wrong = params.find(value => !isStorable(value));
  if (wrong) {
    throw new Error(`A database can't store a value of the kind "${typeof wrong}"`);
  }

  return [sql, [...params] as SqlValue[]];
}

function isStorable(value: unknown): boolean {
  return (
    value === null || value instanceof Uint8Array || !['object', 'function', 'symbol'].includes(typeof value)
  );
}

class ResultRows {
  readonly length: number;

  constructor(
    private readonly columns: SqlResult['columns'],
    private readonly rows: SqlResult['rows'],
  ) {
    this.length = rows.length;
  }

  item(index: number): any {
    const row = this.rows[index];

    return Object.fromEntries(this.columns.map((column, position) => [column, row[position]]));
  }
}
