import type { SqlRequest } from '../workers/sqlite-protocol';

/** Where they stand: this storage writes at once, also while the window closes. */
const KEY = 'orvane-unfinished-writes';
/** Marks a value that JSON doesn't know. */
const BYTES = '$bytes';
const BIG = '$big';

/**
 * Keeps what a closing window has asked of the databases and not heard to be done. Where all of it finds no room, the
 * largest pieces stay out: those are stored answers of sites, not what somebody typed.
 */
export function keepLeftovers(requests: readonly SqlRequest[]): void {
  const pieces = requests.map(request => JSON.stringify(request, packValue));
  try {
    if (!pieces.length) {
      localStorage.removeItem(KEY);
    }
    while (pieces.length && !store(`[${pieces.join()}]`)) {
      const sizes = pieces.map(piece => piece.length);
      pieces.splice(sizes.indexOf(Math.max(...sizes)), 1);
    }
  } catch {
    // A browser without this storage has no databases either.
  }
}

export function readLeftovers(): SqlRequest[] {
  try {
    return JSON.parse(localStorage.getItem(KEY) ?? '[]', unpackValue);
  } catch {
    return [];
  }
}

function store(text: string): boolean {
  try {
    localStorage.setItem(KEY, text);

    return true;
  } catch (error) {
    if ((error as Error).name === 'QuotaExceededError') {
      return false;
    }
    throw error;
  }
}

function packValue(_key: string, value: unknown): unknown {
  if (value instanceof Uint8Array) {
    return { [BYTES]: Array.from(value) };
  }

  return typeof value === 'bigint' ? { [BIG]: String(value) } : value;
}

function unpackValue(_key: string, value: any): unknown {
  if (value?.[BYTES]) {
    return new Uint8Array(value[BYTES]);
  }

  return value?.[BIG] ? BigInt(value[BIG]) : value;
}
