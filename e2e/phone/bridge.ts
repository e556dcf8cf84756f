import { resolveBrowserFile } from '@device/classes/browser-files';
import { SqliteClient } from '@device/classes/sqlite-client';
import { SQLiteDBMock } from '@device/classes/sqlitedb';
import type { CoreDeviceBadge } from '@device/devices/badge';
import type { CoreDeviceCamera } from '@device/devices/camera';
import type {
  CoreDeviceLocalNotifications,
  CoreLocalNotification,
} from '@device/devices/local-notifications';
import { FileMock } from '@device/providers/file';
import type { CorePhoneBridge } from '@device/shells';
import { localFilesBase } from '@providers/file/local-url';
import { TestPush } from '@testing/push';
import { Subject } from 'rxjs';
import type { PhoneEvents, PhoneLog } from '../phone';

// Stands in for a phone around the app: runs in the page before the app's first script. What it doesn't offer, the app
// takes from the browser.

// An iPad calls itself a Mac.
const isApple = /iPhone|iPad|Macintosh/.test(navigator.userAgent);
const log: PhoneLog = { closed: 0, pictures: 0, badge: 0, notifications: [], scheduled: [] };

/** Where the phone keeps what starts the app. */
const STARTED_BY = 'phone-started-by';

class PhoneFiles extends FileMock {
  get externalFilesFolder(): string | undefined {
    return isApple ? undefined : localFilesBase();
  }

  get documentsFolder(): string | undefined {
    return isApple ? localFilesBase() : undefined;
  }
}

const files = new PhoneFiles();

const camera: CoreDeviceCamera = {
  async getPicture() {
    log.pictures++;
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext('2d')!.fillRect(0, 0, 40, 30);
    const picture = await canvas.convertToBlob({ type: 'image/jpeg' });
    const folder = await files.createDir(localFilesBase(), 'camera', true);

    return (await files.writeFile(folder.toURL(), 'photo.jpg', picture, { replace: true })).toURL();
  },
};

const push = new TestPush(undefined, () => (log.notifications = []));

const taps = new Subject<CoreLocalNotification>();
/** Tapped before anybody could hear of it. */
const earlierTaps: CoreLocalNotification[] = [];

const localNotifications: Partial<CoreDeviceLocalNotifications> = {
  on: name => (name === 'click' ? taps : new Subject()),
  schedule: notifications => [notifications].flat().forEach(schedule),
  get: async id => [...log.notifications, ...log.scheduled].find(one => one.id === id),
  getScheduled: async () => log.scheduled,
  cancel: async ids => {
    log.scheduled = log.scheduled.filter(({ id }) => ![ids].flat().includes(id!));
  },
  fireQueuedEvents: async () => earlierTaps.splice(0).forEach(tap => taps.next(tap)),
};

function schedule(notification: CoreLocalNotification): void {
  log.scheduled = log.scheduled.filter(({ id }) => id !== notification.id);
  const isForLater = Number(notification.trigger?.at ?? 0) > Date.now();
  (isForLater ? log.scheduled : log.notifications).push(notification);
}

const events: PhoneEvents = {
  push: message => push.arrive(message),
  openPush: message => push.open(message),
  tapNotification: notification =>
    taps.observed ? taps.next(notification) : void earlierTaps.push(notification),
  startAppBy: event => {
    sessionStorage.setItem(STARTED_BY, JSON.stringify(event));
    location.reload();
  },
};

let databases: SqliteClient | undefined;
const getDatabases = (): SqliteClient => (databases ??= new SqliteClient(true));

const bridge: Partial<CorePhoneBridge> = {
  badge: { set: async (count: number) => void (log.badge = count) } as CoreDeviceBadge,
  camera,
  file: files,
  info: isApple
    ? { model: 'iPhone', platform: 'iOS', version: '17.5', uuid: 'phone' }
    : { model: 'Pixel 7', platform: 'Android', version: '14', uuid: 'phone' },
  localNotifications: localNotifications as CoreDeviceLocalNotifications,
  push,
  sqlite: {
    async create({ name }) {
      const db = new SQLiteDBMock(name, getDatabases());

      return {
        open: () => db.open(),
        close: () => db.close(),
        executeSql: (sql, params) => db.execute(sql, params),
        sqlBatch: statements => db.executeBatch(statements),
      };
    },
    deleteDatabase: ({ name }) => getDatabases().remove(name),
  },
  ...(!isApple && { closeApp: () => void log.closed++ }),
};

window.resolveLocalFileSystemURL = resolveBrowserFile;
window.orvanePhone = bridge as CorePhoneBridge;
Object.assign(window, { phoneLog: log, phoneEvents: events });

const startedBy = window === top && sessionStorage.getItem(STARTED_BY);
if (startedBy) {
  sessionStorage.removeItem(STARTED_BY);
  const [name, value] = JSON.parse(startedBy) as [keyof PhoneEvents, any];
  events[name](value);
}
