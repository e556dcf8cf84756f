/** Each CR LF pair counts as one line break. */
export function replaceNewLines(text: unknown, replacement: string): string {
  return typeof text === 'string' ? text.replace(/\r\n|\r|\n/g, () => replacement) : '';
}

/**
 * Replaces a part of a text. A negative start counts from the end; a negative length stops that many characters before
 * the end.
 */
export function substrReplace(
  text: string,
  replacement: string,
  start: number,
  length = text.length,
): string {
  const from = start < 0 ? start + text.length : start;
  const count = length < 0 ? length + text.length - from : length;

  return text.slice(0, from) + replacement + text.slice(from + count);
}

export function ucFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export function twoDigits(value: number | string): string {
  return Number(value) < 10 ? `0${value}` : String(value);
}

/** Halves are rounded up. No zeros are added: 7 stays 7. */
export function roundToDecimals(value: number, decimals = 2): number {
  const factor = 10 ** decimals;

  return Math.round(value * factor) / factor;
}

export function concatenatePaths(left: string | undefined, right: string | undefined): string {
  if (!left || !right) {
    return left || right || '';
  }
  if (left.endsWith('/')) {
    return left + (right.startsWith('/') ? right.slice(1) : right);
  }

  return right.startsWith('/') ? left + right : `${left}/${right}`;
}

export function addEndingSlash(text: string | undefined): string {
  return !text || text.endsWith('/') ? text || '' : `${text}/`;
}

export function removeEndingSlash(text: string | undefined): string {
  return text?.endsWith('/') ? text.slice(0, -1) : text || '';
}

export function removeSpecialCharactersForFiles(text: unknown): string {
  return typeof text === 'string' ? text.replace(/[#:/?\\]+/g, '_') : '';
}

/** Characters that change the direction of writing can make the program "fdp.scr" look like "rcs.pdf". */
export function removeDirectionSigns(text: string): string {
  return text.replace(/[\u202A-\u202E\u2066-\u2069]/g, '');
}

/** Returns the default value for malformed JSON, or the input itself if there is no default. */
export function parseJSON(json: any, defaultValue?: any, logErrorFn?: (error: unknown) => void): any {
  try {
    return JSON.parse(json);
  } catch (error) {
    logErrorFn?.(error);

    return defaultValue === undefined ? json : defaultValue;
  }
}

/** Returns the value if it is an object, or the object that a JSON text contains; otherwise undefined. */
export function parseRecord(data: any): Record<string, any> | undefined {
  const record = typeof data === 'string' ? parseJSON(data) : data;

  return record && typeof record === 'object' ? record : undefined;
}

/** Prepares a text for searching: accents, dots and case are ignored. */
export function foldText(text: string): string {
  return text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase().replace(/ı/g, 'i');
}
