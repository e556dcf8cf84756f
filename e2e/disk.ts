import type { Page } from '@playwright/test';

/** Gives a function that leaves the app a disk of some bytes, or without a number the real one. */
export async function controlDisk(page: Page, baseURL = ''): Promise<(bytes?: number) => Promise<unknown>> {
  const browser = await page.context().newCDPSession(page);
  const { origin } = new URL(baseURL);

  return quotaSize => browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
}
