import type { SQLiteDB, SQLiteDBStatement } from '@classes/sqlitedb';

/** Milliseconds between the tries to write something. */
const PAUSES = [500, 2000, 8000];

/**
 * Writes what has been promised already. Between the promise and the database stands nothing that a closing window would cut
 * off. What can't be written stays here, and goes along with what comes next.
 */
export class AddonModScormEagerWrites {
  private readonly unwritten = new Map<SQLiteDB, SQLiteDBStatement[]>();
  private readonly starts = new Map<SQLiteDB, Promise<void>>();

  /**
   * Writes all of one moment together, or nothing of it. Statements may run more than once, in their order. Fails when the
   * database has refused them several times.
   */
  write(db: SQLiteDB, statements: readonly SQLiteDBStatement[]): Promise<void> {
    this.unwritten.set(db, [...(this.unwritten.get(db) ?? []), ...statements]);
    const start =
      this.starts.get(db) ??
      Promise.resolve().then(() => {
        this.starts.delete(db);

        return this.writeAll(db);
      });
    this.starts.set(db, start);

    return start;
  }

  /** Completes when everything is written that was promised. */
  async finish(db: SQLiteDB): Promise<void> {
    if (this.unwritten.has(db)) {
      await this.write(db, []);
    }
  }

  private async writeAll(db: SQLiteDB): Promise<void> {
    for (const pause of PAUSES) {
      try {
        return await this.tryAll(db);
      } catch {
        await new Promise(resolve => setTimeout(resolve, pause));
      }
    }
    await this.tryAll(db);
  }

  /** Also writes again what is just being written: if that fails, it must not come after what is newer. */
  private async tryAll(db: SQLiteDB): Promise<void> {
    const statements = this.unwritten.get(db) ?? [];
    if (statements.length) {
      await db.executeBatch(statements);
    }
    const written = new Set(statements);
    const left = (this.unwritten.get(db) ?? []).filter(statement => !written.has(statement));
    if (left.length) {
      this.unwritten.set(db, left);
    } else {
      this.unwritten.delete(db);
    }
  }
}
