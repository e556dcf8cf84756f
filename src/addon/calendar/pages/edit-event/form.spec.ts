import { AddonCalendarEventForm, fillForm, isComplete, readForm, startForm } from './form';

const START = new Date(2026, 2, 10, 9).getTime();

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
  ])('can be saved with %s: %s', (_case, more, expected) => expect(isComplete(make(more))).toBe(expected));

  it('gives back an event as it was', () => {
    const timestart = START / 1000;
    const event = { id: 1, name: 'Tea &amp; cake', eventtype: 'group', timestart, timeduration: 5400 };
    const form = fillForm({ ...event, location: 'A &lt; B', groupid: 11, course: { id: 2, fullname: '' } });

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
});
