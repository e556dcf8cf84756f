import type { AddonCalendarEvent } from './records';
import { applyChanges } from './shown-events';

const make = (id: number, timestart: number, more: Partial<AddonCalendarEvent> = {}): AddonCalendarEvent => ({
  id,
  name: '',
  eventtype: 'user',
  timestart,
  timeduration: 0,
  ...more,
});

it('replaces events from the site with their unsent versions', () => {
  const site = [make(1, 400), make(2, 200), make(3, 300)];
  const edited = [
    make(-5, 250, { offline: true }),
    make(3, 300, { offline: true }),
    make(2, 900, { offline: true }),
  ];

  const shown = applyChanges(site, { edited, deletedIds: [1, 3] }, ({ timestart }) => timestart < 500);

  // The second event was moved out of this period. The third was changed, and then deleted.
  expect(shown.map(({ id, offline, deleted }) => [id, !!offline, deleted])).toEqual([
    [-5, true, false],
    [3, true, true],
    [1, false, true],
  ]);
  // Without unsent changes, the order of the site is kept.
  expect(applyChanges(site, { edited: [], deletedIds: [1] }).map(({ id }) => id)).toEqual([1, 2, 3]);
});
