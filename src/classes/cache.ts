/** Milliseconds that a value stays fresh. */
const VALIDITY = 300000;

interface CachedValue {
  value: any;
  /** Milliseconds since 1970, or 0 once invalidated. */
  timemodified: number;
}

/** Named values of an entry. */
export type CoreCacheEntry = Record<string, CachedValue>;

/** Keeps values in memory that rarely change within a few minutes. */
export class CoreCache {
  protected cacheStore: Record<string, CoreCacheEntry> = {};

  clear(): void {
    this.cacheStore = {};
  }

  /** Returns the entry itself, not a copy. Creates it if it doesn't exist. */
  getEntry(id: string): CoreCacheEntry {
    return (this.cacheStore[id] ??= {});
  }

  /** @param ignoreInvalidate Whether to return expired values too. */
  getValue<T = any>(id: string, name: string, ignoreInvalidate = false): T | undefined {
    const cached = this.getEntry(id)[name];

    if (cached && (ignoreInvalidate || cached.timemodified + VALIDITY >= Date.now())) {
      return cached.value ?? undefined;
    }

    return undefined;
  }

  /** Marks every value of an entry as expired. */
  invalidate(id: string): void {
    for (const cached of Object.values(this.getEntry(id))) {
      cached.timemodified = 0;
    }
  }

  setValue<T>(id: string, name: string, value: T): T {
    this.getEntry(id)[name] = { value, timemodified: Date.now() };

    return value;
  }
}
