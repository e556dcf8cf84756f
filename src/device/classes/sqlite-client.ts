import { promiseDefer, CorePromiseDefer } from '@providers/utils/async';
import {
  IN_MEMORY,
  SqlAnswer,
  SqlRefusal,
  SqlRequest,
  SqlResult,
  SqlStatement,
} from '../workers/sqlite-protocol';

declare global {
  interface Window {
    /** The worker of the lasting databases, started by the app's front page. */
    orvaneDatabases?: Worker;
  }
}

type Unnumbered<T> = T extends unknown ? Omit<T, 'id'> : never;

/** Speaks to the worker that runs the local databases. Everything is done in the order in which it was asked. */
export class SqliteClient {
  private readonly opening = promiseDefer();
  /** Completes with the first answer, and fails with the `SqlProblem` that keeps this window from the databases. */
  readonly opened = this.opening.promise;

  private readonly worker: Worker;
  private readonly waiting = new Map<number, CorePromiseDefer<SqlResult | undefined>>();
  private outbox: SqlRequest[] = [];
  private isBusy = false;
  private lastId = 0;
  private refusal?: Error;

  /** @param isLasting Whether the databases are kept, and don't live in memory, for tests. */
  constructor(isLasting = false) {
    this.worker = (isLasting && window.orvaneDatabases) || startWorker(isLasting);
    this.worker.onmessage = ({ data }: MessageEvent<SqlAnswer[] | SqlRefusal>) =>
      'problem' in data ? this.giveUp(data) : this.receive(data);
    // It handles the errors of its work, so this one means that it isn't there.
    this.worker.onerror = event =>
      this.giveUp({ problem: 'unavailable', reason: event.message || 'The database worker is missing' });
    this.opened.catch(() => undefined);
    // What has gathered would be lost with the window, and so would what later listeners of this event still ask.
    window.addEventListener('pagehide', () => {
      this.send();
      this.isBusy = false;
    });
  }

  run(db: string, statement: SqlStatement): Promise<SqlResult> {
    return this.request({ db, statement }) as Promise<SqlResult>;
  }

  async runBatch(db: string, batch: SqlStatement[]): Promise<void> {
    await this.request({ db, batch });
  }

  async remove(db: string): Promise<void> {
    await this.request({ db, remove: true });
  }

  /** Ends the worker. Only tests need it: the app's own lives as long as its window. */
  close(): void {
    this.worker.terminate();
  }

  private request(request: Unnumbered<SqlRequest>): Promise<SqlResult | undefined> {
    if (this.refusal) {
      return Promise.reject(this.refusal);
    }
    const id = ++this.lastId;
    const deferred = promiseDefer<SqlResult | undefined>();
    this.waiting.set(id, deferred);
    this.outbox.push({ ...request, id } as SqlRequest);
    if (!this.isBusy) {
      this.isBusy = true;
      // What is asked in the same breath goes out together.
      queueMicrotask(() => this.send());
    }

    return deferred.promise;
  }

  /** While the worker is busy, requests gather. It does them together, which costs little more than one. */
  private send(): void {
    const requests = this.outbox;
    this.outbox = [];
    this.isBusy = requests.length > 0;
    if (this.isBusy) {
      this.worker.postMessage(requests);
    }
  }

  private receive(answers: SqlAnswer[]): void {
    this.send();
    this.opening.resolve();
    for (const answer of answers) {
      const deferred = this.waiting.get(answer.id);
      this.waiting.delete(answer.id);
      if ('error' in answer) {
        deferred?.reject(new Error(answer.error));
      } else {
        deferred?.resolve(answer.result);
      }
    }
  }

  private giveUp({ problem, reason }: SqlRefusal): void {
    this.refusal = new Error(reason);
    this.opening.reject(problem);
    this.waiting.forEach(({ reject }) => reject(this.refusal));
    this.waiting.clear();
    this.outbox = [];
  }
}

function startWorker(isLasting: boolean): Worker {
  const address = new URL('workers/sqlite.js', document.baseURI);

  return new Worker(address, { type: 'module', name: isLasting ? undefined : IN_MEMORY });
}
