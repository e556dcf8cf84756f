/** Heads the name of a file that isn't whole yet. */
const UNFINISHED = '.unfinished-';

/** The names of those that are being made. */
const current = new Set<string>();

/**
 * Has a file made under a name that lists leave out, and has it take its real name last: an empty file, or half of one, would
 * stay there if the app were closed meanwhile.
 */
export async function finishOrDiscard(
  make: (name: string) => Promise<void>,
  discard: (name: string) => Promise<unknown>,
): Promise<void> {
  const name = UNFINISHED + crypto.randomUUID();
  current.add(name);
  try {
    await make(name);
  } catch (error) {
    await discard(name).catch(() => undefined);
    throw error;
  } finally {
    current.delete(name);
  }
}

export function isUnfinished(name: string): boolean {
  return name.startsWith(UNFINISHED);
}

/** Whether the app was closed while it made this file. Nothing else would ever remove it. */
export function isLeftOver(name: string): boolean {
  return isUnfinished(name) && !current.has(name);
}
