import {
  AddonCalendarAccessInformation,
  AddonCalendarAllowedTypesAnswer,
  AddonCalendarDayAnswer,
  AddonCalendarDayParams,
  AddonCalendarDeleteParams,
  AddonCalendarEventAnswer,
  AddonCalendarEventsAnswer,
  AddonCalendarEventsParams,
  AddonCalendarMonthAnswer,
  AddonCalendarMonthParams,
  AddonCalendarPlaceParams,
  AddonCalendarSubmitAnswer,
  AddonCalendarSubmitParams,
  AddonCalendarSubmittedForm,
  AddonCalendarUpcomingAnswer,
  DELETE_EVENTS,
  GET_ACCESS_INFORMATION,
  GET_ALLOWED_TYPES,
  GET_DAY,
  GET_EVENT,
  GET_EVENTS,
  GET_MONTH,
  GET_UPCOMING,
  SUBMIT_EVENT,
} from '../../src/addon/calendar/site-functions';
import { describeEvent, describeMonth, isOnDay } from '../calendar/describe';
import { CalendarEvent, getMadeEvents, listEvents } from '../calendar/events';
import { getAllowedTypes, refuseUnlessAllowed } from '../calendar/rights';
import { beginDay } from '../calendar/zone';
import { Refusal, Sent, UserCallContext, UserFunctions } from '../call';
import { SchoolEvent, repeat } from '../school/calendar';
import { getPreference } from './people';

const DAY = 86400;

/** Functions that older sites don't have. */
export const NEW_CALENDAR_FUNCTIONS: UserFunctions = {
  [GET_MONTH]: (params: Sent<AddonCalendarMonthParams>, context): AddonCalendarMonthAnswer =>
    describeMonth(Number(params.year), Number(params.month), listEventsOf(params, context), context),
  [GET_DAY]: (params: Sent<AddonCalendarDayParams>, context): AddonCalendarDayAnswer => {
    const day = beginDay(context.state, Number(params.year), Number(params.month), Number(params.day));

    return {
      events: listEventsOf(params, context)
        .filter(event => isOnDay(event, day))
        .map(event => describeEvent(event, context)),
    };
  },
  [GET_UPCOMING]: (params: Sent<AddonCalendarPlaceParams>, context): AddonCalendarUpcomingAnswer => {
    const { state, user } = context;
    const days = Number(getPreference(state, user.id, 'calendar_lookahead') ?? 21);
    const most = Number(getPreference(state, user.id, 'calendar_maxevents') ?? 10);
    const now = state.now();

    return {
      events: listEventsOf(params, context)
        .filter(event => isWithin(event, now, now + days * DAY))
        .slice(0, most)
        .map(event => describeEvent(event, context)),
    };
  },
  [GET_EVENT]: ({ eventid }: { eventid: string }, context): AddonCalendarEventAnswer => {
    const event = listEvents(context).find(({ id }) => id === Number(eventid));
    if (!event) {
      throw new Refusal('invalidrecord', 'This event does not exist.');
    }

    return { event: describeEvent(event, context) };
  },
  [GET_ALLOWED_TYPES]: (
    params: Sent<AddonCalendarPlaceParams>,
    context,
  ): AddonCalendarAllowedTypesAnswer => ({
    allowedeventtypes: getAllowedTypes(context, Number(getPlace(params).courseid)),
  }),
  [SUBMIT_EVENT]: ({ formdata }: AddonCalendarSubmitParams, context): AddonCalendarSubmitAnswer => {
    const form = Object.fromEntries(new URLSearchParams(formdata)) as Sent<AddonCalendarSubmittedForm>;
    const fields = readForm(form, context);
    if (!fields.name.trim() || fields.timeduration < 0) {
      return { validationerror: true };
    }
    const event = Number(form.id)
      ? change(Number(form.id), fields, form, context)
      : add(fields, form, context);

    return { event: describeEvent(event, context) };
  },
};

