import type { Database } from '@sqlite.org/sqlite-wasm';
import type { SqlSpareRows } from './sqlite-protocol';

/** Number of free pages that are returned to a full disk at a time. The changes must fit into the existing journal. */
const REMOVED_TOGETHER = 150;
/** Number of rows; limited for the same reason. */
const DELETED_TOGETHER = 500;
/** Number of bytes. All requests wait while rows are deleted, and if the disk gets full again, more are deleted. */
const ENOUGH = 10_000_000;

/** Makes a database file as small as possible. */
export function compact(db: Database): void {
  try {
    db.exec('VACUUM');
  } catch {
    // VACUUM writes a second copy first, for which a full disk has no space.
    removeFreePages(db);
  } finally {
    shorten(db);
  }
}

/**
 * Frees space on a full disk: deletes rows that can be downloaded again, and returns the space of deleted rows to the
 * disk. Returns whether anything was freed.
 */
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

/** Only this makes the file smaller, and removes the remains of a failed write from the journal. */
function shorten(db: Database): void {
  db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
}
