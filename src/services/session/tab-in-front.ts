import { secureStorage, USER_CURRENT_STORE_ID_PREFIX } from '@/lib/access/secure-storage';
import { hasFocus, subscribeToFocus } from '@/platform/app/app-state';
import { requestSync } from '@/services/local-write/sync-calls';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import { openStoreIdOf } from '@/stores/session-state';
import { persistOpenStoreId } from './open-outlet';
import { sendChangesOf } from './outlet-entry/leaving';

/**
 * Each tab may show another outlet, but the device has one open outlet, and sync sends and fetches for that one alone. So
 * it follows the person from tab to tab.
 */
export function followTabInFront(): () => void {
  const follow = () => {
    workAtOwnOutlet().catch((error) => console.warn('[AuthStore] The outlet of this tab was not opened again', error));
  };
  // On a slow line an outlet finishes opening in a tab that the person has left for this one.
  const onStorage = ({ key }: StorageEvent) => {
    if (key?.includes(USER_CURRENT_STORE_ID_PREFIX) && hasFocus()) follow();
  };
  globalThis.addEventListener?.('storage', onStorage);
  const stop = subscribeToFocus(follow);
  return () => {
    globalThis.removeEventListener?.('storage', onStorage);
    stop();
  };
}

export async function workAtOwnOutlet(): Promise<void> {
  const ownId = await outletOpenOnlyHere();
  if (!ownId) return;
  // What the other tab has just sold would wait until somebody turns to it again.
  const otherId = await secureStorage.getCurrentStoreId();
  if (otherId) await sendChangesOf(otherId);
  if (!hasFocus() || (await outletOpenOnlyHere()) !== ownId) return;
  await persistOpenStoreId(ownId);
  requestSync();
  // A window beside this one may be the tab that syncs for all.
  localDataEvents.emit({ source: 'local-write', reason: 'outlet-in-front', tables: [] });
}

/** This tab's outlet, where another tab of the same person has opened one since. */
async function outletOpenOnlyHere(): Promise<string | null> {
  const state = useAuthStore.getState();
  const ownId = state.isAuthenticated ? openStoreIdOf(state) : null;
  const [openId, userId] = await Promise.all([secureStorage.getCurrentStoreId(), secureStorage.getUserId()]);
  return openId && openId !== ownId && userId === state.user?.id ? ownId : null;
}
