import { openTestDatabase } from '@testing/database';
import { SITES_APP_SCHEMA } from './tables';

it.each([
  ['from before', false],
  ['from an update that ended halfway', true],
])('goes on with the sites of a table %s', async (_which, hasColumn) => {
  const [{ name, columns }] = SITES_APP_SCHEMA.tables!;
  const db = await openTestDatabase([
    { name, columns: columns.filter(column => hasColumn || column.name !== 'isFromLink') },
  ]);
  await db.insertRecord(name, { id: 'a', siteUrl: 'https://school.example' });

  await SITES_APP_SCHEMA.migrate!(db, 2);
  expect(await db.getAllRecords(name)).toMatchObject([{ id: 'a', isFromLink: null }]);
});
