import type { CoreWSWarning } from '@providers/site-functions';

/** The site's functions for devices that get push messages. */

export const GET_USER_DEVICES = 'message_airnotifier_get_user_devices';
export const ENABLE_DEVICE = 'message_airnotifier_enable_device';

export interface AddonMessageOutputAirnotifierGetDevicesParams {
  /** The id of the edition of the app. */
  appid: string;
}

export interface AddonMessageOutputAirnotifierGetDevicesAnswer {
  devices: AddonMessageOutputAirnotifierSiteDevice[];
  warnings?: CoreWSWarning[];
}

export interface AddonMessageOutputAirnotifierSiteDevice {
  id: number;
  /** The id of the device for push services. */
  pushid: string;
  model: string;
  /** Whether it gets push messages. */
  enable: boolean | number;
}

export interface AddonMessageOutputAirnotifierEnableDeviceParams {
  deviceid: number;
  enable: 0 | 1;
}

export interface AddonMessageOutputAirnotifierEnableDeviceAnswer {
  success: boolean;
  warnings?: CoreWSWarning[];
}
