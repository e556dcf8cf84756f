import type { SQLiteDB } from '@classes/sqlitedb';

/**
 * Short numbers that stand for sites and components in the ids of notifications. A code, once given, never changes.
 * One is looked up at a time, so that nobody gets two.
 */
export class NotificationCodes {
  private readonly requests = new Map<string, Promise<number>>();
  private last: Promise<unknown>;

  constructor(
    private readonly db: SQLiteDB,
    dbReady: Promise<unknown>,
  ) {
    this.last = dbReady;
  }

  get(table: string, id: string): Promise<number> {
    const key = `${table}#${id}`;
    let request = this.requests.get(key);
    if (!request) {
      request = this.last.then(() => this.find(table, id)).finally(() => this.requests.delete(key));
      this.last = request.catch(() => undefined);
      this.requests.set(key, request);
    }

    return request;
  }

  private async find(table: string, id: string): Promise<number> {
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
