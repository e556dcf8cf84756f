import { EMPTY, Observable } from 'rxjs';
import type { CoreAppProvider } from '@providers/app';
import type { CoreDevicePush, CorePushChannel, CorePushObject } from '../devices/push';
import { desktopShell } from '../shells';
import { phoneOnly } from './badge';

/** Browsers and desktop programs receive no push messages. */
export class PushMock implements CoreDevicePush {
  constructor(private readonly app: CoreAppProvider) {}

  init(_options: object): PushObjectMock {
    return new PushObjectMock(this.app);
  }

  createChannel(_channel: CorePushChannel): Promise<never> {
    return phoneOnly('createChannel');
  }
}

export class PushObjectMock implements CorePushObject {
  constructor(private readonly app: CoreAppProvider) {}

  on(_event: string): Observable<any> {
    return EMPTY;
  }

  unregister(): Promise<never> {
    return phoneOnly('unregister');
  }

  async setApplicationIconBadgeNumber(count: number): Promise<void> {
    if (!this.app.isDesktop()) {
      throw 'setApplicationIconBadgeNumber is not supported in browser';
    }
    if (!desktopShell()!.setBadgeCount(count)) {
      throw null;
    }
  }

  async getApplicationIconBadgeNumber(): Promise<number> {
    if (!this.app.isDesktop()) {
      throw 'getApplicationIconBadgeNumber is not supported in browser';
    }

    return desktopShell()!.getBadgeCount();
  }

  finish(_id?: string): Promise<never> {
    return phoneOnly('finish');
  }

  clearAllNotifications(): Promise<never> {
    return phoneOnly('clearAllNotifications');
  }

  subscribe(_topic: string): Promise<never> {
    return phoneOnly('subscribe');
  }

  unsubscribe(_topic: string): Promise<never> {
    return phoneOnly('unsubscribe');
  }
}
