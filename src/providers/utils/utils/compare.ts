/**
 * Whether the second item has every property of the first one with an equal value. Numbers equal strings that begin with
 * them. Objects below the maximum level count as equal.
 */
export function basicLeftCompare(
  itemA: any,
  itemB: any,
  maxLevels = 0,
  level = 0,
  undefinedIsNull = true,
): boolean {
  if (typeof itemA === 'function' || typeof itemB === 'function') {
    return true;
  }
  if (typeof itemA === 'object' && typeof itemB === 'object') {
    return (
      level >= maxLevels ||
      Object.entries(itemA ?? {}).every(
        ([key, value]) => key === '$$hashKey' || basicLeftCompare(value, itemB?.[key], maxLevels, level + 1),
      )
    );
  }
  if (undefinedIsNull && (itemA ?? null) === null && (itemB ?? null) === null) {
    return true;
  }

  const numberA = parseFloat(itemA);
  const numberB = parseFloat(itemB);

  return Number.isNaN(numberA) || Number.isNaN(numberB) ? itemA === itemB : numberA === numberB;
}

/** Whether two objects have the same value under a key. A missing value equals an empty string, 5 equals "5". */
export function sameAtKeyMissingIsBlank(a: any, b: any, key: string | number): boolean {
  return comparable(a?.[key]) === comparable(b?.[key]);
}

function comparable(value: unknown): unknown {
  if (value === undefined) {
    return '';
  }

  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : value;
}
