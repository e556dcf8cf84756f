import {
  AddonMessageOutputAirnotifierEnableDeviceAnswer,
  AddonMessageOutputAirnotifierEnableDeviceParams,
  AddonMessageOutputAirnotifierGetDevicesAnswer,
  AddonMessageOutputAirnotifierGetDevicesParams,
  AddonMessageOutputAirnotifierSiteDevice,
  ENABLE_DEVICE,
  GET_USER_DEVICES,
} from '../../src/addon/messageoutput/airnotifier/site-functions';
import {
  ADD_DEVICE,
  CorePushNotificationsRegisterData,
  CorePushNotificationsUnregisterData,
  REMOVE_DEVICE,
} from '../../src/core/pushnotifications/site-functions';
import { Sent, UserFunctions } from '../call';
import { featureState } from '../state';

interface Device extends CorePushNotificationsRegisterData {
  id: number;
  userId: number;
  enable: boolean;
}

/** The devices that get push messages. */
const getDevices = featureState((): Device[] => []);

export const PUSH_FUNCTIONS: UserFunctions = {
  [ADD_DEVICE]: (data: CorePushNotificationsRegisterData, { state, user }): { warnings: [] } => {
    const known = findDevice(getDevices(state), user.id, data);
    if (known) {
      Object.assign(known, pick(data));
    } else {
      getDevices(state).push({ ...pick(data), id: state.newId(), userId: user.id, enable: true });
    }

    return { warnings: [] };
  },
  [REMOVE_DEVICE]: (key: CorePushNotificationsUnregisterData, { state, user }): { removed: boolean } => {
    const devices = getDevices(state);
    const known = findDevice(devices, user.id, key);
    if (known) {
      devices.splice(devices.indexOf(known), 1);
    }

    return { removed: !!known };
  },
  [GET_USER_DEVICES]: (
    { appid }: AddonMessageOutputAirnotifierGetDevicesParams,
    { state, user },
  ): AddonMessageOutputAirnotifierGetDevicesAnswer => ({
    devices: getDevices(state)
      .filter(device => device.userId === user.id && device.appid === appid)
      .map(({ id, pushid, model, enable }): AddonMessageOutputAirnotifierSiteDevice => ({
        id,
        pushid,
        model,
        enable,
      })),
    warnings: [],
  }),
  [ENABLE_DEVICE]: (
    { deviceid, enable }: Sent<AddonMessageOutputAirnotifierEnableDeviceParams>,
    { state, user },
  ): AddonMessageOutputAirnotifierEnableDeviceAnswer => {
    const device = getDevices(state).find(({ id, userId }) => id === Number(deviceid) && userId === user.id);
    if (!device) {
      return {
        success: false,
        warnings: [{ warningcode: 'invaliddevice', message: 'This device is not registered any more.' }],
      };
    }
    device.enable = enable === '1';

    return { success: true, warnings: [] };
  },
};

function findDevice(
  devices: Device[],
  userId: number,
  { appid, uuid }: CorePushNotificationsUnregisterData,
): Device | undefined {
  return devices.find(one => one.userId === userId && one.appid === appid && one.uuid === uuid);
}

/** Leaves out the parameters that are sent with every call. */
function pick({
  appid,
  name,
  model,
  platform,
  version,
  pushid,
  uuid,
}: CorePushNotificationsRegisterData): CorePushNotificationsRegisterData {
  return { appid, name, model, platform, version, pushid, uuid };
}
