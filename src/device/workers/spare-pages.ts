import type { Database } from '@sqlite.org/sqlite-wasm';
import type { SqlSpareRows } from './sqlite-protocol';

/** Free pages that a full disk gets back at once. What changes for them fits into the journal that is there. */
const REMOVED_TOGETHER = 150;
/** Rows. The same holds for them. */
const DELETED_TOGETHER = 500;
/** Bytes. Everybody waits while rows are deleted, and a disk that is full again gets more. */
const ENOUGH = 10_000_000;

/** Makes a database as short as it can be. */
export function compact(db: Database): void {
  try {
    db.exec('VACUUM');
  } catch {
    // That writes a second copy first, for which a full disk has no room.
    removeFreePages(db);
  } finally {
    shorten(db);
  }
}

/** Frees room on a full disk: deletes rows that can be had again, and gives back the room of deleted ones. Returns whether there was any. */
export function giveSpareRoom(db: Database, spare: SqlSpareRows): boolean {
  const before = Number(db.selectValue('PRAGMA page_count'));
  const hasDeleted = deleteSpareRows(db, spare);
  removeFreePages(db);
  shorten(db);

  return hasDeleted || Number(db.selectValue('PRAGMA page_count')) < before;
}

function deleteSpareRows(db: Database, { table, rows: [sql, params] }: SqlSpareRows): boolean {
  if (!db.selectValue("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?", table)) {
    return false;
  }
  const rows = db.selectValues(sql, params as never).map(Number);
  const enough = ENOUGH / Number(db.selectValue('PRAGMA page_size'));
  let start = 0;
  for (; start < rows.length && countFreePages(db) < enough; start += DELETED_TOGETHER) {
    db.exec(`DELETE FROM ${table} WHERE rowid IN (${rows.slice(start, start + DELETED_TOGETHER).join()})`);
    db.exec('PRAGMA wal_checkpoint');
  }

  return start > 0;
}

function removeFreePages(db: Database): void {
  const free = countFreePages(db);
  const removal = db.prepare(`PRAGMA incremental_vacuum(${REMOVED_TOGETHER})`);
  try {
    for (let removed = 0; removed < free; removed += REMOVED_TOGETHER) {
      // Each page is a step of its own.
      while (removal.step());
      removal.reset();
      db.exec('PRAGMA wal_checkpoint');
    }
  } finally {
    removal.finalize();
  }
}

function countFreePages(db: Database): number {
  return Number(db.selectValue('PRAGMA freelist_count'));
}

/** Only this makes the file shorter, and takes away what a failure has left in the journal. */
function shorten(db: Database): void {
  db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
}
