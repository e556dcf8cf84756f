import type { SQLiteDB } from '@classes/sqlitedb';
import { Turns } from '@classes/turns';

/**
 * Short numbers for sites and components in the ids of notifications. A code never changes. Look-ups run one after the
 * other, so that nothing gets two codes.
 */
export class NotificationCodes {
  private readonly turns = new Turns();

  constructor(
    private readonly db: SQLiteDB,
    private readonly dbReady: Promise<unknown>,
  ) {}

  get(table: string, id: string): Promise<number> {
    return this.turns.take(table, () => this.find(table, id));
  }

  private async find(table: string, id: string): Promise<number> {
    await this.dbReady;
    const rows: { id: string; code: number }[] = await this.db.getAllRecords(table);
    const known = rows.find(row => row.id === id);
    if (known) {
      return known.code;
    }
    const code = Math.max(0, ...rows.map(row => row.code)) + 1;
    await this.db.insertRecord(table, { id, code });

    return code;
  }
}
