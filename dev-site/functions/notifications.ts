import type {
  AddonMessagesGetMessagesAnswer,
  AddonMessagesGetMessagesParams,
} from '../../src/addon/messages/site-functions';
import {
  AddonNotificationsGetAnswer,
  AddonNotificationsGetParams,
  AddonNotificationsPreferencesAnswer,
  AddonNotificationsSiteNotification,
  COUNT_UNREAD,
  GET_NOTIFICATIONS,
  GET_PREFERENCES,
  MARK_ALL_READ,
  MARK_READ,
} from '../../src/addon/notifications/site-functions';
import type { Sent, UserCallContext, UserFunctions } from '../call';
import { AMOUNTS } from '../school/large';
import { SchoolNotification, Told, makeNotifications } from '../school/notifications';
import { SiteState, featureState } from '../state';
import { getPreference } from './people';
import { describePreference } from './preferences';
import { fullName } from './site';

/** By user, the newest first. */
const getAll = featureState(() => new Map<number, SchoolNotification[]>());

/** The kinds of notifications, by the part of the site that sends them and the keys of their preferences. */
const KINDS = {
  System: { message_provider_orvane_notices: 'Notices about events' },
  Assignment: { message_provider_mod_assign_assign_notification: 'Assignment notifications' },
  Forum: {
    message_provider_mod_forum_posts: 'Subscribed forum posts',
    message_provider_mod_forum_digests: 'Subscribed forum digests',
  },
};

const PROCESSORS = { popup: 'Web', email: 'Email', airnotifier: 'Mobile' };

/** Functions that older sites don't have. There, notifications are messages. */
export const NOTIFICATION_FUNCTIONS: UserFunctions = {
  [GET_NOTIFICATIONS]: (
    { limit, offset }: Sent<AddonNotificationsGetParams>,
    context,
  ): AddonNotificationsGetAnswer => {
    const all = listNotifications(context);

    return {
      notifications: all
        .slice(Number(offset), Number(offset) + Number(limit))
        .map(one => describe(one, context)),
      unreadcount: countUnread(all),
    };
  },
  [COUNT_UNREAD]: (_params, context): number => countUnread(listNotifications(context)),
  [MARK_READ]: ({ notificationid }: { notificationid: string }, context) => {
    markNotificationRead(Number(notificationid), context);

    return null;
  },
  [MARK_ALL_READ]: (_params, context): boolean => {
    listNotifications(context).forEach(({ id }) => markNotificationRead(id, context));

    return true;
  },
  [GET_PREFERENCES]: (_params, context): AddonNotificationsPreferencesAnswer => ({
    preferences: {
      enableall: getPreference(context.state, context.user.id, 'emailstop') !== '1',
      processors: Object.entries(PROCESSORS).map(([name, displayname]) => ({ name, displayname })),
      components: Object.entries(KINDS).map(([displayname, kinds]) => ({
        displayname,
        notifications: Object.entries(kinds).map(([key, name]) =>
          describePreference(
            key,
            name,
            PROCESSORS,
            key.endsWith('assign_notification') ? ['email'] : [],
            context,
          ),
        ),
      })),
    },
  }),
};

/** Sends somebody a notification. The user whose action causes it gets none. */
export function notify(userId: number, told: Told, state: SiteState): void {
  if (userId !== told.from) {
    getList(userId, state).unshift({ ...told, id: state.newId(), created: state.now(), read: 0 });
  }
}

/** Notifications in the form of older sites. */
export function listOldNotifications(
  { read, limitfrom, limitnum }: Sent<AddonMessagesGetMessagesParams>,
  context: UserCallContext,
): AddonMessagesGetMessagesAnswer {
  const { state, user } = context;
  const notifications = listNotifications(context).filter(one => one.read > 0 === (read === '1'));

  return {
    messages: notifications.slice(Number(limitfrom), Number(limitfrom) + Number(limitnum)).map(one => {
      const sender = state.users.find(({ id }) => id === one.from);

      return {
        ...describe(one, context),
        useridto: user.id,
        userfromfullname: sender ? fullName(sender) : '',
        usertofullname: fullName(user),
        text: one.text,
        fullmessageformat: 2,
        fullmessagehtml: '',
        notification: 1,
        contexturl: one.path ? context.root + one.path : null,
        contexturlname: null,
        timeread: one.read,
      };
    }),
    warnings: [],
  };
}

export function markNotificationRead(id: number, context: UserCallContext): void {
  const notification = listNotifications(context).find(one => one.id === id);
  if (notification) {
    notification.read ||= context.state.now();
  }
}

function listNotifications({ state, user }: UserCallContext): SchoolNotification[] {
  return getList(user.id, state);
}

function getList(userId: number, state: SiteState): SchoolNotification[] {
  const all = getAll(state);
  const list =
    all.get(userId) ?? makeNotifications(userId, state.controls.isLarge ? AMOUNTS.notifications : 30);
  all.set(userId, list);

  return list;
}

function countUnread(notifications: SchoolNotification[]): number {
  return notifications.filter(({ read }) => !read).length;
}

function describe(
  { id, from, subject, text, component, path, customdata, icon, created, read }: SchoolNotification,
  { root }: UserCallContext,
): AddonNotificationsSiteNotification {
  return {
    id,
    useridfrom: from,
    subject,
    fullmessage: text,
    smallmessage: text,
    fullmessagehtml: '',
    component,
    contexturl: path ? root + path : null,
    customdata: JSON.stringify(customdata ?? {}),
    iconurl: icon && `${root}/theme/image.php/sea/${icon}/1/icon`,
    timecreated: created,
    timeread: read || null,
  };
}
