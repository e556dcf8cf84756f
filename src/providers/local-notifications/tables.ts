import type { SQLiteDBTableSchema } from '@classes/sqlitedb';
import type { CoreAppSchema } from '../app';

export const SITES_TABLE = 'notification_sites';
export const COMPONENTS_TABLE = 'notification_components';
export const TRIGGERED_TABLE = 'notifications_triggered';

const codes = (name: string): SQLiteDBTableSchema => ({
  name,
  columns: [
    { name: 'id', type: 'TEXT', primaryKey: true },
    { name: 'code', type: 'INTEGER', notNull: true },
  ],
});

export const LOCAL_NOTIFICATIONS_SCHEMA: CoreAppSchema = {
  name: 'CoreLocalNotificationsProvider',
  version: 1,
  tables: [
    codes(SITES_TABLE),
    codes(COMPONENTS_TABLE),
    {
      name: TRIGGERED_TABLE,
      columns: [
        { name: 'id', type: 'INTEGER', primaryKey: true },
        // The time for which it was shown, in milliseconds.
        { name: 'at', type: 'INTEGER', notNull: true },
      ],
    },
  ],
};
