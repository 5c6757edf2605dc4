import * as Device from 'expo-device';
import { DeviceEventEmitter, NativeModules, PermissionsAndroid, Platform } from 'react-native';
import type { NearbyPermissions, Terminal } from './terminal';

export type { ClassicDevice, DevicePrinterModule, NearbyPermission, TerminalIdentity } from './terminal';

const androidPermissions: NearbyPermissions = {
  apiLevel: Number(Platform.Version),
  request: (names) => PermissionsAndroid.requestMultiple(names.map((name) => PermissionsAndroid.PERMISSIONS[name])),
};

export const terminal: Terminal = {
  identity: {
    brand: Device.brand,
    manufacturer: Device.manufacturer,
    modelName: Device.modelName,
    modelId: Device.modelId,
  },
  printer: NativeModules.DevicePrinterModule ?? null,
  display: NativeModules.CustomerDisplay ?? null,
  permissions: Platform.OS === 'android' ? androidPermissions : null,
  onClassicDeviceFound: (listener) => DeviceEventEmitter.addListener('DevicePrinter_DeviceFound', listener),
  onDisplayUnavailable: (listener) => DeviceEventEmitter.addListener('CustomerDisplayUnavailable', listener),
};
