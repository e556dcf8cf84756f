import sqlite3InitModule, {
  Database,
  PreparedStatement,
  SAHPoolUtil,
  Sqlite3Static,
} from '@sqlite.org/sqlite-wasm';
import {
  IN_MEMORY,
  OPEN_ELSEWHERE,
  SqlAnswer,
  SqlRequest,
  SqlResult,
  SqlStatement,
  SqlValue,
} from './sqlite-protocol';

/** The folder of the browser's private storage that holds the databases. */
const FOLDER = '.orvane-databases';
/** How long the window before a reload may take to let the databases go, in milliseconds. */
const RELEASE_TIME = 3000;
/** How many prepared statements each database keeps. */
const PREPARED_LIMIT = 100;

// Its types don't know the options.
const loadEngine = sqlite3InitModule as (options: object) => Promise<Sqlite3Static>;

interface OpenDatabase {
  db: Database;
  /** By their text, the one used longest ago first. */
  statements: Map<string, PreparedStatement>;
}

let sqlite3: Sqlite3Static;
let pool: SAHPoolUtil | undefined;
const databases = new Map<string, OpenDatabase>();

const ready = start(self.name !== IN_MEMORY);
// Whoever asks something is told.
ready.catch(() => undefined);

self.onmessage = async ({ data }: MessageEvent<SqlRequest[]>) => {
  let answers: SqlAnswer[];
  try {
    await ready;
    await makeRoom(data);
    answers = answerAll(data);
  } catch (error) {
    answers = data.map(({ id }) => ({ id, error: errorText(error) }));
  }
  self.postMessage(answers);
};

async function start(isLasting: boolean): Promise<void> {
  const engine = new URL('../assets/sqlite3.wasm', self.location.href).href;
  const loading = loadEngine({ locateFile: () => engine, print: () => {}, printErr: () => {} });
  if (!isLasting) {
    sqlite3 = await loading;

    return;
  }
  await holdLock(FOLDER);
  sqlite3 = await loading;
  pool = await sqlite3.installOpfsSAHPoolVfs({ directory: FOLDER, name: FOLDER, initialCapacity: 8 });
}

/** Only one window may use the files. The lock ends with the worker. */
function holdLock(name: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(RELEASE_TIME);
    navigator.locks
      .request(name, { signal }, () => {
        resolve();

        return new Promise(() => {});
      })
      .catch(() => reject(new Error(OPEN_ELSEWHERE)));
  });
}

/** Opening a file cannot wait for room in the pool, so the room comes first. Each database has a journal beside it. */
async function makeRoom(requests: SqlRequest[]): Promise<void> {
  const names = new Set(requests.map(({ db }) => db).filter(name => !databases.has(name)));
  const missing = pool ? pool.getFileCount() + 2 * (names.size + databases.size) - pool.getCapacity() : 0;
  if (missing > 0) {
    await pool!.addCapacity(missing + 4);
  }
}

/**
 * Requests that came together and belong to one database share a transaction: writing to disk is what takes time.
 * Nobody is told of a success before it is there.
 */
function answerAll(requests: SqlRequest[]): SqlAnswer[] {
  const answers: SqlAnswer[] = [];
  for (let index = 0; index < requests.length;) {
    const { db } = requests[index];
    let end = index + 1;
    while (end < requests.length && requests[end].db === db && !('remove' in requests[end])) {
      end++;
    }
    answers.push(...answerTogether(db, requests.slice(index, end)));
    index = end;
  }

  return answers;
}

function answerTogether(name: string, requests: SqlRequest[]): SqlAnswer[] {
  const [first, ...others] = requests;
  if ('remove' in first) {
    const answer = attempt(first.id, () => remove(name));

    return others.length ? [answer, ...answerTogether(name, others)] : [answer];
  }
  if (requests.length === 1 && 'statement' in first) {
    return [attempt(first.id, () => run(open(name), first.statement))];
  }

  let database: OpenDatabase;
  try {
    database = open(name);
    database.db.exec('BEGIN');
  } catch (error) {
    return requests.map(({ id }) => ({ id, error: errorText(error) }));
  }
  const answers = requests.map(request => attempt(request.id, () => runInTransaction(database, request)));
  try {
    database.db.exec('COMMIT');
  } catch (error) {
    rollBack(database);

    return requests.map(({ id }) => ({ id, error: errorText(error) }));
  }

  return answers;
}

function runInTransaction(database: OpenDatabase, request: SqlRequest): SqlResult | undefined {
  if ('statement' in request) {
    return run(database, request.statement);
  }
  if ('batch' in request) {
    database.db.exec('SAVEPOINT batch');
    try {
      request.batch.forEach(statement => run(database, statement));
    } catch (error) {
      database.db.exec('ROLLBACK TO batch');
      throw error;
    } finally {
      database.db.exec('RELEASE batch');
    }
  }

  return undefined;
}

function attempt(id: number, work: () => SqlResult | undefined | void): SqlAnswer {
  try {
    return { id, result: work() ?? undefined };
  } catch (error) {
    return { id, error: errorText(error) };
  }
}

function run(database: OpenDatabase, [sql, params]: SqlStatement): SqlResult {
  const statement = prepare(database, sql);
  try {
    if (params?.length) {
      statement.bind(params.map(value => value ?? null) as never);
    }
    const rows: SqlValue[][] = [];
    while (statement.step()) {
      rows.push(statement.get([]) as SqlValue[]);
    }
    const columns = statement.columnCount ? statement.getColumnNames() : [];

    return columns.length
      ? { columns, rows }
      : { columns, rows, insertId: Number(sqlite3.capi.sqlite3_last_insert_rowid(database.db)) };
  } finally {
    statement.reset(true);
  }
}

function prepare({ db, statements }: OpenDatabase, sql: string): PreparedStatement {
  const known = statements.get(sql);
  const statement = known ?? db.prepare(sql);
  statements.delete(sql);
  statements.set(sql, statement);
  if (statements.size > PREPARED_LIMIT) {
    const [[oldest, unused]] = statements;
    unused.finalize();
    statements.delete(oldest);
  }

  return statement;
}

function open(name: string): OpenDatabase {
  let database = databases.get(name);
  if (!database) {
    database = { db: pool ? openFile(pool, name) : new sqlite3.oo1.DB(':memory:'), statements: new Map() };
    databases.set(name, database);
  }

  return database;
}

function openFile(files: SAHPoolUtil, name: string): Database {
  const db = new files.OpfsSAHPoolDb(`/${name}`);
  db.exec('PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = TRUNCATE; PRAGMA synchronous = NORMAL');

  return db;
}

function remove(name: string): void {
  const database = databases.get(name);
  if (database) {
    database.statements.forEach(statement => statement.finalize());
    database.db.close();
    databases.delete(name);
  }
  pool?.unlink(`/${name}`);
}

function rollBack({ db }: OpenDatabase): void {
  try {
    db.exec('ROLLBACK');
  } catch {
    // The engine has done it by itself.
  }
}

function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
