/** An IndexedDB store for the few values that are needed before the app's databases are open. */
export class ObjectStore {
  constructor(
    private readonly database: string,
    private readonly name: string,
  ) {}

  async run<T>(
    work: (store: IDBObjectStore) => IDBRequest<T>,
    mode: IDBTransactionMode = 'readonly',
  ): Promise<T> {
    const opening = indexedDB.open(this.database, 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore(this.name);
    const db = await settled(opening);
    try {
      // The data must survive a power failure.
      const transaction = db.transaction(this.name, mode, { durability: 'strict' });

      return await settled(work(transaction.objectStore(this.name)));
    } finally {
      db.close();
    }
  }
}

function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = event => {
      // Otherwise the error would also end the transaction, as an uncaught one.
      event.preventDefault();
      reject(request.error);
    };
  });
}
