import type { DeviceAuthStatus } from '@/lib/device-access';
import { messageOr } from '@/lib/error-message';
import { authService } from '@/services/auth';
import { clearDeviceSyncPause } from '@/services/background-sync/device-pause';
import { useAuthStore } from '@/stores/auth-store';
import { actionStarted } from '@/stores/session-state';

export async function checkDeviceAuth(storeId: string): Promise<void> {
  await run('Failed to check device authorization', async () => {
    const { isAuthorized, requiresCode, requiresReclaim, isExempt, policyActive, reason, status } =
      await authService.checkDeviceAuthorization(storeId);
    if (isAuthorized) clearDeviceSyncPause();
    const deviceAuthStatus: DeviceAuthStatus = {
      isAuthorized,
      requiresCode,
      requiresReclaim,
      isExempt,
      policyActive,
      reason,
      status,
    };
    useAuthStore.setState({ deviceAuthStatus, isLoading: false });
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

async function run(fallbackMessage: string, action: () => Promise<void>): Promise<void> {
  useAuthStore.setState(actionStarted);
  try {
    await action();
  } catch (error) {
    useAuthStore.setState({ isLoading: false, error: messageOr(error, fallbackMessage) });
    throw error;
  }
}
