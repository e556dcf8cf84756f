import type { SQLiteDBTableSchema } from '@classes/sqlitedb';
import { SqliteClient } from '@device/classes/sqlite-client';
import { SQLiteDBMock } from '@device/classes/sqlitedb';

/** One worker for all tests of a file: starting it takes longer than most tests. */
let client: SqliteClient | undefined;

/** Gives an empty database in memory with some tables. */
export async function openTestDatabase(tables: SQLiteDBTableSchema[] = []): Promise<SQLiteDBMock> {
  client ??= new SqliteClient();
  const db = new SQLiteDBMock(crypto.randomUUID(), client);
  await db.createTablesFromSchema(tables);

  return db;
}
