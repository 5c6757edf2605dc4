import { withTimeoutOr } from '@/db/with-timeout';
import { serverOrDevice } from '@/lib/async/server-or-device';
import { pickOrganisation, type StoreMembershipSummary, toStoreMembershipSummaries } from '@/lib/landing/post-login';
import { isOnline } from '@/lib/network';
import { authService } from '@/services/access/auth';
import { filterStoresByDeviceAllowlist, getLocalDeviceAllowlist } from '@/services/access/auth/device-allowlist';
import { persistActiveMerchantId, readPersistedActiveMerchantId } from '@/services/access/merchants/active-merchant';
import { storeService } from '@/services/sync/store';
import type { AuthMode } from '@/stores/session-state';

const CACHE_READ_MS = 2500;

/**
 * The outlets that the person belongs to: the server's list, or what this device has while that can't be had. With a line
 * `onMeanwhile` hears of that, and `later` gets the server's when it comes after all.
 */
export async function loadMembershipStores({
  authMode,
  later,
  onMeanwhile,
  dependencies: {
    isOnline: canAskServer = isOnline,
    loadRemote = authService.getUserStores,
    loadCached = storeService.listCachedStores,
  } = {},
}: {
  authMode?: AuthMode | null;
  later?: (stores: StoreMembershipSummary[]) => void;
  onMeanwhile?: () => void;
  dependencies?: {
    isOnline?: () => Promise<boolean>;
    loadRemote?: () => Promise<readonly unknown[]>;
    loadCached?: () => Promise<readonly unknown[]>;
  };
} = {}): Promise<StoreMembershipSummary[]> {
  const readCached = async () => toStoreMembershipSummaries(await withTimeoutOr(loadCached(), CACHE_READ_MS, []));
  if (authMode === 'offline' || !(await canAskServer())) return readCached();
  const known = async () => {
    const cached = await readCached();
    // Right after a sign-in one outlet is here by its name alone, and the others aren't yet.
    if (!cached.some(({ merchantId }) => merchantId)) return null;
    onMeanwhile?.();
    return cached;
  };
  return serverOrDevice(loadRemote().then(toStoreMembershipSummaries), known, later);
}

/** For whoever has no outlet open. */
export async function resolveActiveMerchantId(authMode?: AuthMode | null): Promise<string | null> {
  try {
    const persisted = await readPersistedActiveMerchantId();
    const merchantId = pickOrganisation(await loadMembershipStores({ authMode }), null, persisted);
    if (merchantId) await persistActiveMerchantId(merchantId);
    return merchantId;
  } catch {
    return null;
  }
}

/** What the Control Centre's navigation depends on. Never fails. */
export async function loadMerchantChromeHints(): Promise<{ outletCount: number }> {
  const stores = await loadMembershipStores().catch(() => []);
  return { outletCount: filterStoresByDeviceAllowlist(stores, getLocalDeviceAllowlist()).length };
}
