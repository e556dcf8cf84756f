import { escapeHTML } from '@providers/utils/text/escape';
import type { AddonCalendarOfflineEvent } from './providers/offline';
import type { AddonCalendarEvent } from './records';
import type { AddonCalendarSiteEvent, AddonCalendarSubmittedForm } from './site-functions';

/**
 * Makes an event out of what waits on the device.
 *
 * @param stored What the site has of it.
 */
export function toEvent(row: AddonCalendarOfflineEvent, stored?: AddonCalendarSiteEvent): AddonCalendarEvent {
  const { id, name, timestart, eventtype, courseid, groupcourseid, groupid, categoryid } = row;
  const { course, groupname, category, ...rest } = stored ?? {};

  return {
    ...rest,
    // The names of other places would be wrong ones.
    ...(course && course.id === (courseid ?? groupcourseid) && { course }),
    ...(groupid && groupid === stored?.groupid && { groupname }),
    ...(category && category.id === categoryid && { category }),
    id,
    name: escapeHTML(name),
    timestart,
    eventtype,
    timeduration: getDuration(row),
    description: row.description ?? '',
    location: escapeHTML(row.location ?? ''),
    courseid,
    groupcourseid,
    categoryid: categoryid ?? undefined,
    groupid: groupid ?? undefined,
    repeatid: row.repeatid ?? undefined,
    userid: row.userid,
    offline: true,
  };
}

/** Seconds. */
export function getDuration({
  duration,
  timestart,
  timedurationuntil,
  timedurationminutes,
}: Pick<
  AddonCalendarOfflineEvent,
  'duration' | 'timestart' | 'timedurationuntil' | 'timedurationminutes'
>): number {
  if (duration === 1) {
    return Math.max(0, (timedurationuntil ?? timestart) - timestart);
  }

  return duration === 2 ? (timedurationminutes ?? 0) * 60 : 0;
}

/** What the site's form gets of it. Only the fields of its type count. */
export function toForm(row: AddonCalendarOfflineEvent): AddonCalendarSubmittedForm {
  const { eventtype, duration, repeat, repeatid } = row;

  return {
    id: Math.max(row.id, 0),
    name: row.name,
    timestart: row.timestart,
    eventtype,
    ...(eventtype === 'category' && { categoryid: row.categoryid! }),
    ...(eventtype === 'course' && { courseid: row.courseid! }),
    ...(eventtype === 'group' && { groupcourseid: row.groupcourseid!, groupid: row.groupid! }),
    description: row.description ?? '',
    location: row.location ?? '',
    duration: duration ?? 0,
    ...(duration === 1 && { timedurationuntil: row.timedurationuntil! }),
    ...(duration === 2 && { timedurationminutes: row.timedurationminutes! }),
    ...(repeat && row.id < 0 && { repeat, repeats: row.repeats ?? 1 }),
    ...(repeatid && { repeatid, repeateditall: row.repeateditall ?? 0 }),
  };
}
