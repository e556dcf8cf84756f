import type { CoreAppSchema } from '../app';

export const SITES_TABLE = 'sites_2';
export const CURRENT_SITE_TABLE = 'current_site';

/** A stored site. Token, private token and information are encrypted. */
export interface CoreSiteRecord {
  id: string;
  siteUrl: string;
  token: string;
  /** JSON. */
  info: string;
  privateToken: string;
  /** JSON. */
  config: string | null;
  loggedOut: number;
  oauthId: number | null;
  /** Missing in rows that are older than the question. */
  isFromLink?: number | null;
}

export const SITES_APP_SCHEMA: CoreAppSchema = {
  name: 'CoreSitesProvider',
  version: 3,
  tables: [
    {
      name: SITES_TABLE,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'siteUrl', type: 'TEXT', notNull: true },
        { name: 'token', type: 'TEXT' },
        { name: 'info', type: 'TEXT' },
        { name: 'privateToken', type: 'TEXT' },
        { name: 'config', type: 'TEXT' },
        { name: 'loggedOut', type: 'INTEGER' },
        { name: 'oauthId', type: 'INTEGER' },
        { name: 'isFromLink', type: 'INTEGER' },
      ],
    },
    {
      name: CURRENT_SITE_TABLE,
      columns: [
        { name: 'id', type: 'INTEGER', primaryKey: true },
        { name: 'siteId', type: 'TEXT', notNull: true, unique: true },
      ],
    },
  ],
  async migrate(db) {
    // Not by the old version: where the disk is full, this may be the second attempt.
    const column = `SELECT name FROM pragma_table_info('${SITES_TABLE}') WHERE name = 'isFromLink'`;
    if (!(await db.getRecordsSql(column)).length) {
      await db.execute(`ALTER TABLE ${SITES_TABLE} ADD COLUMN isFromLink INTEGER`);
    }
  },
};
