import type { CoreSite } from '@classes/site';
import type { SQLiteDB } from '@classes/sqlitedb';
import { SchemaVersions } from '@classes/sqlitedb/schema-versions';
import type { CoreLoggerInstance } from '../logger';
import { executeOrderedPromises } from '../utils/async';
import type { CoreSiteSchema } from './types';

/** The database of a site, in the form for migrations and in the form for everything else. */
interface SiteDatabase {
  db: SQLiteDB;
  /** Its statements wait for pending migrations. */
  gated: SQLiteDB;
  versions: SchemaVersions;
  /** Resolves when all tables that were registered so far exist. */
  pending: Promise<void>;
}

/**
 * Creates the tables of all features in the databases of the sites. Migrations of one database run in order, and only
 * once. All other statements wait until the tables exist.
 */
export class CoreSiteSchemas {
  /** In the order of their registration. */
  private readonly schemas = new Map<string, CoreSiteSchema>();
  /** By site. */
  private readonly databases = new Map<string, SiteDatabase>();

  constructor(private readonly logger: CoreLoggerInstance) {}

  getSchemas(): CoreSiteSchema[] {
    return [...this.schemas.values()];
  }

  /** Registers a schema, and creates its tables in the loaded sites. */
  register(schema: CoreSiteSchema): void {
    this.schemas.set(schema.name, schema);
    for (const [siteId, database] of this.databases) {
      this.apply(siteId, database, [schema]).catch(error =>
        this.logger.error(`The tables of ${schema.name} could not be made for site ${siteId}`, error),
      );
    }
  }

  /** Makes the site's database wait for its tables, and then applies all schemas. */
  async applyAll(site: CoreSite): Promise<void> {
    const siteId = site.getId()!;
    const database = this.databases.get(siteId) ?? this.open(site.getDb());
    this.databases.set(siteId, database);
    site.db = database.gated;
    await this.apply(siteId, database, this.getSchemas());
  }

  forget(siteId: string): void {
    this.databases.delete(siteId);
  }

  private open(db: SQLiteDB): SiteDatabase {
    // Every other method of a database calls one of these two.
    const gated: SQLiteDB = Object.assign(Object.create(db), {
      execute: async (...args: Parameters<SQLiteDB['execute']>) => {
        await database.pending;

        return db.execute(...args);
      },
      executeBatch: async (...args: Parameters<SQLiteDB['executeBatch']>) => {
        await database.pending;

        return db.executeBatch(...args);
      },
    });
    const database = {
      db,
      gated,
      versions: new SchemaVersions(db, this.logger),
      pending: Promise.resolve(),
    };

    return database;
  }

  /** Applies all schemas, even after an error, and then rejects with the first one. */
  private apply(siteId: string, database: SiteDatabase, schemas: CoreSiteSchema[]): Promise<void> {
    const work = database.pending.then(() =>
      executeOrderedPromises(
        schemas
          .filter(schema => !schema.siteId || schema.siteId === siteId)
          .map(schema => ({
            func: () =>
              database.versions.apply(schema, oldVersion =>
                schema.migrate?.(database.db, oldVersion, siteId),
              ),
            blocking: true,
          })),
      ),
    );
    // If the tables of one feature can't be created, the others must still work.
    database.pending = work.catch(() => undefined);

    return work;
  }
}
