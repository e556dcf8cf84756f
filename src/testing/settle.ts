/**
 * Waits a moment for running work: for tests that something doesn't happen, or that there is nothing else to wait for.
 */
export function settle(milliseconds = 50): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, milliseconds));
}
