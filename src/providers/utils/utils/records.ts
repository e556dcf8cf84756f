export function arrayToObject<T>(
  list: T[],
  propertyName?: string,
  result: Record<string, T> = {},
): Record<string, T> {
  for (const entry of list) {
    result[String(propertyName ? (entry as any)[propertyName] : entry)] = entry;
  }

  return result;
}

export function emptyObject(record: Record<string, any>): void {
  for (const key of Object.keys(record)) {
    delete record[key];
  }
}

export function prefixKeys<T>(record: Record<string, T>, prefix: string): Record<string, T> {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [prefix + key, value]));
}

/** Gives a record without nested records: their keys become "outer.inner", or "outer[inner]". Nulls disappear. */
export function flattenObject(record: Record<string, any>, useDotNotation?: boolean): Record<string, any> {
  return Object.fromEntries(
    Object.entries(record ?? {}).flatMap(([key, value]) =>
      typeof value !== 'object' || Array.isArray(value)
        ? [[key, value]]
        : Object.entries(flattenObject(value)).map(([inner, innerValue]) => [
            useDotNotation ? `${key}.${inner}` : `${key}[${inner}]`,
            innerValue,
          ]),
    ),
  );
}

/** A query text. Keys and values are not encoded: callers do that. */
export function objectToGetParams(record: Record<string, any>, removeEmpty = true): string {
  return Object.entries(flattenObject(record))
    .filter(([, value]) => !removeEmpty || value !== undefined)
    .map(([key, value]) => `${key}=${typeof value === 'boolean' ? Number(value) : (value ?? '')}`)
    .join('&');
}

export function objectToArrayOfObjects<T = any>(
  record: Record<string, any>,
  keyName: string,
  valueName: string,
  sortByKey?: boolean,
  sortByValue?: boolean,
): T[] {
  const entries = Object.entries(record);
  if (sortByKey) {
    entries.sort(([a], [b]) => compare(a, b));
  }
  if (sortByValue) {
    entries.sort(([, a], [, b]) => compare(a, b));
  }

  return entries.map(([key, value]) => ({ [keyName]: key, [valueName]: value }) as T);
}

/** As many characters as the prefix has are cut off every key. */
export function objectToKeyValueMap<T = any>(
  list: any[] | undefined,
  keyName: string,
  valueName: string,
  keyPrefix = '',
): Record<string, T> | undefined {
  return (
    list &&
    Object.fromEntries(list.map(entry => [String(entry[keyName]).slice(keyPrefix.length), entry[valueName]]))
  );
}

/**
 * JSON that is equal for equal records, whatever the order of their keys. The ids of stored answers depend on the
 * text: whole-number keys ascending, then the rest by code units; lists, and the records in them, keep their order.
 */
export function sortAndStringify(value: unknown): string {
  return JSON.stringify(sortProperties(value));
}

export function sortProperties<T>(value: T): T {
  if (!isRecord(value)) {
    return value;
  }

  return Object.fromEntries(
    Object.entries(value)
      .sort(([a], [b]) => compare(a, b))
      .map(([key, item]) => [key, sortProperties(item)]),
  ) as T;
}

/** Sets the keys of a record in the order of its values, which are texts or numbers. */
export function sortValues<T>(record: T): T {
  return isRecord(record)
    ? (Object.fromEntries(Object.entries(record).sort(([, a], [, b]) => compare(a, b))) as T)
    : record;
}

function isRecord(value: unknown): value is Record<string, any> {
  return !!value && typeof value === 'object' && !Array.isArray(value);
}

function compare(a: string | number, b: string | number): number {
  return a < b ? -1 : a > b ? 1 : 0;
}
