/** Returns the number at the beginning of a stored text, or undefined if it doesn't begin with one. */
export function readNumber(text?: string | null): number | undefined {
  const number = parseFloat(text ?? '');

  return Number.isFinite(number) ? number : undefined;
}

/**
 * Whether the value of a control differs from the entry. An unchanged control contains a number, but the entry has a text that
 * may be formatted differently: 3.5 and "3.50".
 */
export function isNumberChanged(value: number | string | null | undefined, stored?: string | null): boolean {
  return typeof value === 'number' ? value !== Number(stored || NaN) : (value ?? '') !== (stored ?? '');
}
