import type { AddonNotificationsNotificationData } from './providers/notifications';

/** The text of a notification, without the separator lines of e-mails. Still plain text. */
export function getText({ mobiletext }: AddonNotificationsNotificationData): string {
  return mobiletext.replace(/-{4,}/g, '');
}
