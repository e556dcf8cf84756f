/** The first page that the user can use. */
export const FIRST_PAGE_SHOWN = 'start: first page shown';

/**
 * The stages of a start, in order. Each one is a mark in the browser's performance timeline, which shows how long it
 * takes.
 */
const START_MARKS = {
  scriptsLoaded: 'start: scripts loaded',
  featuresRegistered: 'start: features registered',
  platformReady: 'start: platform ready',
  sessionRestored: 'start: session restored',
  ready: 'start: processes over',
  firstPageShown: FIRST_PAGE_SHOWN,
} as const;

export function markStart(stage: keyof typeof START_MARKS): void {
  performance.mark(START_MARKS[stage]);
}
