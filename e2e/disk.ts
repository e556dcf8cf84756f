import type { Page } from '@playwright/test';

/** Gives a function that leaves the app a disk of some bytes, or without a number the real one. */
export async function controlDisk(page: Page, baseURL = ''): Promise<(bytes?: number) => Promise<unknown>> {
  const browser = await page.context().newCDPSession(page);
  const { origin } = new URL(baseURL);

  return quotaSize => browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
}

/** Whether the app has set room aside for the day on which the disk is full. That takes some seconds. */
export const hasReserve = (page: Page): Promise<boolean> =>
  page.evaluate(async () => {
    const folder = await navigator.storage.getDirectory();

    return folder.getFileHandle('.orvane-reserve').then(
      () => true,
      () => false,
    );
  });
