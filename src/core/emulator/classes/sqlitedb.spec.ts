import { SqliteClient } from './sqlite-client';
import { SQLiteDBMock } from './sqlitedb';

it('late statements do not bring a deleted database back', async () => {
  const client = new SqliteClient();
  const db = new SQLiteDBMock('a', client);
  await db.execute('CREATE TABLE notes (text)');
  const removal = db.remove();

  await expect(db.execute('CREATE TABLE notes (text)')).rejects.toThrow('deleted');
  await removal;
  await expect(new SQLiteDBMock('a', client).tableExists('notes')).rejects.toBeNull();
  client.close();
});
