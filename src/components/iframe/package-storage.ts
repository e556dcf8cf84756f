import { parseJSON } from '@providers/utils/text/plain';

const KEY = 'orvane-package-pages-';
/** Number of characters. The browser's storage is small, and the app needs some of it. */
const ROOM = 1_000_000;

/**
 * Replaces the browser's storage, which is shared by all pages with the app's origin: a package could clear the app's own
 * data, or leave the results of one user to the next one. Items are also available as properties, since packages may use
 * them that way.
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

/** By site id. */
const accounts = new Map<string, PackageStorage>();

/**
 * Returns the data that the web pages of an account's courses have stored, such as answers in an exercise. All these
 * pages share it.
 */
export function getAccountStorage(siteId: string): PackageStorage {
  const storage = accounts.get(siteId) ?? openStorage(siteId);
  accounts.set(siteId, storage);

  return storage;
}

/** Called when an account is logged out: the next user of the device must not find the data. */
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
    // An open page may store data while its account is being logged out.
    if (accounts.get(siteId) === storage) {
      localStorage.setItem(KEY + siteId, text);
    }

    return true;
  };
  const storage = new Proxy(items, {
    // A value that is too large is refused before it is stored: otherwise nothing else could be stored.
    set: (target, name, value) =>
      keep({ ...target, [name]: String(value) }) && Reflect.set(target, name, String(value)),
    deleteProperty: (target, name) => Reflect.deleteProperty(target, name) && keep(target),
  });

  return storage;
}
