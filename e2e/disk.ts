import type { Page } from '@playwright/test';

/**
 * Returns a function that sets how many bytes are free on the app's disk. Without a number, it restores the real disk.
 */
export async function controlDisk(page: Page, baseURL = ''): Promise<(bytes?: number) => Promise<unknown>> {
  const browser = await page.context().newCDPSession(page);
  const { origin } = new URL(baseURL);

  return quotaSize => browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
}

/** Whether the app has reserved the space that it uses when the disk is full. This takes some seconds. */
export const hasReserve = (page: Page): Promise<boolean> =>
  page.evaluate(async () => {
    const folder = await navigator.storage.getDirectory();

    return folder.getFileHandle('.orvane-reserve').then(
      () => true,
      () => false,
    );
  });
