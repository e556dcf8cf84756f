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
  isFromLink: number;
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
};
