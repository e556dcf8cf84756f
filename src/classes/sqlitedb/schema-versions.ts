import type { CoreLoggerInstance } from '@providers/logger';
import type { SQLiteDB, SQLiteDBTableSchema } from '../sqlitedb';

const TABLE = 'schema_versions';

/** Tables of one owner, with the version they are at. */
export interface VersionedSchema {
  name: string;
  /** From 1 on; raised with every change of the tables. */
  version: number;
  tables?: SQLiteDBTableSchema[];
}

/** Keeps the tables of a database at the versions that their owners ask for. */
export class SchemaVersions {
  private readonly tableReady: Promise<unknown>;

  constructor(
    private readonly db: SQLiteDB,
    private readonly logger: CoreLoggerInstance,
  ) {
    this.tableReady = db.createTable(TABLE, [
      { name: 'name', type: 'TEXT', primaryKey: true },
      { name: 'version', type: 'INTEGER' },
    ]);
    // Whoever applies a schema is told.
    this.tableReady.catch(() => undefined);
  }

  /**
   * Makes the tables that are missing and moves older data on. Whatever fails is tried again at the next start.
   *
   * @param migrate Gets the version before, which is 0 for a new database.
   */
  async apply(
    { name, version, tables }: VersionedSchema,
    migrate?: (oldVersion: number) => unknown,
  ): Promise<void> {
    await this.tableReady;
    // A failing read is not "never applied": a migration from nothing would run over existing data.
    const [row] = await this.db.getRecords<{ version: number }>(TABLE, { name });
    const oldVersion = row?.version ?? 0;
    if (oldVersion >= version) {
      return;
    }

    this.logger.debug(
      `Migrating schema '${name}' of ${this.db.getName()} from version ${oldVersion} to ${version}`,
    );
    if (tables) {
      await this.db.createTablesFromSchema(tables);
    }
    await migrate?.(oldVersion);
    await this.db.insertRecord(TABLE, { name, version });
  }
}
