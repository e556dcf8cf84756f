/** Between two pieces of long work: lets the browser draw, and answer to the finger, before the next one. */
export function pause(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve));
}
