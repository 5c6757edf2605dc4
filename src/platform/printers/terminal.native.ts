/*
 * Fills the terminal contract on a device: the identity is read once, as the module loads, and a
 * native module that the build lacks becomes null.
 */
import * as Device from 'expo-device';
import { DeviceEventEmitter, NativeModules } from 'react-native';
import type { Terminal } from './terminal';

export type { ClassicDevice, DevicePrinterModule, TerminalIdentity } from './terminal';

export const terminal: Terminal = {
  identity: {
    brand: Device.brand,
    manufacturer: Device.manufacturer,
    modelName: Device.modelName,
    modelId: Device.modelId,
  },
  printer: NativeModules.DevicePrinterModule ?? null,
  display: NativeModules.CustomerDisplay ?? null,
  // The subscription goes back to the caller, whose `remove()` ends it.
  onClassicDeviceFound: (listener) => DeviceEventEmitter.addListener('DevicePrinter_DeviceFound', listener),
  onDisplayUnavailable: (listener) => DeviceEventEmitter.addListener('CustomerDisplayUnavailable', listener),
};
