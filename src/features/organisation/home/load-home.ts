import { isSqliteBusyError } from '@/db/db-turn';
import { unbrickLocalSqlite } from '@/db/faults/unbrick-local-sqlite';
import { secureStorage } from '@/lib/access/secure-storage';
import { delay } from '@/lib/dates/time';
import {
  type MerchantMembership,
  type PostLoginDestination,
  pickOrganisation,
  resolvePostLoginDestination,
} from '@/lib/landing/post-login';
import { workspaceModeForMemberRole } from '@/lib/session/workspace-mode';
import { filledText } from '@/lib/values/server-row';
import { filterStoresByDeviceAllowlist, getLocalDeviceAllowlist } from '@/services/access/auth/device-allowlist';
import { persistActiveMerchantId, readPersistedActiveMerchantId } from '@/services/access/merchants/active-merchant';
import type { HubOutlet, MerchantRecord } from '@/services/access/merchants/merchant-records';
import { listMyMerchants } from '@/services/access/merchants/my-merchants';
import {
  destinationHref,
  type EntryRouter,
  enterOnlyOutlet,
  enterOutletAndNavigate,
  hydrateHubOutlets,
  loadMembershipStores,
} from '@/services/session/outlet-entry';
import { useAuthStore } from '@/stores/auth-store';

const ATTEMPTS = 3;
const BACK_OFF_MS = 350;
const BUSY = 'This device is still finishing a save. Tap Retry — your outlets are on the server.';

export interface MerchantHome {
  outlets: HubOutlet[];
  merchant: MerchantRecord | null;
  merchantId: string | null;
  /** The one that the person last had open on this device. */
  lastStoreId: string | null;
  /** The server is slow, and the device's list stands in for its own. */
  isFromDevice: boolean;
}

export interface HomeVisit {
  router: EntryRouter;
  /** The organisation that the address names. */
  merchantId?: string | null;
  onProgress: (text: string) => void;
  signal: AbortSignal;
  /** On the way in. Later readings would send somebody to and fro. */
  mayLeadElsewhere: boolean;
  /** The server's list of outlets came after all. */
  onServerList?: () => void;
}

/** What the home shows; null when the person belongs elsewhere, and is on the way there. */
export async function loadHome(visit: HomeVisit): Promise<MerchantHome | null> {
  for (let attempt = 1; ; attempt += 1) {
    visit.onProgress(
      attempt === 1 ? 'Loading your stores…' : `Still loading your stores… (retry ${attempt}/${ATTEMPTS})`,
    );
    try {
      return await loadOnce(visit);
    } catch (error) {
      if (visit.signal.aborted) return null;
      console.warn('[MerchantHome] bootstrap failed', attempt, error);
      if (!isSqliteBusyError(error))
        throw new Error((error instanceof Error && error.message) || 'Could not load account');
      if (attempt === ATTEMPTS) throw new Error(BUSY);
      await unbrickLocalSqlite(`hub-bootstrap-${attempt}`).catch((failure) => {
        console.warn('[MerchantHome] unbrick failed', failure);
      });
      await delay(BACK_OFF_MS * attempt ** 2);
    }
  }
}

async function loadOnce(visit: HomeVisit): Promise<MerchantHome | null> {
  const { user, authMode } = useAuthStore.getState();
  let isFromDevice = false;
  const memberships = await loadMembershipStores({
    authMode,
    later: visit.onServerList,
    onMeanwhile: () => {
      isFromDevice = true;
    },
  });
  const allowlist = getLocalDeviceAllowlist();
  const stores = filterStoresByDeviceAllowlist(memberships, allowlist);
  const merchants = memberships.length === 0 ? await listEmployers() : [];
  if (visit.signal.aborted) return null;
  const destination = resolvePostLoginDestination(memberships, allowlist, merchants);
  // The device may not know who administers the organisation, and would send them to a till.
  if (visit.mayLeadElsewhere && !isFromDevice && (await leadElsewhere(destination, visit))) return null;
  if (stores.length === 0) return { outlets: [], merchant: null, merchantId: null, lastStoreId: null, isFromDevice };

  const openId = useAuthStore.getState().selectedStore?.merchant_id;
  const merchantId = pickOrganisation(stores, visit.merchantId || openId, await readPersistedActiveMerchantId());
  if (merchantId) await persistActiveMerchantId(merchantId);
  const [{ data }, lastStoreId] = await Promise.all([
    hydrateHubOutlets(stores, { merchantId }),
    secureStorage.getCurrentStoreIdForUser(user?.id),
  ]);
  return { ...data, merchantId, lastStoreId, isFromDevice };
}

async function listEmployers(): Promise<MerchantMembership[]> {
  // Whoever has an outlet here goes on to it, with or without this list.
  const merchants = await listMyMerchants().catch(() => []);
  return merchants.map(({ id, name, is_owner, member_role_key }) => ({
    id: String(id),
    name: filledText(name) ?? '',
    isOwner: is_owner === true,
    memberRoleKey: filledText(member_role_key),
  }));
}

/** Whoever runs no organisation goes on to their work. With an outlet open they came here on purpose. */
async function leadElsewhere(destination: PostLoginDestination, { router, onProgress }: HomeVisit): Promise<boolean> {
  if (destination.type === 'waiting-room' || destination.type === 'outlet-picker') {
    router.replace(destinationHref(destination));
    return true;
  }
  const { user, authMode, selectedStore } = useAuthStore.getState();
  if (destination.type !== 'auto-enter' || selectedStore) return false;
  const outlet = (await loadMembershipStores({ authMode })).find(({ id }) => id === destination.storeId);
  onProgress('Opening outlet…');
  await enterOnlyOutlet(destination.storeId, () =>
    enterOutletAndNavigate({
      storeId: destination.storeId,
      storeName: outlet?.name,
      userId: user?.id,
      memberRole: outlet?.role,
      workspaceMode: workspaceModeForMemberRole(outlet?.role),
      router,
      onProgress: ({ message }) => onProgress(message),
    }),
  );
  return true;
}
