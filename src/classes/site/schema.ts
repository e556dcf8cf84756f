import type { CoreSiteSchema } from '@providers/sites';

export const WS_CACHE_TABLE = 'wscache';
export const WS_CACHE_USES_TABLE = 'wscache_uses';
export const CONFIG_TABLE = 'core_site_config';

/** The tables that a site object itself needs in its database. */
export const CORE_SITE_SCHEMA: CoreSiteSchema = {
  name: 'CoreSitesProvider',
  version: 1,
  canBeCleared: [WS_CACHE_TABLE],
  tables: [
    {
      name: WS_CACHE_TABLE,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'key', type: 'TEXT' },
        { name: 'expirationTime', type: 'INTEGER' },
        // The answer as JSON text. Being last, it is not read when only the others are.
        { name: 'data', type: 'TEXT' },
      ],
    },
    {
      // Which answers a download needs.
      name: WS_CACHE_USES_TABLE,
      columns: [
        { name: 'packageId', type: 'TEXT' },
        // The key of the answers or, where there is none, the id of the one.
        { name: 'answer', type: 'TEXT' },
      ],
      primaryKeys: ['packageId', 'answer'],
    },
    {
      name: CONFIG_TABLE,
      columns: [
        { name: 'name', type: 'TEXT', primaryKey: true },
        // Without a type it gives numbers and texts back as they were.
        { name: 'value' },
      ],
    },
  ],
  async migrate(db) {
    // It serves searches by the beginning of a key too, which ignore the case of letters.
    await db.execute(`CREATE INDEX IF NOT EXISTS wscache_key ON ${WS_CACHE_TABLE} (key COLLATE NOCASE)`);
  },
};
