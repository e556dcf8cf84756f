import type { SQLiteDB } from '../sqlitedb';

/** Bytes that a database takes on the disk. */
export async function getDatabaseSize(db: SQLiteDB): Promise<number> {
  return db.getFieldSql('SELECT page_count * page_size FROM pragma_page_count, pragma_page_size');
}

/** Gives back the room of deleted rows, where that is much: otherwise later ones take the place. */
export async function giveBackSpace(db: SQLiteDB): Promise<void> {
  const isMuch = await db.getFieldSql<number>(
    'SELECT freelist_count * 3 > page_count FROM pragma_freelist_count, pragma_page_count',
  );
  if (isMuch) {
    await db.compact();
  }
}
