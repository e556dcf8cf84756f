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
