/** Reads the number with which a stored text begins. Nothing when it begins with something else. */
export function readNumber(text?: string | null): number | undefined {
  const number = parseFloat(text ?? '');

  return Number.isFinite(number) ? number : undefined;
}

/**
 * Whether a control holds something else than the entry. An untouched one holds the number that was read from
 * the stored text, which may be written in another way: 3.5 for "3.50".
 */
export function isNumberChanged(value: number | string | null | undefined, stored?: string | null): boolean {
  return typeof value === 'number' ? value !== Number(stored || NaN) : (value ?? '') !== (stored ?? '');
}
