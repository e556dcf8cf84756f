import { setTimeZone } from '@testing/time-zone';
import {
  AddonCalendarEventForm,
  DURATIONS,
  fillForm,
  isComplete,
  moveStart,
  readForm,
  startForm,
} from './form';

const START = new Date(2026, 2, 10, 9).getTime();

const EVENT = {
  id: 1,
  name: 'Tea &amp; cake',
  eventtype: 'group',
  timestart: START / 1000,
  timeduration: 5400,
};

const make = (more: Partial<AddonCalendarEventForm>): AddonCalendarEventForm => ({
  ...startForm(START),
  name: 'Choir',
  eventtype: 'user',
  ...more,
});

describe('the form of an event', () => {
  it.each<[string, Partial<AddonCalendarEventForm>, boolean]>([
    ['a title', {}, true],
    ['only blanks for a title', { name: '  ' }, false],
    ['no date', { timestart: '' }, false],
    ['a course event without a course', { eventtype: 'course' }, false],
    ['a group event without a group', { eventtype: 'group', groupcourseid: 2 }, false],
    ['a category event', { eventtype: 'category', categoryid: 1 }, true],
    ['an end before the beginning', { duration: 1, timedurationuntil: '2026-03-10T08:59' }, false],
    ['no minutes', { duration: 2 }, false],
    ['a series of no weeks', { repeat: true, repeats: 0 }, false],
  ])('with %s, it can be saved: %s', (_case, more, expected) =>
    expect(isComplete(make(more))).toBe(expected),
  );

  it('returns an unchanged event as it was', () => {
    const { timestart } = EVENT;
    const form = fillForm({ ...EVENT, location: 'A &lt; B', groupid: 11, course: { id: 2, fullname: '' } });

    expect(readForm(form, '<p>Hello</p>')).toMatchObject({
      name: 'Tea & cake',
      location: 'A < B',
      timestart,
      timedurationuntil: timestart + 5400,
      eventtype: 'group',
      groupcourseid: 2,
      groupid: 11,
      courseid: null,
    });
  });

  it('moves the end together with the start, even while the new time is being typed', () => {
    const form = make({ duration: DURATIONS.until, timedurationuntil: '2026-03-10T11:30' });
    const moved = ['', '0002-03-28T22:00', '2026-03-28T22:00'].reduce(moveStart, form);
    expect([moved.timedurationuntil, isComplete(moved)]).toEqual(['2026-03-29T00:30', true]);
  });

  it('doesn’t change untouched times in the hour that is repeated when summer time ends', async () => {
    await setTimeZone('Europe/Berlin');
    // One event ends and the other begins at the second 2:30 of that night.
    const half = Date.UTC(2026, 9, 25, 1, 30) / 1000;
    const events = [half - 7200, half].map(timestart => ({ ...EVENT, timestart, timeduration: 7200 }));
    const read = events.map(event => readForm(fillForm(event), '', event));
    await setTimeZone('');
    expect(read).toMatchObject([
      { timestart: half - 7200, timedurationuntil: half },
      { timestart: half, timedurationuntil: half + 7200 },
    ]);
  });
});
