import type { SQLiteDB } from '../sqlitedb';
import { WS_CACHE_TABLE } from './schema';

const STORAGE_KEY = 'orvane-start-answers';
const MOST_ANSWERS = 100;
/** In characters. A longer answer would have the others wait: it is read when somebody asks for it. */
const LONGEST_ANSWER = 100_000;

interface StoredAnswer {
  id: string;
  key: string | null;
  expirationTime: number;
  data: string | null;
}

/** By which column an answer is looked for. */
type Column = 'id' | 'key';

/**
 * What the first page asked for at the last start, read at once: it asks for one thing after another, and on a slow phone
 * each question to the database waits until the page has drawn what it has.
 */
export class CoreStartAnswers {
  private readonly asked: Record<Column, Set<string>> = { id: new Set(), key: new Set() };
  /** Ids and keys of answers that are no longer as they were read. */
  private readonly changed = new Set<string | null | undefined>();
  private readonly answers: Promise<StoredAnswer[]>;

  constructor(
    private readonly siteId: string,
    db: SQLiteDB,
    private readonly storage: Storage,
  ) {
    this.answers = this.read(db).catch(() => []);
  }

  /** Gives the newest answer, of any age. Nothing when only the database knows. */
  async find(column: Column, value: string): Promise<{ data: string; expirationTime: number } | undefined> {
    this.asked[column].add(value);
    const { id, key, data, expirationTime } =
      (await this.answers).findLast(answer => answer[column] === value) ?? {};

    return data && !this.changed.has(id) && !(key && this.changed.has(key))
      ? { data, expirationTime: expirationTime! }
      : undefined;
  }

  /** Has an answer read from the database again, with all others under its key. */
  forget(id: string, key?: string): void {
    this.changed.add(id).add(key);
  }

  /** Notes for the next start what was asked for in this one. */
  keepQuestions(): void {
    const [id, key] = [this.asked.id, this.asked.key].map(values => [...values].slice(0, MOST_ANSWERS));
    try {
      this.storage.setItem(STORAGE_KEY, JSON.stringify({ siteId: this.siteId, id, key }));
    } catch {
      // There is no room: the next start asks for one after another.
    }
  }

  private async read(db: SQLiteDB): Promise<StoredAnswer[]> {
    const { siteId, id, key } = JSON.parse(this.storage.getItem(STORAGE_KEY) ?? '{}');
    if (siteId !== this.siteId) {
      return [];
    }
    const search = (column: string, { length }: string[]): string =>
      length
        ? `SELECT rowid FROM ${WS_CACHE_TABLE} WHERE ${column} IN (${Array(length).fill('?').join()})`
        : '';
    const rows = [search('id', id), search('key COLLATE NOCASE', key)].filter(part => part).join(' UNION ');

    return db.getRecordsSql<StoredAnswer>(
      // With both columns in one condition, the database may read all that it has.
      `SELECT id, key, expirationTime, CASE WHEN length(data) <= ${LONGEST_ANSWER} THEN data END AS data
        FROM ${WS_CACHE_TABLE} WHERE rowid IN (${rows}) ORDER BY rowid`,
      [...id, ...key],
    );
  }
}
