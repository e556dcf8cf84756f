import type { SQLiteDB, SQLiteDBStatement } from '@classes/sqlitedb';

/** Milliseconds between attempts to write to the database. */
const PAUSES = [500, 2000, 8000];

/**
 * Writes values for callers that can't wait. The statements are sent to the database at once, so that they arrive even if the
 * window closes. If they fail, they are written together with the next ones.
 */
export class AddonModScormEagerWrites {
  private readonly unwritten = new Map<SQLiteDB, SQLiteDBStatement[]>();
  private readonly starts = new Map<SQLiteDB, Promise<void>>();

  /**
   * Writes all statements in one transaction. They may run more than once, in their order. Rejects after several failures.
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

  /** Resolves when everything is written. */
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

  /** Also repeats running statements: if they failed and were repeated later, they would overwrite newer ones. */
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
