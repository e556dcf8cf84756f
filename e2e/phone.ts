import type { Page } from '@playwright/test';
import { build } from 'esbuild';

/** What the phone around the app was asked for. */
export interface PhoneLog {
  closed: number;
  pictures: number;
}

/** The user agents by which the app knows its phones, with the sizes of their screens. */
export const PHONES = {
  android: {
    userAgent:
      'Mozilla/5.0 (Linux; Android 14; Pixel 7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0 Mobile Safari/537.36',
    viewport: { width: 412, height: 839 },
    hasTouch: true,
    isMobile: true,
  },
  iphone: {
    userAgent:
      'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Mobile/15E148',
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
  },
};

let bridge: Promise<string> | undefined;

/** Puts a phone around the app. The user agent decides which. */
export async function runInPhone(page: Page): Promise<void> {
  await page.addInitScript({ content: await (bridge ??= buildBridge()) });
}

export function readPhoneLog(page: Page): Promise<PhoneLog> {
  return page.evaluate(() => (window as unknown as { phoneLog: PhoneLog }).phoneLog);
}

async function buildBridge(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: ['e2e/phone/bridge.ts'],
    bundle: true,
    format: 'iife',
    target: 'es2022',
    tsconfig: 'tsconfig.json',
    write: false,
  });

  return outputFiles[0].text;
}
