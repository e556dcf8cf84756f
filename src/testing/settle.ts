/** Gives what is under way some time. For things that must not happen, and for those that leave nothing to wait for. */
export function settle(milliseconds = 50): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, milliseconds));
}
