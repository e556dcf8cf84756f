/** SQLite's code for a failure to read or write a file, whatever the cause. */
const FAILED_CODE = 10;
/** SQLite's own code for a full disk. */
const FULL_CODE = 13;

/** The browser's last error. SQLite doesn't pass it on. */
let lastReason: { name?: string } | undefined;

/** Called with the errors that SQLite logs. */
export function noteFailure(_storage: unknown, reason?: { name?: string }): void {
  lastReason = reason;
}

/** Safari may close open files of an app in the background. Every operation then fails until they are opened again. */
export function areFilesTaken(error: unknown): boolean {
  return getReason(error) === 'InvalidStateError';
}

/** Whether the error means that the disk is full. Freeing space doesn't help with other errors. */
export function isFull(error: unknown): boolean {
  return getReason(error) === 'QuotaExceededError';
}

function getReason(error: unknown): string | undefined {
  const { name, resultCode = 0 } = error as { name?: string; resultCode?: number };
  const code = resultCode & 0xff;
  if (code === FAILED_CODE) {
    // SQLite itself notices that only a part was written.
    return lastReason?.name === 'Error' ? 'QuotaExceededError' : lastReason?.name;
  }

  return code === FULL_CODE ? 'QuotaExceededError' : name;
}
