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

/** What is looked for, by column. */
type Questions = Record<'id' | 'key', string[]>;

/**
 * What the first page asked for at the last start, read early: it asks for one thing after another, and on a slow phone
 * each question to the database waits until the page has drawn what it has.
 */
export class CoreStartAnswers {
  /** What the page can't begin without, and the rest, which is read while the page draws that. */
  private readonly asked: Questions[] = [
    { id: [], key: [] },
    { id: [], key: [] },
  ];
  private hasBegun = false;
  /** Ids and keys of answers that are no longer as they were read. */
  private readonly changed = new Set<string | null | undefined>();
  private readonly parts: { questions: Questions; answers: Promise<StoredAnswer[]> }[] = [];

  constructor(
    private readonly siteId: string,
    private readonly db: SQLiteDB,
    private readonly storage: Storage,
  ) {
    for (const questions of this.getLastQuestions()) {
      const before = this.parts.at(-1)?.answers;
      const reading = before ? before.then(() => this.read(questions)) : this.read(questions);
      this.parts.push({ questions, answers: reading.catch(() => []) });
    }
  }

  /** Gives the newest answer, of any age. Nothing when only the database knows. */
  async find(
    column: keyof Questions,
    value: string,
  ): Promise<{ data: string; expirationTime: number } | undefined> {
    if (!this.asked.some(questions => questions[column].includes(value))) {
      this.asked[this.hasBegun ? 1 : 0][column].push(value);
    }
    const part = this.parts.find(({ questions }) => questions[column].includes(value));
    const answers = (await part?.answers) ?? [];
    this.hasBegun = true;
    const { id, key, data, expirationTime } = answers.findLast(answer => answer[column] === value) ?? {};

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
    const asked = this.asked.map(({ id, key }) => ({
      id: id.slice(0, MOST_ANSWERS),
      key: key.slice(0, MOST_ANSWERS),
    }));
    try {
      this.storage.setItem(STORAGE_KEY, JSON.stringify({ siteId: this.siteId, asked }));
    } catch {
      // There is no room: the next start asks for one after another.
    }
  }

  private getLastQuestions(): Questions[] {
    try {
      const { siteId, asked } = JSON.parse(this.storage.getItem(STORAGE_KEY)!);

      // An earlier version of the app kept them in another form.
      return siteId === this.siteId && Array.isArray(asked) ? asked : [];
    } catch {
      return [];
    }
  }

  private async read({ id, key }: Questions): Promise<StoredAnswer[]> {
    const search = (column: string, { length }: string[]): string =>
      length
        ? `SELECT rowid FROM ${WS_CACHE_TABLE} WHERE ${column} IN (${Array(length).fill('?').join()})`
        : '';
    const rows = [search('id', id), search('key COLLATE NOCASE', key)].filter(part => part).join(' UNION ');
    if (!rows) {
      return [];
    }

    return this.db.getRecordsSql<StoredAnswer>(
      // With both columns in one condition, the database may read all that it has.
      `SELECT id, key, expirationTime, CASE WHEN length(data) <= ${LONGEST_ANSWER} THEN data END AS data
        FROM ${WS_CACHE_TABLE} WHERE rowid IN (${rows}) ORDER BY rowid`,
      [...id, ...key],
    );
  }
}
