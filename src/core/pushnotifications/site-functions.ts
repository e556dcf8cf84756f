/** What the app and a site say to each other about the devices that get the site's messages. */

// These names are chosen, and not verified with a site. So are the parameters of the second one. Nothing is read from
// the answers.
export const ADD_DEVICE = 'core_user_add_user_device';
export const REMOVE_DEVICE = 'core_user_remove_user_device';

/** A device as a site knows it. */
export interface CorePushNotificationsRegisterData {
  /** The edition of the app. */
  appid: string;
  /** The maker; empty when the device doesn't tell. */
  name: string;
  model: string;
  /** Such as "Android-fcm". */
  platform: string;
  /** The version of the operating system. */
  version: string;
  /** How push services know the device. */
  pushid: string;
  /** How the device knows itself, whatever push services call it. */
  uuid: string;
}

export type CorePushNotificationsUnregisterData = Pick<CorePushNotificationsRegisterData, 'appid' | 'uuid'>;
