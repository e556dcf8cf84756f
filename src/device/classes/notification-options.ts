import type { CoreLocalNotification, CoreLocalNotificationTrigger } from '../devices/local-notifications';

/** The default options of notifications. Null means "none". */
export const NOTIFICATION_DEFAULTS = {
  actions: [],
  attachments: [],
  autoClear: true,
  badge: null,
  channel: null,
  clock: true,
  color: null,
  data: null,
  defaults: 0,
  foreground: null,
  group: null,
  groupSummary: false,
  icon: null,
  id: 0,
  launch: true,
  led: true,
  lockscreen: true,
  mediaSession: null,
  number: 0,
  priority: 0,
  progressBar: false,
  silent: false,
  smallIcon: 'res://icon',
  sound: true,
  sticky: false,
  summary: null,
  text: '',
  timeoutAfter: false,
  title: '',
  trigger: { type: 'calendar' },
  vibrate: false,
  wakeup: true,
};

const PRIORITIES: Record<string, number> = { min: -2, low: -1, high: 1, max: 2 };

/** Adds the default options that a notification lacks. Changes the notification itself. */
export function mergeWithDefaults(
  notification: CoreLocalNotification,
  defaults: Record<string, any>,
): CoreLocalNotification {
  if (notification.ongoing !== undefined) {
    notification.sticky ??= notification.ongoing;
  }
  if (notification.prio !== undefined) {
    notification.priority ??= notification.prio;
  }
  if (notification.sticky && notification.autoClear !== true) {
    notification.autoClear = false;
  }
  const record = notification as Record<string, any>;
  for (const [key, value] of Object.entries({ ...structuredClone(defaults), ...notification })) {
    if (value === null || value === undefined) {
      delete record[key];
    } else {
      record[key] = value;
    }
  }

  return notification;
}

/** Converts alternative options and value types to the standard ones. Changes the notification itself. */
export function convertProperties(
  notification: CoreLocalNotification,
  defaults: Record<string, any>,
): CoreLocalNotification {
  for (const property of ['id', 'number', 'defaults', 'badge']) {
    if (property in notification) {
      (notification as Record<string, any>)[property] = parseToInt(property, notification, defaults);
    }
  }
  convertPriority(notification);
  convertActions(notification);
  convertTrigger(notification);
  convertProgressBar(notification);

  return notification;
}

function parseToInt(
  property: string,
  notification: CoreLocalNotification,
  defaults: Record<string, any>,
): number {
  const value = parseInt((notification as Record<string, any>)[property], 10);

  return Number.isNaN(value) ? defaults[property] : value;
}

function convertPriority(notification: CoreLocalNotification): void {
  const given = notification.priority ?? 0;
  const priority = typeof given === 'string' ? (PRIORITIES[given] ?? 0) : given;
  if (notification.foreground === undefined) {
    notification.priority = priority;
  } else {
    notification.priority = notification.foreground ? Math.max(priority, 1) : Math.min(priority, 0);
  }
}

function convertActions(notification: CoreLocalNotification): void {
  if (Array.isArray(notification.actions)) {
    notification.actions = notification.actions
      .filter(action => action.id)
      .map(action => ({ ...action, id: String(action.id) }));
  }
}

function convertTrigger(notification: CoreLocalNotification): void {
  const { trigger } = notification;
  if (!trigger) {
    return;
  }
  trigger.type ??= trigger.center ? 'location' : 'calendar';
  if (trigger.type === 'calendar') {
    convertCalendarTrigger(trigger, notification);
  } else {
    trigger.notifyOnEntry = !!trigger.notifyOnEntry;
    trigger.notifyOnExit = trigger.notifyOnExit === true;
    trigger.radius ??= 5;
    trigger.single = !!trigger.single;
  }
  trigger.count ??= trigger.every ? 5 : 1;
  if (trigger.type !== 'calendar' || trigger.at) {
    delete trigger.every;
  }
  for (const key of ['every', 'at', 'firstAt', 'date'] as const) {
    delete notification[key];
  }
}

/** Only `at` is used as the time. */
function convertCalendarTrigger(
  trigger: CoreLocalNotificationTrigger,
  notification: CoreLocalNotification,
): void {
  const keys = ['at', 'firstAt', 'date'];
  const date = getValueFor(trigger, ...keys) ?? getValueFor(notification, ...keys);
  trigger.every ??= notification.every;
  if (date && !trigger.in && !trigger.every) {
    trigger.at = toMilliseconds(date);
  }
  for (const key of ['firstAt', 'before', 'after'] as const) {
    if (trigger[key]) {
      trigger[key] = toMilliseconds(trigger[key]);
    }
  }
}

function toMilliseconds(time: Date | number): number {
  return Math.round(Number(time));
}

function convertProgressBar(notification: CoreLocalNotification): void {
  const { progressBar } = notification;
  if (progressBar === undefined) {
    return;
  }
  const bar = typeof progressBar === 'boolean' ? { enabled: progressBar } : { ...progressBar };
  if (typeof bar.enabled !== 'boolean') {
    bar.enabled = !!(bar.value || bar.maxValue || bar.indeterminate !== null);
  }
  bar.value ??= 0;
  if (bar.enabled && notification.clock === true) {
    notification.clock = 'chronometer';
  }
  notification.progressBar = bar;
}

/** The value of the first key that the object has itself, even if the value is empty. */
function getValueFor(record: object, ...keys: string[]): any {
  const key = keys.find(name => Object.hasOwn(record, name));

  return key && (record as Record<string, any>)[key];
}
