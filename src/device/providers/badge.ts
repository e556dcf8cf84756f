import type { CoreAppProvider } from '@providers/app';
import type { CoreDeviceBadge } from '../devices/badge';
import { desktopShell } from '../shells';

/** Shows the number on the desktop program's icon. A plain browser has no such number. */
export class BadgeMock implements CoreDeviceBadge {
  constructor(private readonly app: CoreAppProvider) {}

  async set(badgeNumber: number): Promise<void> {
    if (!this.app.isDesktop()) {
      throw 'set is not supported in browser';
    }
    if (!desktopShell()!.setBadgeCount(badgeNumber)) {
      throw undefined;
    }
  }

  async get(): Promise<number> {
    if (!this.app.isDesktop()) {
      throw 'get is not supported in browser';
    }

    return desktopShell()!.getBadgeCount();
  }

  clear(): Promise<never> {
    return phoneOnly('clear');
  }

  increase(_increaseBy: number): Promise<never> {
    return phoneOnly('increase');
  }

  decrease(_decreaseBy: number): Promise<never> {
    return phoneOnly('decrease');
  }

  isSupported(): Promise<never> {
    return phoneOnly('isSupported');
  }

  hasPermission(): Promise<never> {
    return phoneOnly('hasPermission');
  }

  requestPermission(): Promise<never> {
    return phoneOnly('requestPermission');
  }
}

/** The error for an operation that only phones support. */
export function phoneOnly(operation: string): Promise<never> {
  return Promise.reject(`${operation} is only supported in mobile devices`);
}
