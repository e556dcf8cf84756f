import { toFieldText } from '@providers/utils/text/fields';
import { dayjs, formatDate } from '@providers/utils/time/dates';
import { getEnd } from '../../dates';
import { getDuration, isKept } from '../../offline-event';
import type { AddonCalendarOfflineEvent } from '../../providers/offline';
import type { AddonCalendarEvent, AddonCalendarFormData, AddonCalendarKeptPart } from '../../records';

/** How long an event takes. */
export const DURATIONS = { none: 0, until: 1, minutes: 2 } as const;

/** What the fields of the form hold. Times are local, as the browser's own fields write them. */
export interface AddonCalendarEventForm {
  name: string;
  timestart: string;
  eventtype: string;
  categoryid?: number;
  courseid?: number;
  /** The course of a group event. */
  groupcourseid?: number;
  groupid?: number;
  location: string;
  duration: number;
  timedurationuntil: string;
  /** The beginning that the end was last chosen for, or moved with. */
  endFollows: string;
  timedurationminutes: number | null;
  repeat: boolean;
  repeats: number | null;
  /** Whether the whole series is changed: 1 or 0. */
  repeateditall: number;
}

const FORMAT = 'YYYY-MM-DDTHH:mm';
/** In milliseconds. */
const HOUR = 3600 * 1000;

/** @param time When the event begins, in milliseconds. */
export function startForm(time: number, courseId?: number): AddonCalendarEventForm {
  return {
    name: '',
    timestart: formatDate(time, FORMAT),
    eventtype: '',
    courseid: courseId,
    groupcourseid: courseId,
    location: '',
    duration: DURATIONS.none,
    timedurationuntil: formatDate(time + HOUR, FORMAT),
    endFollows: formatDate(time, FORMAT),
    timedurationminutes: null,
    repeat: false,
    repeats: null,
    repeateditall: 0,
  };
}

/**
 * Changes when an event begins. It keeps its length by the clock on the wall.
 *
 * @param timestart Empty while somebody types.
 */
export function moveStart(form: AddonCalendarEventForm, timestart: string): AddonCalendarEventForm {
  if (!timestart) {
    return { ...form, timestart };
  }
  const [start, before, end] = [timestart, form.endFollows, form.timedurationuntil].map(readClock);

  return {
    ...form,
    timestart,
    endFollows: timestart,
    ...(end && { timedurationuntil: new Date(end + start - before).toISOString().slice(0, FORMAT.length) }),
  };
}

/** @param waiting What was filled in before, where that waits on the device. */
export function fillForm(
  event: AddonCalendarEvent,
  waiting?: AddonCalendarOfflineEvent,
): AddonCalendarEventForm {
  const { eventtype, categoryid, groupid, timestart, timeduration } = event;
  const courseId = event.groupcourseid ?? event.courseid ?? event.course?.id;

  return {
    ...startForm(timestart * 1000, courseId),
    name: toFieldText(event.name),
    eventtype,
    categoryid,
    groupid,
    location: toFieldText(event.location),
    ...(timeduration && {
      duration: DURATIONS.until,
      timedurationuntil: formatDate(getEnd(event) * 1000, FORMAT),
    }),
    ...(waiting &&
      !isKept(waiting, 'time') && {
        duration: waiting.duration ?? DURATIONS.none,
        timedurationminutes: waiting.timedurationminutes,
      }),
    ...(waiting && {
      repeat: !!waiting.repeat,
      repeats: waiting.repeats,
      repeateditall: Number(waiting.repeateditall ?? 0),
    }),
  };
}

/** Whether everything is there that the type of the event needs, and an event doesn't end before it begins. */
export function isComplete(form: AddonCalendarEventForm): boolean {
  const { name, timestart, eventtype, duration, repeat, repeats } = form;
  const place = { category: form.categoryid, course: form.courseid, group: form.groupid }[eventtype];

  return (
    !!name.trim() &&
    !!timestart &&
    !!eventtype &&
    (!['category', 'course', 'group'].includes(eventtype) || !!place) &&
    (duration !== DURATIONS.until || form.timedurationuntil > timestart) &&
    (duration !== DURATIONS.minutes || Number(form.timedurationminutes) > 0) &&
    (!repeat || Number(repeats) > 0)
  );
}

/**
 * @param description HTML.
 * @param event What is changed.
 */
export function readForm(
  form: AddonCalendarEventForm,
  description: string,
  event?: AddonCalendarEvent,
): AddonCalendarFormData {
  const { eventtype, duration } = form;
  // When clocks are set back, an hour comes twice. An unchanged time keeps its exact value.
  const readTime = (text: string, known = 0): number =>
    formatDate(known * 1000, FORMAT) === text ? known : dayjs(text).unix();
  const onlyFor = <T>(type: string, value: T | undefined): T | null =>
    eventtype === type ? (value ?? null) : null;

  return {
    name: form.name.trim(),
    timestart: readTime(form.timestart, event?.timestart),
    eventtype,
    categoryid: onlyFor('category', form.categoryid),
    courseid: onlyFor('course', form.courseid),
    groupcourseid: onlyFor('group', form.groupcourseid),
    groupid: onlyFor('group', form.groupid),
    description,
    location: form.location,
    duration,
    timedurationuntil:
      duration === DURATIONS.until ? readTime(form.timedurationuntil, event && getEnd(event)) : null,
    timedurationminutes: duration === DURATIONS.minutes ? Number(form.timedurationminutes) : null,
    repeat: Number(form.repeat),
    repeats: form.repeat ? Number(form.repeats) : null,
    repeateditall: Number(form.repeateditall),
  };
}

/**
 * Finds the parts of an event that the user hasn't changed.
 *
 * @param original The event as it is there.
 */
export function findKept(data: AddonCalendarFormData, original: AddonCalendarEvent): AddonCalendarKeptPart[] {
  const before = readForm(fillForm(original), original.description ?? '', original);
  const isSameTime = data.timestart === before.timestart && getDuration(data) === getDuration(before);
  const isSameType = (['eventtype', 'categoryid', 'courseid', 'groupcourseid', 'groupid'] as const).every(
    field => data[field] === before[field],
  );

  return [
    ...(['name', 'description', 'location'] as const).filter(text => data[text] === before[text]),
    ...(isSameTime ? (['time'] as const) : []),
    ...(isSameType ? (['type'] as const) : []),
  ];
}

/** Counts the milliseconds to a local time, as if no clock was ever changed. Gives nothing for an empty one. */
function readClock(text: string): number {
  return Date.parse(`${text}Z`) || 0;
}
