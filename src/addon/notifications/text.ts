import type { AddonNotificationsNotificationData } from './providers/notifications';

/** What a notification says, without the lines that mails draw between their parts. Still plain text. */
export function getText({ mobiletext }: AddonNotificationsNotificationData): string {
  return mobiletext.replace(/-{4,}/g, '');
}
