/** Milliseconds after which a window counts as one that draws nothing, as those that are covered do. */
const LONGEST_FRAME = 1000;

/** Between two pieces of long work: lets the browser answer to the finger before the next one. */
export function pause(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve));
}

/** Completes when what has just changed is on the screen. */
export function untilOnScreen(): Promise<void> {
  return new Promise(resolve => {
    const timer = setTimeout(resolve, document.hidden ? 0 : LONGEST_FRAME);
    // The browser draws right after this.
    requestAnimationFrame(() => {
      clearTimeout(timer);
      setTimeout(resolve);
    });
  });
}
