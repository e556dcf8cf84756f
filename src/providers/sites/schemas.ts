import type { CoreSite } from '@classes/site';
import type { SQLiteDB } from '@classes/sqlitedb';
import { SchemaVersions } from '@classes/sqlitedb/schema-versions';
import type { CoreLoggerInstance } from '../logger';
import { executeOrderedPromises } from '../utils/async';
import type { CoreSiteSchema } from './types';

/** The database of a site, as schema work and as everybody else sees it. */
interface SiteDatabase {
  db: SQLiteDB;
  /** Its statements wait for the pending work. */
  gated: SQLiteDB;
  versions: SchemaVersions;
  /** Completes when the tables that were asked for so far are there. */
  pending: Promise<void>;
}

/**
 * Brings the tables of every feature into the databases of the sites. Work on one database is done in order, so that a
 * migration runs once; everybody else's statements wait until the tables are there.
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

  /** Registers a schema and brings its tables into the sites that are loaded. */
  register(schema: CoreSiteSchema): void {
    this.schemas.set(schema.name, schema);
    for (const [siteId, database] of this.databases) {
      this.apply(siteId, database, [schema]).catch(error =>
        this.logger.error(`The tables of ${schema.name} could not be made for site ${siteId}`, error),
      );
    }
  }

  /** Puts the gate before the site's database, and applies all schemas behind it. */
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
    // Every other operation of a database leads to one of these two.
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

  /** Applies every schema that it can, then fails with the first failure. */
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
    // A feature whose tables could not be made must not lock the others out.
    database.pending = work.catch(() => undefined);

    return work;
  }
}
