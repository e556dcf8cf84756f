/** The site's functions for the devices that receive its push messages. */

// These names are assumptions that haven't been checked with a real site. So are the parameters of the second one. The
// answers aren't used.
export const ADD_DEVICE = 'core_user_add_user_device';
export const REMOVE_DEVICE = 'core_user_remove_user_device';

/** The data of a device on the site. */
export interface CorePushNotificationsRegisterData {
  /** The id of the app's edition. */
  appid: string;
  /** The manufacturer; empty if unknown. */
  name: string;
  model: string;
  /** For example "Android-fcm". */
  platform: string;
  /** The version of the operating system. */
  version: string;
  /** The id of the device for push services. */
  pushid: string;
  /** The device's own id, independent of push services. */
  uuid: string;
}

export type CorePushNotificationsUnregisterData = Pick<CorePushNotificationsRegisterData, 'appid' | 'uuid'>;
