import { getDeviceIdentity } from '@/lib/access/device-utils';
import { getCachedNetworkStatus, subscribeToNetworkStatus } from '@/lib/network';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { registerCurrentDevice } from './registry';

/**
 * A device is named before anybody has signed in, and no other call carries that name: so each outlet that it opens is
 * told, or its owner would not know which row to block. The returned function ends that.
 */
export function announceDeviceName(): () => void {
  const told = new Map<string, string>();
  let reachable: string | null = null;

  async function tell(storeId: string): Promise<void> {
    const { label } = await getDeviceIdentity();
    if (!label || told.get(storeId) === label) return;
    await registerCurrentDevice(storeId);
    told.set(storeId, label);
  }

  function follow(): void {
    const session = useAuthStore.getState();
    const before = reachable;
    reachable = session.authMode === 'online' && getCachedNetworkStatus().isOnline ? openStoreIdOf(session) : null;
    if (reachable && reachable !== before) {
      tell(reachable).catch((error) => console.warn('[DeviceService] The outlet was not told the name', error));
    }
  }

  const stops = [useAuthStore.subscribe(follow), subscribeToNetworkStatus(follow)];
  follow();
  return () => {
    for (const stop of stops) stop();
  };
}
