/** What the databases call a failure to read or write a file, whatever has caused it. */
const FAILED_CODE = 10;
/** What they call it themselves when there is no room. */
const FULL_CODE = 13;

/** What the browser said to the last one. The databases don't pass it on. */
let lastReason: { name?: string } | undefined;

/** Hears what the databases log as errors. */
export function noteFailure(_storage: unknown, reason?: { name?: string }): void {
  lastReason = reason;
}

/**
 * Safari may take open files back from an app that isn't on the screen. Whatever is done with them then fails, until they are opened
 * again.
 */
export function areFilesTaken(error: unknown): boolean {
  return getReason(error) === 'InvalidStateError';
}

/** Whether a disk has no room: any other failure isn't mended by some. */
export function isFull(error: unknown): boolean {
  return getReason(error) === 'QuotaExceededError';
}

function getReason(error: unknown): string | undefined {
  const { name, resultCode = 0 } = error as { name?: string; resultCode?: number };
  const code = resultCode & 0xff;
  if (code === FAILED_CODE) {
    // The databases themselves notice that only a part was written.
    return lastReason?.name === 'Error' ? 'QuotaExceededError' : lastReason?.name;
  }

  return code === FULL_CODE ? 'QuotaExceededError' : name;
}
