import type { CoreLoggerInstance } from '@providers/logger';
import type { SQLiteDB, SQLiteDBTableSchema } from '../sqlitedb';

export const SCHEMA_VERSIONS_TABLE = 'schema_versions';

/** Tables of one owner, with the version they are at. */
export interface VersionedSchema {
  name: string;
  /** From 1 on; raised with every change of the tables. */
  version: number;
  tables?: SQLiteDBTableSchema[];
}

/** Keeps the tables of a database at the versions that their owners ask for. A database has one such keeper. */
export class SchemaVersions {
  /** Versions by owner, read at once: most starts have nothing to do for any of them. */
  private applied?: Promise<Map<string, number>>;

  constructor(
    private readonly db: SQLiteDB,
    private readonly logger: CoreLoggerInstance,
    /** What the log calls the database. */
    private readonly label = db.getName(),
  ) {
    // Applying a schema reports the failure.
    this.getApplied().catch(() => undefined);
  }

  /**
   * Makes the tables that are missing and moves older data on. Whatever fails is tried again when it is next applied.
   *
   * @param migrate Gets the version before, which is 0 for a new database.
   */
  async apply(
    { name, version, tables }: VersionedSchema,
    migrate?: (oldVersion: number) => unknown,
  ): Promise<void> {
    // A failing read is not "never applied": a migration from nothing would run over existing data.
    const applied = await this.getApplied();
    const oldVersion = applied.get(name) ?? 0;
    if (oldVersion >= version) {
      return;
    }

    this.logger.debug(`Migrating schema '${name}' of ${this.label} from version ${oldVersion} to ${version}`);
    if (tables) {
      await this.db.createTablesFromSchema(tables);
    }
    await migrate?.(oldVersion);
    await this.db.insertRecord(SCHEMA_VERSIONS_TABLE, { name, version });
    applied.set(name, version);
  }

  private getApplied(): Promise<Map<string, number>> {
    this.applied ??= this.readVersions().catch(error => {
      // The disk may have room at the next attempt.
      this.applied = undefined;
      throw error;
    });

    return this.applied;
  }

  private async readVersions(): Promise<Map<string, number>> {
    const read = (): Promise<{ name: string; version: number }[]> =>
      this.db.getAllRecords(SCHEMA_VERSIONS_TABLE);
    // Every start would have to wait for the disk if it made sure of the table first.
    const rows = await read().catch(async () => {
      await this.db.createTable(SCHEMA_VERSIONS_TABLE, [
        { name: 'name', type: 'TEXT', primaryKey: true },
        { name: 'version', type: 'INTEGER' },
      ]);

      return read();
    });

    return new Map(rows.map(({ name, version }) => [name, version]));
  }
}
