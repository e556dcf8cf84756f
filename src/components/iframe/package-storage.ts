import { parseJSON } from '@providers/utils/text/plain';

const KEY = 'orvane-package-pages-';
/** In characters. The browser's storage is small, and the app needs some of it itself. */
const ROOM = 1_000_000;

/**
 * Stands in for the storage of the browser, which all pages of the app's address share: a package would clear the app's own
 * data, or leave its user's results to the next one. The items are properties, as packages may read and write them.
 */
export class PackageStorage implements Storage {
  [name: string]: any;

  get length(): number {
    return Object.keys(this).length;
  }

  key(index: number): string | null {
    return Object.keys(this)[index] ?? null;
  }

  getItem(key: string): string | null {
    return Object.hasOwn(this, key) ? String(this[key]) : null;
  }

  setItem(key: string, value: string): void {
    this[key] = String(value);
  }

  removeItem(key: string): void {
    delete this[key];
  }

  clear(): void {
    Object.keys(this).forEach(key => delete this[key]);
  }
}

/** By the ids of their sites. */
const accounts = new Map<string, PackageStorage>();

/** Gives what the web pages of an account's courses have stored, such as the answers in an exercise. All of them share it. */
export function getAccountStorage(siteId: string): PackageStorage {
  const storage = accounts.get(siteId) ?? openStorage(siteId);
  accounts.set(siteId, storage);

  return storage;
}

/** For an account that is logged out: the next user of the device must not find it. */
export function forgetAccountStorage(siteId: string): void {
  accounts.delete(siteId);
  localStorage.removeItem(KEY + siteId);
}

function openStorage(siteId: string): PackageStorage {
  const stored = parseJSON(localStorage.getItem(KEY + siteId), {});
  const items: PackageStorage = Object.assign(new PackageStorage(), stored);
  const keep = (changed: object): boolean => {
    const text = JSON.stringify(changed);
    if (text.length > ROOM) {
      throw new DOMException('The storage of web pages is full.', 'QuotaExceededError');
    }
    // An open page may store something while its account is being logged out.
    if (accounts.get(siteId) === storage) {
      localStorage.setItem(KEY + siteId, text);
    }

    return true;
  };
  const storage = new Proxy(items, {
    // What is too large is refused before it is there: otherwise nothing else could be stored any more.
    set: (target, name, value) =>
      keep({ ...target, [name]: String(value) }) && Reflect.set(target, name, String(value)),
    deleteProperty: (target, name) => Reflect.deleteProperty(target, name) && keep(target),
  });

  return storage;
}
