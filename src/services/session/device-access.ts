/*
 * Finds out through the auth service whether this device may work at an outlet, and keeps the
 * answer in the auth store. A question can be put ahead of time; the next check takes that pending
 * answer if it fits, or else asks anew. Both the check and the authorization go through one
 * wrapper that marks the start, records an error and passes it on.
 */
import type { DeviceAuthStatus } from '@/lib/access/device-access';
import { messageOr } from '@/lib/values/error-message';
import { authService } from '@/services/access/auth';
import { clearDeviceSyncPause } from '@/services/sync/background-sync/device-pause';
import { useAuthStore } from '@/stores/auth-store';
import { actionStarted } from '@/stores/session-state';

type DeviceAnswer = ReturnType<typeof authService.checkDeviceAuthorization>;

/** After that the device may have been blocked. */
const AHEAD_MS = 15_000;

let askedAhead: { storeId: string; atMs: number; answer: DeviceAnswer } | null = null;

/** Asks while something else is on its way that the person waits for: on a slow line each answer takes seconds. */
export function askAheadAboutDevice(storeId: string): void {
  const answer = authService.checkDeviceAuthorization(storeId);
  // Nobody may ever take up this answer, and its failure would then count as an unhandled
  // rejection. The stored promise still rejects for whoever awaits it.
  answer.catch(() => {});
  askedAhead = { storeId, atMs: Date.now(), answer };
}

function askAboutDevice(storeId: string): DeviceAnswer {
  const ahead = askedAhead;
  // Taken out even when it doesn't fit, so an answer serves one check at most.
  askedAhead = null;
  // Asked 14,999 ms ago it still serves, at 15,000 ms it doesn't. The absolute value also turns it
  // down when the clock was set back that far.
  const isUsable = ahead?.storeId === storeId && Math.abs(Date.now() - ahead.atMs) < AHEAD_MS;
  return isUsable ? ahead.answer : authService.checkDeviceAuthorization(storeId);
}

let latestCheck = 0;

/** The session keeps the answer about the latest outlet. One that comes late says nothing about that. */
export function checkDeviceAuth(storeId: string): Promise<DeviceAuthStatus> {
  latestCheck += 1;
  const check = latestCheck;
  return run('Failed to check device authorization', async () => {
    const { isAuthorized, requiresCode, requiresReclaim, isExempt, policyActive, reason, status } =
      await askAboutDevice(storeId);
    const deviceAuthStatus: DeviceAuthStatus = {
      storeId,
      isAuthorized,
      requiresCode,
      requiresReclaim,
      isExempt,
      policyActive,
      reason,
      status,
    };
    // If check 1 answers after check 2 has begun, 1 differs from 2: its caller still gets the
    // status, but the session stays untouched.
    if (check === latestCheck) {
      if (isAuthorized) clearDeviceSyncPause();
      useAuthStore.setState({ deviceAuthStatus, isLoading: false });
    }
    return deviceAuthStatus;
  });
}

export async function authorizeDevice(storeId: string, code: string): Promise<void> {
  await run('Device authorization failed', async () => {
    await authService.authorizeDevice(storeId, code);
    clearDeviceSyncPause();
    useAuthStore.setState({
      deviceAuthStatus: { isAuthorized: true, requiresCode: false, requiresReclaim: false },
      currentStoreId: storeId,
      isLoading: false,
    });
  });
}

async function run<T>(fallbackMessage: string, action: () => Promise<T>): Promise<T> {
  useAuthStore.setState(actionStarted);
  try {
    return await action();
  } catch (error) {
    useAuthStore.setState({ isLoading: false, error: messageOr(error, fallbackMessage) });
    throw error;
  }
}
