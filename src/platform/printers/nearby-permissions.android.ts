/*
 * Asks Android for all the named permissions at once; answers are keyed by full strings such as
 * android.permission.BLUETOOTH_SCAN.
 */
import { PermissionsAndroid, Platform } from 'react-native';
import type { NearbyPermissions } from './nearby-permissions';

export type { NearbyPermission } from './nearby-permissions';

export const nearbyPermissions: NearbyPermissions | null = {
  apiLevel: Number(Platform.Version),
  request: (names) => PermissionsAndroid.requestMultiple(names.map((name) => PermissionsAndroid.PERMISSIONS[name])),
};
