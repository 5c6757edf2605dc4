/*
 * Decides whether a push token may be fetched, readies the platform for pushes, and delivers the
 * token to the server. A refusal comes back as false, whereas a failed delivery is thrown, so that
 * the caller doesn't take the token for registered.
 */
import { BACKGROUND_NOTIFICATION_TASK } from '@/constants/background-tasks';
import { PUSH_PROJECT_ID } from '@/constants/deployment';
import { DeviceLabelRequiredError } from '@/lib/access/device-utils';
import { isNotFound } from '@/lib/api/api-error';
import { type PushChannel, pushPlatform } from '@/platform/app/push';
import { deviceService } from '@/services/access/devices';

const vibrationPattern = [0, 250, 250, 250];
const CHANNELS: readonly PushChannel[] = [
  { id: 'default', name: 'Default', vibrationPattern, lightColor: '#FF231F7C' },
  { id: 'sync-notifications', name: 'Sync Notifications', vibrationPattern, lightColor: '#1F7AED' },
];

/** Asks the person where that is needed, and logs why not. */
export async function mayGetToken(): Promise<boolean> {
  // The order spares the person a needless question: permission is asked for only on a device that
  // can receive pushes and doesn't have it yet.
  if (!pushPlatform.canReceive) {
    console.log('[PushService] Push notifications only work on physical devices');
  } else if (!(await pushPlatform.hasPermission()) && !(await pushPlatform.askPermission())) {
    console.log('[PushService] Permission not granted');
  } else if (!PUSH_PROJECT_ID) {
    console.warn('[PushService] No push project id is configured');
  } else {
    return true;
  }
  return false;
}

export async function prepareForPushes(): Promise<void> {
  // A task that can't be registered is only logged, so the channels are still set and the token
  // remains usable.
  await pushPlatform
    .registerTask(BACKGROUND_NOTIFICATION_TASK)
    .catch((error) => console.warn('[PushService] Failed to register background notification task:', error));
  for (const channel of CHANNELS) await pushPlatform.setChannel(channel);
}

/** An outlet that doesn't know the device yet is told of it, once. */
export async function sendToken(storeId: string, deviceId: string, token: string): Promise<void> {
  try {
    // `await` keeps a rejection inside this `try`. With a plain `return` a not-found error would
    // go straight to the caller, and the retry below would never run.
    return await deviceService.savePushToken(storeId, deviceId, token);
  } catch (error) {
    if (!isNotFound(error)) throw error;
  }
  console.log('[PushService] Device not found for push-token; attempting device register then retry');
  try {
    await deviceService.registerCurrentDevice(storeId);
    await deviceService.savePushToken(storeId, deviceId, token);
  } catch (error) {
    // A missing label isn't logged as a warning, as the person may simply not have named the
    // device yet. Either way the error goes on, and `registerWithServer` returns false.
    if (error instanceof DeviceLabelRequiredError)
      console.log('[PushService] Retry after device register skipped: device label required');
    else console.warn('[PushService] Retry after device register failed:', error);
    throw error;
  }
}
