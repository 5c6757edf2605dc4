/*
 * Collects what Expo and React Native know about the device. Each call reads the window anew, so
 * its size is that of the moment.
 */
import * as Device from 'expo-device';
import { Dimensions, Platform } from 'react-native';
import type { DeviceInfo, DeviceType } from './device-info';

export type { DeviceInfo, DeviceType } from './device-info';

/**
 * Expo's own unknown type has no entry, so the lookup falls back to 'unknown'; a null type stays
 * null.
 */
const TYPES: Partial<Record<Device.DeviceType, DeviceType>> = {
  [Device.DeviceType.PHONE]: 'phone',
  [Device.DeviceType.TABLET]: 'tablet',
  [Device.DeviceType.DESKTOP]: 'desktop',
  [Device.DeviceType.TV]: 'tv',
};

export function readDeviceInfo(): DeviceInfo {
  return {
    os: Platform.OS,
    osName: Device.osName,
    osVersion: Device.osVersion ?? String(Platform.Version),
    deviceType: Device.deviceType === null ? null : (TYPES[Device.deviceType] ?? 'unknown'),
    brand: Device.brand,
    modelName: Device.modelName ?? Device.modelId ?? null,
    deviceName: Device.deviceName,
    isPhysicalDevice: Device.isDevice,
    window: Dimensions.get('window'),
    userAgentBrief: null,
  };
}
