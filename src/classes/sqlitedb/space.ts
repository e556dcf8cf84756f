import type { SQLiteDB } from '../sqlitedb';

/** The size of a database on the disk, in bytes. */
export async function getDatabaseSize(db: SQLiteDB): Promise<number> {
  return db.getFieldSql('SELECT page_count * page_size FROM pragma_page_count, pragma_page_size');
}

/** Frees the space of deleted rows if it is large. Otherwise new rows will use it. */
export async function giveBackSpace(db: SQLiteDB): Promise<void> {
  const isMuch = await db.getFieldSql<number>(
    'SELECT freelist_count * 3 > page_count FROM pragma_freelist_count, pragma_page_count',
  );
  if (isMuch) {
    await db.compact();
  }
}
