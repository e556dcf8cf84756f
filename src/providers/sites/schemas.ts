import { CoreSite } from '@classes/site';
import { SQLiteDB } from '@classes/sqlitedb';
import { CoreSiteSchema } from '../sites';

const SCHEMA_VERSIONS_TABLE = 'schema_versions';

/**
 * Brings the tables of every feature into the databases of the sites. Work on one database is done in order, so that a
 * migration runs once; everybody else's statements wait until the tables are there.
 */
export class CoreSiteSchemas {
  /** In the order of their registration. */
  private readonly schemas = new Map<string, CoreSiteSchema>();
  /** The database of each site as schema work sees it, with the end of that work. */
  private readonly databases = new Map<string, { db: SQLiteDB; pending: Promise<void> }>();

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
    const entry = { db: site.getDb(), pending: Promise.resolve() };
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
        await applySchema(entry.db, schema, siteId).catch(error => (failure ??= error));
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

async function applySchema(db: SQLiteDB, schema: CoreSiteSchema, siteId: string): Promise<void> {
  const { name, version } = schema;
  await db.createTable(SCHEMA_VERSIONS_TABLE, [
    { name: 'name', type: 'TEXT', primaryKey: true },
    { name: 'version', type: 'INTEGER' },
  ]);
  // A failing read is not "never applied": a migration from nothing would run over existing data.
  const [row] = await db.getRecords<{ version: number }>(SCHEMA_VERSIONS_TABLE, { name });
  const oldVersion = row?.version ?? 0;
  if (oldVersion >= version) {
    return;
  }

  await db.createTablesFromSchema(schema.tables);
  await schema.migrate?.(db, oldVersion, siteId);
  await db.insertRecord(SCHEMA_VERSIONS_TABLE, { name, version });
}
