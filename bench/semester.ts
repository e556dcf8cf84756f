import type { Injector } from '@angular/core';
import type { CoreSite } from '@classes/site';
import { CoreSettingsHelper } from '@core/settings/providers/helper';
import { openFile } from '@device/classes/stored-folders';
import { inParallel } from '@device/classes/in-parallel';
import { CoreTidying } from '@core/tidying/providers/tidying';
import { CoreDeviceFile } from '@device/devices/file';
import { CoreFileProvider } from '@providers/file';
import { localPath } from '@providers/file/local-path';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

const ANSWERS = 120_000;
/** Two characters for each byte. */
const ANSWER_BYTES = 900;
const FILES = 5000;
const FILE_SIZE = 40_000;
/** Each package has some of the files. */
const PACKAGES = 1000;
const COMPONENT = 'mod_resource';

/**
 * Measures what takes long on a device after five months of use. Returns milliseconds or texts, by the name of the
 * measurement.
 */
export async function measureOldDevice(
  injector: Injector,
  site: CoreSite,
  time: (work: () => Promise<unknown>) => Promise<number>,
): Promise<Record<string, number | string>> {
  const files = injector.get(CoreFileProvider);
  files.setHTMLBasePath(await injector.get(CoreDeviceFile).load());
  const pool = injector.get(CoreFilepoolProvider);
  await spendSemester(pool, site);
  const settings = injector.get(CoreSettingsHelper);
  const siteId = site.getId()!;
  const results: Record<string, number | string> = {};

  results['the device holds'] = await getUsage();
  results['all stored answers made old'] = await time(() => site.invalidateWsCache());
  results['the space of the account'] = await time(() => settings.getSiteSpaceUsage(site));
  results[`that of each of ${PACKAGES} activities`] = await time(() =>
    Promise.all(
      Array.from({ length: PACKAGES }, (_, id) => pool.getFilesSizeByComponent(siteId, COMPONENT, id)),
    ),
  );
  results['the daily tidying'] = await time(() => injector.get(CoreTidying).execute());
  results['  the device holds'] = await getUsage();
  injector.get(CoreDomUtilsProvider).showConfirm = async () => undefined;
  results[`${FILES} downloads deleted`] = await time(() => settings.deleteSiteStorage('School', siteId));
  results['  the device holds then'] = await getUsage();

  return results;
}

async function getUsage(): Promise<string> {
  const { usage = 0 } = await navigator.storage.estimate();

  return `${Math.round(usage / 1e6)} MB`;
}

/** Fills an account with the data that five months of use leave. */
async function spendSemester(pool: CoreFilepoolProvider, site: CoreSite): Promise<void> {
  const db = site.getDb();
  const numbers = (from: number, to: number): string =>
    `WITH RECURSIVE numbers(n) AS (SELECT ${from} UNION ALL SELECT n + 1 FROM numbers WHERE n < ${to})`;
  const slice = 10_000;
  const day = 24 * 3600 * 1000;
  for (let start = 0; start < ANSWERS; start += slice) {
    await db.execute(
      `INSERT INTO wscache (id, key, expirationTime, data) ${numbers(start + 1, start + slice)}
        SELECT 'old' || n, 'old:' || n, ? + n, '{"text":"' || hex(randomblob(${ANSWER_BYTES})) || '"}' FROM numbers`,
      [Date.now() - 150 * day],
    );
  }

  await db.execute(
    `INSERT INTO filepool_files (fileId, url, timemodified, revision, stale, isexternalfile, extension, size)
      ${numbers(1, FILES)} SELECT 'old' || n, ? || n || '.bin', 1, 1, 0, 0, 'bin', ${FILE_SIZE} FROM numbers`,
    [`${site.getURL()}/pluginfile.php/21/mod_resource/content/1/`],
  );
  await db.execute(
    `INSERT INTO filepool_files_links (fileId, component, componentId)
      ${numbers(1, FILES)} SELECT 'old' || n, ?, n % ${PACKAGES} FROM numbers`,
    [COMPONENT],
  );
  await db.executeBatch(
    Array.from({ length: PACKAGES }, (_, id) => [
      'INSERT INTO filepool_packages (id, component, componentId, status, downloadTime) VALUES (?, ?, ?, ?, ?)',
      [pool.getPackageId(COMPONENT, id), COMPONENT, String(id), 'downloaded', 1],
    ]),
  );
  const content = new Uint8Array(FILE_SIZE);
  await inParallel(
    Array.from({ length: FILES }, (_, i) => pool.getFilePath(site.getId()!, `old${i + 1}`, 'bin')),
    async path => {
      const file = await (await openFile(localPath(path), true)).createWritable();
      await file.write(content);
      await file.close();
    },
  );
}
