import type { CoreSiteSchema } from '@providers/sites';

export const WS_CACHE_TABLE = 'wscache';
export const WS_CACHE_USES_TABLE = 'wscache_uses';
export const CONFIG_TABLE = 'core_site_config';

/** The tables that every site needs in its database. */
export const CORE_SITE_SCHEMA: CoreSiteSchema = {
  name: 'CoreSitesProvider',
  version: 3,
  canBeCleared: [WS_CACHE_TABLE],
  tables: [
    {
      name: WS_CACHE_TABLE,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'key', type: 'TEXT' },
        { name: 'expirationTime', type: 'INTEGER' },
        // The answer as JSON. As the last column, it isn't read if only the others are needed.
        { name: 'data', type: 'TEXT' },
      ],
    },
    {
      // The answers that each download needs.
      name: WS_CACHE_USES_TABLE,
      columns: [
        { name: 'packageId', type: 'TEXT' },
        // The key of the answers, or the id of one without a key.
        { name: 'answer', type: 'TEXT' },
      ],
      primaryKeys: ['packageId', 'answer'],
    },
    {
      name: CONFIG_TABLE,
      columns: [
        { name: 'name', type: 'TEXT', primaryKey: true },
        // Without a type, numbers and texts are returned as they were stored.
        { name: 'value' },
      ],
    },
  ],
  async migrate(db) {
    // Also used by searches for the beginning of a key, which ignore case.
    await db.execute(`CREATE INDEX IF NOT EXISTS wscache_key ON ${WS_CACHE_TABLE} (key COLLATE NOCASE)`);
  },
};
