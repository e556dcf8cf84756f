import type {
  AddonCalendarMonthAnswer,
  AddonCalendarSiteEvent,
  AddonCalendarWeekDayRecord,
} from '../../src/addon/calendar/site-functions';
import type { UserCallContext } from '../call';
import { escape } from '../escape';
import { getPreference } from '../functions/people';
import { CATEGORIES } from '../school/courses';
import { CalendarEvent, getMadeEvents } from './events';
import { mayChange } from './rights';

export function describeEvent(event: CalendarEvent, context: UserCallContext): AddonCalendarSiteEvent {
  const { id, eventtype, timestart, timeduration, repeatid, groupId, module } = event;
  const { state, root } = context;
  const course = state.courses.find(one => one.id === event.courseId);
  const category = CATEGORIES.find(one => one.id === event.categoryId);
  const isAllowed = mayChange(event, context);

  return {
    id,
    name: escape(event.name),
    description: event.description,
    location: escape(event.location),
    eventtype,
    timestart,
    timeduration,
    userid: event.userId,
    url: module
      ? `${root}/mod/${module.modname}/view.php?id=${module.cmid}`
      : `${root}/calendar/view.php?view=day&time=${timestart}`,
    ...(module && { modulename: module.modname }),
    ...(category && { categoryid: category.id, category: { id: category.id, name: category.name } }),
    ...(course && { course: { id: course.id, fullname: course.fullname } }),
    ...(groupId && { groupid: groupId, groupname: course?.groups.find(one => one.id === groupId)?.name }),
    ...(repeatid && {
      repeatid,
      eventcount: getMadeEvents(state).events.filter(one => one.repeatid === repeatid).length,
    }),
    canedit: isAllowed,
    candelete: isAllowed,
    formattedtime: writeTime(event, getPreference(state, context.user.id, 'calendar_timeformat') === '%H:%M'),
  };
}

/** @param month Counted from 1. */
export function describeMonth(
  year: number,
  month: number,
  events: CalendarEvent[],
  context: UserCallContext,
): AddonCalendarMonthAnswer {
  const first = Number(getPreference(context.state, context.user.id, 'calendar_startwday') ?? 1);
  const days = Array.from({ length: new Date(year, month, 0).getDate() }, (_, i) =>
    describeDay(new Date(year, month - 1, i + 1), events, context),
  );
  const before = (new Date(year, month - 1, 1).getDay() - first + 7) % 7;
  const weeks = Array.from({ length: Math.ceil((before + days.length) / 7) }, (_, i) => ({
    prepadding: i ? [] : count(before),
    days: days.slice(Math.max(0, 7 * i - before), 7 * (i + 1) - before),
    postpadding: count(Math.max(0, 7 * (i + 1) - before - days.length)),
  }));

  return { weeks, startingweekday: first };
}

export function isOnDay({ timestart, timeduration }: CalendarEvent, day: Date): boolean {
  const next = new Date(day);
  next.setDate(day.getDate() + 1);

  return (
    timestart < next.getTime() / 1000 &&
    Math.max(timestart, timestart + timeduration - 1) >= day.getTime() / 1000
  );
}

function describeDay(day: Date, all: CalendarEvent[], context: UserCallContext): AddonCalendarWeekDayRecord {
  const events = all.filter(event => isOnDay(event, day));
  const next = new Date(day);
  next.setDate(day.getDate() + 1);

  return {
    mday: day.getDate(),
    istoday: day.toDateString() === new Date(context.state.now() * 1000).toDateString(),
    isweekend: [0, 6].includes(day.getDay()),
    hasevents: events.length > 0,
    haslastdayofevent: events.some(event => event.timestart < day.getTime() / 1000 && !isOnDay(event, next)),
    calendareventtypes: [...new Set(events.map(({ module, eventtype }) => (module ? 'course' : eventtype)))],
    events: events.map(event => describeEvent(event, context)),
  };
}

function writeTime({ timestart, timeduration }: CalendarEvent, is24Hours: boolean): string {
  const [start, end] = [timestart, timestart + timeduration].map(time => new Date(time * 1000));
  const time = { hour: 'numeric', minute: '2-digit', hour12: !is24Hours } as const;
  const day = { weekday: 'long', month: 'long', day: 'numeric', year: 'numeric' } as const;
  const isSameDay = start.toDateString() === end.toDateString();
  const write = (date: Date, withDay: boolean): string =>
    [
      ...(withDay ? [date.toLocaleDateString('en-US', day)] : []),
      date.toLocaleTimeString('en-US', time),
    ].join(', ');

  return write(start, true) + (timeduration ? ` <strong>&raquo;</strong> ${write(end, !isSameDay)}` : '');
}

function count(length: number): number[] {
  return Array.from({ length }, (_, i) => i);
}
