/** Milliseconds. A hidden window draws nothing. */
const LONGEST_FRAME = 100;

/** Between two pieces of long work: lets the browser answer to the finger before the next one. */
export function pause(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve));
}

/** Completes when what has just changed is on the screen. */
export function untilDrawn(): Promise<void> {
  return new Promise(resolve => {
    const timer = setTimeout(resolve, LONGEST_FRAME);
    // The browser draws right after this.
    requestAnimationFrame(() => {
      clearTimeout(timer);
      setTimeout(resolve);
    });
  });
}