export const CALENDAR_FUNCTIONS: UserFunctions = {
  [GET_EVENTS]: (
    { events: { courseids = [], groupids = [], eventids = [] }, options }: Sent<AddonCalendarEventsParams>,
    context,
  ): AddonCalendarEventsAnswer => {
    const isWanted = ({ eventtype, courseId, groupId }: CalendarEvent): boolean =>
      groupId
        ? groupids.includes(String(groupId))
        : courseId
          ? courseids.includes(String(courseId))
          : (eventtype === 'user' ? options.userevents : options.siteevents) === '1';

    return {
      events: listEvents(context)
        .filter(
          event =>
            eventids.includes(String(event.id)) ||
            (isWanted(event) && isWithin(event, Number(options.timestart), Number(options.timeend))),
        )
        .map(event => describeEvent(event, context)),
      warnings: [],
    };
  },
  [GET_ACCESS_INFORMATION]: (
    params: Sent<AddonCalendarPlaceParams>,
    context,
  ): AddonCalendarAccessInformation => {
    const { courseid } = getPlace(params);
    const types = getAllowedTypes(context, Number(courseid));

    return {
      canmanageentries: types.includes(courseid ? 'course' : 'site'),
      canmanageownentries: true,
      canmanagegroupentries: types.includes('group'),
      warnings: [],
    };
  },
  [DELETE_EVENTS]: ({ events }: Sent<AddonCalendarDeleteParams>, context): null => {
    const made = getMadeEvents(context.state);
    for (const { eventid, repeat: isSeries } of events) {
      const { id, repeatid } = findChangeable(Number(eventid), context);
      made.events = made.events.filter(
        event => event.id !== id && !(isSeries === '1' && repeatid && event.repeatid === repeatid),
      );
    }

    return null;
  },
};

type Fields = Omit<SchoolEvent, 'id' | 'userId'>;

/**
 * Makes a copy of the parameters in which a missing course or category is `undefined`: reading it from the original would
 * refuse the call.
 */
function getPlace(params: Sent<AddonCalendarPlaceParams>): Sent<AddonCalendarPlaceParams> {
  return { ...params };
}

function listEventsOf(params: Sent<AddonCalendarPlaceParams>, context: UserCallContext): CalendarEvent[] {
  const { courseid, categoryid } = getPlace(params);

  return listEvents(context).filter(
    ({ courseId, categoryId }) =>
      (!courseid || !courseId || courseId === Number(courseid)) &&
      (!categoryid || !categoryId || categoryId === Number(categoryid)),
  );
}

/** The window includes neither of its ends. */
function isWithin({ timestart, timeduration }: CalendarEvent, start: number, end: number): boolean {
  return timestart < end && timestart + timeduration > start;
}

function findChangeable(eventId: number, context: UserCallContext): CalendarEvent {
  return refuseUnlessAllowed(
    listEvents(context).find(({ id }) => id === eventId),
    context,
  );
}

function readForm(form: Sent<AddonCalendarSubmittedForm>, context: UserCallContext): Fields {
  const timestart = Number(form.timestart);
  const durations = [0, Number(form.timedurationuntil) - timestart, Number(form.timedurationminutes) * 60];
  const courseId = Number(form.courseid ?? form.groupcourseid) || undefined;
  if (!getAllowedTypes(context, courseId).includes(form.eventtype)) {
    throw new Refusal('nopermissions', 'You may not make events of this type.');
  }

  return {
    name: form.name,
    description: form.description,
    location: form.location,
    eventtype: form.eventtype,
    timestart,
    timeduration: durations[Number(form.duration)],
    timemodified: context.state.now(),
    courseId,
    groupId: Number(form.groupid) || undefined,
    categoryId: Number(form.categoryid) || undefined,
  };
}

function add(
  fields: Fields,
  { repeat: isRepeated, repeats }: Sent<AddonCalendarSubmittedForm>,
  { state, user }: UserCallContext,
): SchoolEvent {
  const first: SchoolEvent = { ...fields, id: state.newId(), userId: user.id };
  const length = isRepeated === '1' ? Number(repeats) : 1;
  // The other events of a series get the ids after it.
  Array.from({ length: length - 1 }, () => state.newId());
  const added = length > 1 ? repeat(first, 0, length) : [first];
  getMadeEvents(state).events.push(...added);

  return added[0];
}

function change(
  eventId: number,
  fields: Fields,
  { repeateditall }: Sent<AddonCalendarSubmittedForm>,
  context: UserCallContext,
): SchoolEvent {
  const event = findChangeable(eventId, context) as SchoolEvent;
  const later = fields.timestart - event.timestart;
  const series = getMadeEvents(context.state).events.filter(
    ({ repeatid }) => repeateditall === '1' && repeatid && repeatid === event.repeatid,
  );
  for (const other of series) {
    Object.assign(other, fields, { timestart: other.timestart + later });
  }

  return Object.assign(event, fields);
}
