/*
 * Answers two questions that come before Bluetooth work: may the app use it, and is the adapter
 * on. Both functions log a failure of the platform calls and answer false, so a caller can't tell
 * a refusal or a switched-off adapter from an error.
 */
import { delay } from '@/lib/dates/time';
import { bleCentral } from '@/platform/printers/ble-central';
import { type NearbyPermission, nearbyPermissions as permissions } from '@/platform/printers/nearby-permissions';
import { PERMISSION_COPY, showAndroidPermissionRecoveryIfBlocked } from '@/services/documents/permission-recovery';

/** From this release on, Android asks for devices nearby apart from the location. */
const ASKS_FOR_NEARBY_DEVICES = 31;
const STATE_WAIT_MS = 5000;
const STATE_POLL_MS = 250;

const LOCATION: NearbyPermission[] = ['ACCESS_FINE_LOCATION', 'ACCESS_COARSE_LOCATION'];
const NEARBY: NearbyPermission[] = ['BLUETOOTH_SCAN', 'BLUETOOTH_CONNECT'];

/** What a search for printers needs. */
export async function requestBluetoothPermissions(): Promise<boolean> {
  if (!permissions) return true;
  try {
    const isOld = permissions.apiLevel < ASKS_FOR_NEARBY_DEVICES;
    const answers = await permissions.request(isOld ? LOCATION : NEARBY);
    const granted = Object.values(answers).map((answer) => answer === 'granted');
    // Before release 31 one of the two location grants is enough, so coarse granted with fine
    // refused passes. From 31 on a single refusal fails.
    if (isOld ? granted.includes(true) : !granted.includes(false)) return true;
    showAndroidPermissionRecoveryIfBlocked(answers, isOld ? PERMISSION_COPY.location : PERMISSION_COPY.bluetooth);
  } catch (error) {
    console.error('[Discovery] Permission request failed:', error);
  }
  return false;
}

/** Just after the start the adapter doesn't know yet. */
export async function isBluetoothEnabled(): Promise<boolean> {
  try {
    // Reads at 0, 250 and so on up to 5000 ms waited: at most 21 reads before giving up with
    // false. Without a central the loop doesn't run.
    for (let waited = 0; bleCentral && waited <= STATE_WAIT_MS; waited += STATE_POLL_MS) {
      const state = await bleCentral.state();
      if (state !== 'unknown') return state === 'on';
      await delay(STATE_POLL_MS);
    }
  } catch (error) {
    console.error('[BLEService] Could not read the Bluetooth state:', error);
  }
  return false;
}
