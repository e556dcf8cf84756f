import { Provider } from '@angular/core';
import { Subject } from 'rxjs';
import { CoreDeviceLocalNotifications, CoreLocalNotification } from '@device/devices/local-notifications';
import { CorePhoneBridge } from '@device/shells';

afterEach(() => {
  delete window.orvanePhone;
});

/** Simulates a phone that shows notifications. As on real phones, their data is returned as text. */
export class PhoneNotifications {
  /** Scheduled notifications, by id. */
  readonly scheduled = new Map<number, CoreLocalNotification>();
  readonly streams: Record<string, Subject<CoreLocalNotification>> = {};
  readonly device = {
    get: async (id: number) => this.scheduled.get(id),
    getScheduled: async () => [...this.scheduled.values()],
    schedule: (notification: CoreLocalNotification) =>
      this.scheduled.set(notification.id!, { ...notification, data: JSON.stringify(notification.data) }),
    cancel: async (ids: number | number[]) => [ids].flat().forEach(id => this.scheduled.delete(id)),
    isTriggered: async () => false,
    fireQueuedEvents: async () => {},
    on: (name: string) => (this.streams[name] ??= new Subject()),
  };

  /** Simulates the phone for one test. */
  start(): Provider {
    window.orvanePhone = { localNotifications: this.device } as unknown as CorePhoneBridge;

    return { provide: CoreDeviceLocalNotifications, useValue: this.device };
  }
}
