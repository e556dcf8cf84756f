import type { Page } from '@playwright/test';
import { openDisk } from '../scripts/lib/desktop-disk.mjs';
import type { TestDesktop } from '../src/testing/desktop';
import { buildPageScript } from './page-script';

let bridge: Promise<string> | undefined;

/**
 * Simulates a desktop program around the app.
 *
 * @param folder The folder that is its disk.
 */
export async function runInDesktop(page: Page, folder: string): Promise<void> {
  await page.exposeFunction('useDisk', openDisk(folder));
  await page.addInitScript({ content: await (bridge ??= buildPageScript('e2e/desktop/bridge.ts')) });
}

/** What the app has asked of the program since the page was loaded. */
export function readDesktopLog(page: Page): Promise<Pick<TestDesktop, 'badge' | 'toasts' | 'openedPaths'>> {
  return page.evaluate(() => {
    const { badge, toasts, openedPaths } = window.orvaneDesktop as TestDesktop;

    return { badge, toasts, openedPaths };
  });
}
