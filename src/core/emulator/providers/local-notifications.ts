import type { CoreDeviceLocalNotifications } from '../devices/local-notifications';

export const LocalNotificationsMock = class {} as unknown as new (
  ...args: any[]
) => CoreDeviceLocalNotifications;
