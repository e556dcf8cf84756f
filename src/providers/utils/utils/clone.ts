/** Below this level, the copy shares its values with the source. The limit also ends the copying of cyclic data. */
const MAX_LEVELS = 20;

/** A deep copy. Calls `onTooDeep` for values that are nested too deep to be copied. */
export function clone<T>(value: T, level = 0, onTooDeep?: (part: unknown) => void): T {
  if (level >= MAX_LEVELS) {
    onTooDeep?.(value);

    return value;
  }
  if (Array.isArray(value)) {
    return value.map(item => clone(item, level + 1, onTooDeep)) as T;
  }
  if (!value || typeof value !== 'object' || isFileEntry(value)) {
    return value;
  }

  return mapValues(value, item => clone(item, level + 1, onTooDeep)) as T;
}

/** Copies every property of one object to another. */
export function copyProperties(from: any, to: any, cloned = true): void {
  Object.assign(to, cloned ? mapValues(from, item => clone(item)) : from);
}

/** An entry of the device's file system represents the file itself, so a copy would be useless. */
function isFileEntry(value: object): boolean {
  return isEntry(value) || ('root' in value && isEntry(Object(value.root)));
}

function isEntry(value: object): boolean {
  return 'isFile' in value && 'toURL' in value;
}

/** Large answers have tens of thousands of objects: `Object.fromEntries` would take five times as long. */
function mapValues(record: object, change: (value: unknown) => unknown): object {
  const copy: Record<string, unknown> = { ...record };
  for (const key of Object.keys(copy)) {
    copy[key] = change(copy[key]);
  }

  return copy;
}
