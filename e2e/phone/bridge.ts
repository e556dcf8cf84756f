import { resolveBrowserFile } from '@device/classes/browser-files';
import { SqliteClient } from '@device/classes/sqlite-client';
import { SQLiteDBMock } from '@device/classes/sqlitedb';
import type { CoreDeviceCamera } from '@device/devices/camera';
import { FileMock } from '@device/providers/file';
import type { CorePhoneBridge } from '@device/shells';
import { localFilesBase } from '@providers/file/local-url';
import type { PhoneLog } from '../phone';

// Stands in for a phone around the app: runs in the page before the app's first script. What it doesn't offer, the app
// takes from the browser.

// An iPad calls itself a Mac.
const isApple = /iPhone|iPad|Macintosh/.test(navigator.userAgent);
const log: PhoneLog = { closed: 0, pictures: 0 };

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

let databases: SqliteClient | undefined;
const getDatabases = (): SqliteClient => (databases ??= new SqliteClient(true));

const bridge: Partial<CorePhoneBridge> = {
  camera,
  file: files,
  info: { platform: isApple ? 'iOS' : 'Android', version: isApple ? '17.5' : '14', uuid: 'phone' },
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
Object.assign(window, { phoneLog: log });
