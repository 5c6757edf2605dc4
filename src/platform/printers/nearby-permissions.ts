export type NearbyPermission =
  'ACCESS_FINE_LOCATION' | 'ACCESS_COARSE_LOCATION' | 'BLUETOOTH_SCAN' | 'BLUETOOTH_CONNECT';

export interface NearbyPermissions {
  apiLevel: number;
  /** The system's answers, such as "granted", by permission. */
  request(names: readonly NearbyPermission[]): Promise<Record<string, string>>;
}

/** Only Android wants to be asked before a search for devices nearby. */
export const nearbyPermissions: NearbyPermissions | null = null;
