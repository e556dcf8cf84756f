import type { Page } from '@playwright/test';
import type { CoreLocalNotification } from '../src/device/devices/local-notifications';
import type { CorePushMessage } from '../src/device/devices/push';
import { buildPageScript } from './page-script';

/** What the phone around the app was asked for. */
export interface PhoneLog {
  closed: number;
  pictures: number;
  /** The number on the app's icon. */
  badge: number;
  /** Those that the app has shown. */
  notifications: CoreLocalNotification[];
  /** Those that are still to come. */
  scheduled: CoreLocalNotification[];
}

/** What happens on the phone, beside what its user does in the app. */
export interface PhoneEvents {
  /** A message is pushed to the app while it is in use. */
  push(message: CorePushMessage): void;
  /** The user opens a message that was pushed while the app wasn't in use. */
  openPush(message: CorePushMessage): void;
  tapNotification(notification: CoreLocalNotification): void;
  /** Closes the app, and lets something of the above start it anew. */
  startAppBy(event: [name: 'openPush' | 'tapNotification', value: object]): void;
}

/** Pages move there, as they do for most people. */
const contextOptions = { reducedMotion: 'no-preference' } as const;

/** The user agents by which the app knows its phones, with the sizes of their screens. */
export const PHONES = {
  android: {
    contextOptions,
    userAgent:
      'Mozilla/5.0 (Linux; Android 14; Pixel 7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0 Mobile Safari/537.36',
    viewport: { width: 412, height: 839 },
    hasTouch: true,
    isMobile: true,
  },
  iphone: {
    contextOptions,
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
  await page.addInitScript({ content: await (bridge ??= buildPageScript('e2e/phone/bridge.ts')) });
}

export function readPhoneLog(page: Page): Promise<PhoneLog> {
  return page.evaluate(() => (window as unknown as { phoneLog: PhoneLog }).phoneLog);
}

/** Lets something happen on the phone while the app runs. */
export async function onPhone<Name extends keyof PhoneEvents>(
  page: Page,
  name: Name,
  value: Parameters<PhoneEvents[Name]>[0],
): Promise<void> {
  await page.evaluate(([event, data]) => (window as any).phoneEvents[event](data), [name, value] as [
    string,
    unknown,
  ]);
}
