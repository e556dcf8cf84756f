import type { CoreWSWarning } from '@providers/site-functions';

/** What the app and a site say to each other about the devices that get push messages. */

export const GET_USER_DEVICES = 'message_airnotifier_get_user_devices';
export const ENABLE_DEVICE = 'message_airnotifier_enable_device';

export interface AddonMessageOutputAirnotifierGetDevicesParams {
  /** The edition of the app. */
  appid: string;
}

export interface AddonMessageOutputAirnotifierGetDevicesAnswer {
  devices: AddonMessageOutputAirnotifierSiteDevice[];
  warnings?: CoreWSWarning[];
}

export interface AddonMessageOutputAirnotifierSiteDevice {
  id: number;
  /** How push services know the device. */
  pushid: string;
  model: string;
  /** Whether it gets messages. */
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
