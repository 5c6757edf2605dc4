import { isDevice } from 'expo-device';
import { type Permission, PermissionsAndroid, Platform } from 'react-native';
import { type ImagePermission, imagePicker } from '../camera/image-picker';
import { mayReadPosition } from '../location';
import type { AppPermission, AppPermissions } from './app-permissions';

export type { AppPermission, AppPermissions, Rationale } from './app-permissions';

/** From these releases on the system asks for notifications, and for devices nearby apart from the location. */
const ASKS_FOR_NOTIFICATIONS = 33;
const ASKS_FOR_NEARBY_DEVICES = 31;

const { PERMISSIONS, check, request, requestMultiple } = PermissionsAndroid;
const apiLevel = Number(Platform.Version);

const HELD: AppPermission = { read: async () => 'granted', request: async () => 'granted' };

/** Several permissions that are worth nothing alone are asked for in one prompt. */
function androidPermission(...names: [Permission, ...Permission[]]): AppPermission {
  return {
    async read() {
      const held = await Promise.all(names.map((name) => check(name)));
      return held.every(Boolean) ? 'granted' : 'denied';
    },
    async request(rationale) {
      if (names.length === 1) return request(names[0], rationale);
      const answers = Object.values(await requestMultiple(names));
      return answers.find((answer) => answer !== 'granted') ?? 'granted';
    },
  };
}

const imagePermission = ({ get, request }: ImagePermission): AppPermission => ({
  read: async () => (await get()).status,
  request: async () => (await request()).status,
});

/** By the module that reads it: Android 12 ignores who asks for the exact position alone. An approximate one will do. */
const locationPermission = async (ask: boolean) => ((await mayReadPosition({ ask })) ? 'granted' : 'denied');
const location: AppPermission = {
  read: () => locationPermission(false),
  request: () => locationPermission(true),
};
const exactLocation = androidPermission(PERMISSIONS.ACCESS_FINE_LOCATION);
const nearbyDevices = androidPermission(PERMISSIONS.BLUETOOTH_SCAN, PERMISSIONS.BLUETOOTH_CONNECT);

export const appPermissions: AppPermissions = {
  // An emulator gets no messages.
  notifications:
    isDevice && apiLevel >= ASKS_FOR_NOTIFICATIONS ? androidPermission(PERMISSIONS.POST_NOTIFICATIONS) : HELD,
  camera: imagePermission(imagePicker.camera),
  mediaLibrary: imagePermission(imagePicker.mediaLibrary),
  bluetooth: apiLevel >= ASKS_FOR_NEARBY_DEVICES ? nearbyDevices : exactLocation,
  location,
  bluetoothNeedsLocation: apiLevel < ASKS_FOR_NEARBY_DEVICES,
};
