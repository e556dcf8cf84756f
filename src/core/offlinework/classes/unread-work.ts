import type { CoreSite } from '@classes/site';

/**
 * Reads from a site what it has just taken, and remembers that until then. What is stored of its answers is older: done anew
 * from there, the same work would pass for somebody else's.
 *
 * @param name Of a setting of the account, which nothing else uses.
 * @param read Fails when the site doesn't tell.
 */
export async function readTakenWork(
  site: CoreSite,
  name: string,
  work: unknown,
  read: () => Promise<unknown>,
): Promise<void> {
  await site.setLocalSiteConfig(name, JSON.stringify(work));
  await read();
  await site.deleteSiteConfig(name);
}

/** What the site has taken from this device, and that hasn't been read from there: one or nothing. */
export async function getUnreadWork<T>(site: CoreSite, name: string): Promise<T[]> {
  const work: T | null = JSON.parse(await site.getLocalSiteConfig(name, 'null'));

  return work ? [work] : [];
}
