import type { CoreDeviceSQLite } from '@device/devices/sqlite';
import { openTestDatabase } from '@testing/database';
import { SQLiteDB, SQLiteDBTableSchema } from './sqlitedb';

const NOTES: SQLiteDBTableSchema = {
  name: 'notes',
  columns: [
    { name: 'id', type: 'INTEGER', primaryKey: true },
    { name: 'owner', type: 'TEXT' },
    { name: 'value' },
  ],
};

describe('a local database', () => {
  let db: SQLiteDB;

  beforeEach(async () => {
    db = await openTestDatabase([NOTES]);
  });

  it('makes tables with keys and defaults', () => {
    expect(
      db.buildCreateTableSql('schema_versions', [
        { name: 'name', type: 'TEXT', primaryKey: true },
        { name: 'version', type: 'INTEGER' },
      ]),
    ).toBe('CREATE TABLE IF NOT EXISTS schema_versions (name TEXT PRIMARY KEY, version INTEGER)');
    const sql = db.buildCreateTableSql(
      'marks',
      [{ name: 'a', type: 'INTEGER', default: 0, notNull: true }, { name: 'b' }],
      ['a', 'b'],
      [[], ['a', 'b']],
      [{ columns: ['a'], table: 'courses', foreignColumns: ['id'], actions: 'ON DELETE CASCADE' }],
    );
    expect(sql).toContain('a INTEGER NOT NULL DEFAULT 0, b, PRIMARY KEY (a, b), UNIQUE (a, b), ');
    expect(sql).toContain('FOREIGN KEY (a) REFERENCES courses (id) ON DELETE CASCADE');
  });

  it('gives back what was stored, in the kind it had', async () => {
    const values = ['5', 5, 5.5, 2 ** 40, null, ''];
    for (const [id, value] of values.entries()) {
      await db.insertRecord('notes', { id, owner: undefined, value });
    }

    expect((await db.getRecords('notes', undefined, 'id')).map(({ value }) => value)).toEqual(values);
    expect(await db.insertRecord('notes', { id: 1, value: 'new' })).toBe(1);
    expect(await db.countRecords('notes')).toBe(values.length);
  });

  it('finds records by conditions, lists and limits', async () => {
    for (let id = 1; id <= 8; id++) {
      await db.insertRecord('notes', { id, owner: id % 2 ? 'a' : null });
    }
    const ids = async (records: Promise<{ id: number }[]>) => (await records).map(({ id }) => id);

    expect(await ids(db.getRecords('notes', { owner: null }, 'id'))).toEqual([2, 4, 6, 8]);
    expect(await ids(db.getRecordsList('notes', 'id', [2, 3], 'id DESC'))).toEqual([3, 2]);
    expect(await ids(db.getRecordsList('notes', 'id', []))).toEqual([]);
    expect(await ids(db.getRecords('notes', {}, 'id', '*', 5, 0))).toEqual([6, 7, 8]);
    expect(await db.getField('notes', 'owner', { id: 3 })).toBe('a');
    await expect(db.getRecord('notes', { id: 99 })).rejects.toBeNull();
    await expect(db.tableExists('never')).rejects.toBeNull();
  });

  it('takes an absent value in a condition for null, not for no condition', async () => {
    await db.insertRecord('notes', { id: 1, owner: 'a' });
    await db.deleteRecords('notes', { owner: undefined });
    expect(await db.countRecords('notes')).toBe(1);

    await db.insertRecord('notes', { id: 2, owner: undefined });
    expect(await db.getField('notes', 'id', { owner: undefined })).toBe(2);
  });

  it('changes and deletes only what is meant', async () => {
    await db.insertRecord('notes', { id: 1, owner: 'a', value: 1 });
    await db.insertRecord('notes', { id: 2, owner: 'b', value: 1 });

    await db.updateRecords('notes', { value: 2, owner: undefined }, { id: 1 });
    await db.updateRecords('notes', { value: undefined });
    await db.deleteRecordsList('notes', 'id', []);
    expect(await db.getAllRecords('notes')).toEqual([
      { id: 1, owner: 'a', value: 2 },
      { id: 2, owner: 'b', value: 1 },
    ]);
    await db.deleteRecords('notes', { owner: 'b' });
    expect(await db.countRecords('notes')).toBe(1);
  });

  it('runs a batch whole or not at all, and nothing slips into it', async () => {
    const batch = db.executeBatch([
      ['INSERT INTO notes (id) VALUES (?)', [1]],
      ['INSERT INTO nowhere (id) VALUES (?)', [1]],
    ]);
    const beside = db.insertRecord('notes', { id: 2 });

    await expect(batch).rejects.toThrow('nowhere');
    await beside;
    expect(await db.getAllRecords('notes')).toEqual([{ id: 2, owner: null, value: null }]);
  });

  it.each([{ 'id = 1; DROP TABLE notes; --': 1 }, { 'owner" OR 1=1': 1 }])(
    'refuses field names that are none: %o',
    async record => {
      await expect(db.insertRecord('notes', { ...record })).rejects.toThrow();
      await expect(db.getRecords('notes', record)).rejects.toThrow();
      await expect(db.updateRecords('notes', { ...record })).rejects.toThrow();
      await db.tableExists('notes');
    },
  );
});

describe('a database of a phone', () => {
  const open = (create: () => Promise<unknown>, ready: Promise<unknown> = Promise.resolve()) =>
    new SQLiteDB('Site-1', { create } as unknown as CoreDeviceSQLite, { ready: () => ready });

  it('runs what was asked before it is open, in order', async () => {
    let start = (): void => undefined;
    const statements: string[] = [];
    const executeSql = async (sql: string) => {
      statements.push(sql.slice(0, 6));

      return { rows: { length: 0 }, insertId: 7 };
    };
    const db = open(async () => ({ executeSql }), new Promise<void>(resolve => (start = resolve)));
    const results = [db.insertRecord('notes', { id: 1 }), db.getRecords('notes'), db.deleteRecords('notes')];
    await Promise.resolve();
    expect(statements).toEqual([]);

    start();
    expect((await Promise.all(results)).slice(0, 2)).toEqual([7, []]);
    expect(statements).toEqual(['INSERT', 'SELECT', 'DELETE']);
  });

  it('fails every operation when it cannot be opened', async () => {
    const db = open(() => Promise.reject(new Error('no room')));
    await expect(db.ready()).rejects.toThrow('no room');
    await expect(db.getRecord('notes')).rejects.toThrow('no room');
  });
});
