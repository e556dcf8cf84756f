import { CoreSite } from '@classes/site';
import type { SQLiteDB } from '@classes/sqlitedb';
import { SchemaVersions } from '@classes/sqlitedb/schema-versions';
import type { CoreLoggerInstance } from '../logger';
import type { CoreSiteSchema } from '../sites';

/** The database of a site as schema work sees it. */
interface SchemaWork {
  db: SQLiteDB;
  versions: SchemaVersions;
  /** Completes when the tables that are asked for so far are there. */
  pending: Promise<void>;
}

/**
 * Brings the tables of every feature into the databases of the sites. Work on one database is done in order, so that a
 * migration runs once; everybody else's statements wait until the tables are there.
 */
export class CoreSiteSchemas {
  /** In the order of their registration. */
  private readonly schemas = new Map<string, CoreSiteSchema>();
  private readonly databases = new Map<string, SchemaWork>();

  constructor(private readonly logger: CoreLoggerInstance) {}

  getSchemas(): CoreSiteSchema[] {
    return [...this.schemas.values()];
  }

  /** Registers a schema and brings its tables into the sites that are loaded. */
  register(schema: CoreSiteSchema, siteIds: Iterable<string>): void {
    this.schemas.set(schema.name, schema);
    for (const siteId of siteIds) {
      // Whoever uses the tables meets the failure.
      this.apply(siteId, [schema]).catch(() => undefined);
    }
  }

  /** Gives the site's database a gate, and applies all schemas behind it. */
  async applyAll(site: CoreSite): Promise<void> {
    this.guard(site);
    await this.apply(site.getId()!, this.getSchemas());
  }

  forget(siteId: string): void {
    this.databases.delete(siteId);
  }

  private guard(site: CoreSite): void {
    const siteId = site.getId()!;
    if (this.databases.has(siteId)) {
      return;
    }
    const db = site.getDb();
    const entry = { db, versions: new SchemaVersions(db, this.logger), pending: Promise.resolve() };
    this.databases.set(siteId, entry);

    site.db = new Proxy(entry.db, {
      get: (db, name) => {
        const member = Reflect.get(db, name);

        return typeof member === 'function'
          ? async (...args: unknown[]) => {
              await entry.pending;

              return member.apply(db, args);
            }
          : member;
      },
    });
  }

  private apply(siteId: string, schemas: CoreSiteSchema[]): Promise<void> {
    const entry = this.databases.get(siteId);
    if (!entry) {
      return Promise.resolve();
    }
    const work = entry.pending.then(async () => {
      let failure: unknown;
      for (const schema of schemas.filter(item => !item.siteId || item.siteId === siteId)) {
        await entry.versions
          .apply(schema, oldVersion => schema.migrate?.(entry.db, oldVersion, siteId))
          .catch(error => (failure ??= error));
      }
      if (failure) {
        throw failure;
      }
    });
    // A feature whose tables could not be made must not lock the others out.
    entry.pending = work.catch(() => undefined);

    return work;
  }
}
