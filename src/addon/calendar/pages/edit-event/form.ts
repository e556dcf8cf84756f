import { toFieldText } from '@providers/utils/text/fields';
import { dayjs, formatDate } from '@providers/utils/time/dates';
import { getEnd } from '../../dates';
import { getCourseId, getDuration, isKept } from '../../offline-event';
import type { AddonCalendarOfflineEvent } from '../../providers/offline';
import type { AddonCalendarEvent, AddonCalendarFormData, AddonCalendarKeptPart } from '../../records';

/** The kinds of duration. */
export const DURATIONS = { none: 0, until: 1, minutes: 2 } as const;

/** The values of the form's fields. Times are local, in the format of the browser's own fields. */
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
  /** The start time for which the end time was last chosen or adapted. */
  endFollows: string;
  timedurationminutes: number | null;
  repeat: boolean;
  repeats: number | null;
  /** Whether to change the whole series: 1 or 0. */
  repeateditall: number;
}

const FORMAT = 'YYYY-MM-DDTHH:mm';
/** In milliseconds. */
const HOUR = 3600 * 1000;

/** @param time Start time of the event, in milliseconds. */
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
 * Changes the start time, and moves the end by the same amount of local time.
 *
 * @param timestart Empty while the user is typing.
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

/** @param waiting The row of an unsent event, with the entered values. */
export function fillForm(
  event: AddonCalendarEvent,
  waiting?: AddonCalendarOfflineEvent,
): AddonCalendarEventForm {
  const { eventtype, categoryid, groupid, timestart, timeduration } = event;

  return {
    ...startForm(timestart * 1000, getCourseId(event)),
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

/** Whether all fields that the event's type requires are filled in, and the end isn't before the start. */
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
 * @param event The event that is being edited.
 */
export function readForm(
  form: AddonCalendarEventForm,
  description: string,
  event?: AddonCalendarEvent,
): AddonCalendarFormData {
  const { eventtype, duration } = form;
  // When daylight saving time ends, one hour occurs twice. An unchanged time keeps its exact value.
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
 * @param original The event on the site.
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

/** Converts a local time to milliseconds, ignoring time zones and daylight saving time. Returns 0 for an empty text. */
function readClock(text: string): number {
  return Date.parse(`${text}Z`) || 0;
}
