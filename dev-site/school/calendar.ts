import { COURSES } from './courses';
import { USERS } from './people';
import { inTwoLanguages } from '../languages';

export interface SchoolEvent {
  id: number;
  /** Plain text, like the location. */
  name: string;
  /** With markup. */
  description: string;
  location: string;
  eventtype: string;
  /** The user who created it. */
  userId: number;
  courseId?: number;
  groupId?: number;
  categoryId?: number;
  /** Unix seconds. */
  timestart: number;
  /** Seconds. */
  timeduration: number;
  /** The same for all events of a series. */
  repeatid?: number;
  /** Unix seconds. Missing until it is changed. */
  timemodified?: number;
}

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const TEACHER = 4;

/** Everybody has two events of their own, with ids from here on: see `getOwnEventId`. */
const OWN_EVENTS = 700_000;

/** Events in the past and in the future. */
export function makeEvents(): SchoolEvent[] {
  return [
    {
      ...event(600_001, 'Winter concert & open day', at(3, 18), 3 * HOUR),
      eventtype: 'site',
      location: 'Great hall',
      description: '<p>The choir sings at <strong>seven</strong>. Everybody is welcome.</p>',
    },
    {
      ...event(600_002, 'Week of the sea', at(8, 0), at(13, 0) - at(8, 0)),
      eventtype: 'site',
      description: inTwoLanguages('<p>No lessons: we are on the water.</p>', '<p>Ders yok: sudayız.</p>'),
    },
    {
      ...event(600_003, "Parents' evening", at(9, 19), 2 * HOUR),
      eventtype: 'category',
      categoryId: 1,
      location: 'Room 3, main building',
    },
    ...repeat(
      {
        ...event(
          610_000,
          inTwoLanguages('Laboratory afternoon', 'Laboratuvar günü'),
          nextWednesday(14),
          3 * HOUR,
        ),
        eventtype: 'course',
        courseId: 2,
        location: 'Room 12, Harbour building',
        description: inTwoLanguages(
          '<p>Bring a coat, and something to write.</p>',
          '<p>Önlük ve kalem getirin.</p>',
        ),
      },
      -30,
      60,
    ),
    ...COURSES[1].groups.map(({ id, name }, i) => ({
      ...event(600_010 + i, `${name}: who brings which leaf?`, at(2, 9 + 8 * i), 0),
      eventtype: 'group',
      courseId: 2,
      groupId: id,
    })),
    ...USERS.flatMap(({ id: userId }) => [
      {
        ...event(getOwnEventId(userId), 'Dentist', at(1, 15, 30), 45 * MINUTE),
        userId,
        location: 'Harbour Road 5',
      },
      { ...event(getOwnEventId(userId) + 1, 'Return the books', at(-2, 12), 0), userId },
    ]),
  ];
}

/** The id of a user's next own event. The id after it is that of a past event. */
function getOwnEventId(userId: number): number {
  return OWN_EVENTS + 10 * userId;
}

/** A series with an event each week, always at the same time of day. */
export function repeat(first: SchoolEvent, from: number, to: number): SchoolEvent[] {
  return Array.from({ length: to - from }, (_, i) => {
    const date = new Date(first.timestart * 1000);
    date.setDate(date.getDate() + 7 * (from + i));

    return { ...first, id: first.id + i, repeatid: first.id, timestart: date.getTime() / 1000 };
  });
}

function event(id: number, name: string, timestart: number, timeduration: number): SchoolEvent {
  return {
    id,
    name,
    description: '',
    location: '',
    eventtype: 'user',
    userId: TEACHER,
    timestart,
    timeduration,
  };
}

/** @param days From today. */
function at(days: number, hours: number, minutes = 0): number {
  const date = new Date();
  date.setDate(date.getDate() + days);

  return date.setHours(hours, minutes, 0, 0) / 1000;
}

function nextWednesday(hours: number): number {
  return at((10 - new Date().getDay()) % 7, hours);
}
