import { getLocalDb } from '@/db';
import type { StoreRow } from '@/db/schema/rows';
import { secureStorage } from '@/lib/access/secure-storage';
import { normalizeStoreTargets } from '@/lib/settings/store-audience';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { readMemberStanding } from '@/services/access/membership';
import { getBootstrapMetadata } from '@/services/sync/store/stamps';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import {
  NO_OUTLET,
  type OpenOutlet,
  type SelectedStore,
  storeChosen,
  storeIdChosen,
  withOutletId,
} from '@/stores/session-state';

export function setCurrentStore(storeId: string | null): void {
  if (storeId) persistInBackground(storeId, '[AuthStore] Failed to persist current store');
  useAuthStore.setState((state) => storeIdChosen(state, storeId));
}

export function setSelectedStore(store: SelectedStore | null): void {
  useAuthStore.setState((state) => storeChosen(state, store));
  if (store?.id) persistInBackground(store.id, '[AuthStore] Failed to persist selected store');
}

/** Receipts print the outlet's name, address and tax from the session: what others change there has to reach it. */
export function followOpenOutlet(): () => void {
  return localDataEvents.subscribe(({ tables }) => {
    if (tables.includes('stores')) void refreshOpenOutlet();
  });
}

async function refreshOpenOutlet(): Promise<void> {
  const openId = useAuthStore.getState().selectedStore?.id;
  const row = openId ? await readLocalStore(openId) : null;
  const { selectedStore } = useAuthStore.getState();
  if (!row || selectedStore?.id !== row.id) return;
  const changed = { ...selectedStore, ...row };
  if (JSON.stringify(changed) !== JSON.stringify(selectedStore)) useAuthStore.setState({ selectedStore: changed });
}

/** Nobody works in an outlet any more, nor at the next start. */
export async function closeOpenOutlet(): Promise<void> {
  useAuthStore.setState({ selectedStore: null, currentStoreId: null });
  await secureStorage.clearCurrentStoreId();
}

/** Takes an outlet that may not be worked in off this device's list, so that no start opens it by itself. */
export async function closeForbiddenOutlet(storeId: string): Promise<void> {
  const { selectedStore, currentStoreId, cachedStoreIds, user } = useAuthStore.getState();
  useAuthStore.setState({ cachedStoreIds: cachedStoreIds.filter((id) => id !== storeId) });
  await secureStorage.removeStoreIdForUser(user?.id, storeId);
  if ((selectedStore?.id ?? currentStoreId) === storeId) await closeOpenOutlet();
}

/** An outlet may have lent a sign-in no more than its place. A reload would download it, and open it unasked. */
export async function forgetUnopenedOutlet(storeId: string): Promise<void> {
  try {
    if (!(await getBootstrapMetadata(storeId))) await closeForbiddenOutlet(storeId);
  } catch (error) {
    console.warn('[AuthStore] The outlet of the sign-in could not be forgotten', error);
  }
}

function persistInBackground(storeId: string, failure: string): void {
  persistOpenStoreId(storeId).catch((error) => console.error(failure, error));
}

/** Remembers the outlet for the next start. True when another one, or none, was remembered before. */
export async function persistOpenStoreId(storeId: string | null | undefined): Promise<boolean> {
  if (!storeId) return false;
  const changed = (await secureStorage.getCurrentStoreId()) !== storeId;
  await rememberOpenStore(storeId);
  try {
    const { localStoreService } = await import('@/services/sync/local-store');
    await localStoreService.markActiveStore(storeId);
  } catch (error) {
    console.warn('[AuthStore] Failed to mark the open store for this device', error);
  }
  return changed;
}

/** The outlet that is meant or that the user had open last, else the first of their outlets on this device. */
export async function restoreStoreStateForUser(
  userId: string | null | undefined,
  meantId: string | null = null,
): Promise<OpenOutlet> {
  if (!userId) return NO_OUTLET;
  const [lastId, storeIds] = await Promise.all([
    secureStorage.getCurrentStoreIdForUser(userId),
    secureStorage.getStoreIdsForUser(userId),
  ]);
  const openId = meantId !== null && storeIds.includes(meantId) ? meantId : lastId;
  const isOwn = openId !== null && storeIds.includes(openId);
  if (openId !== null && !isOwn) await secureStorage.clearCurrentStoreIdForUser(userId);

  const standings = await Promise.all(storeIds.map((id) => readMemberStanding(id, userId).catch(() => 'unknown')));
  const mayOpen = storeIds.filter((_id, index) => standings[index] !== 'shut-out');
  const currentStoreId = openId !== null && mayOpen.includes(openId) ? openId : (mayOpen[0] ?? null);
  return {
    currentStoreId,
    selectedStore: currentStoreId === null ? null : await readLocalStore(currentStoreId),
    cachedStoreIds: withOutletId(storeIds, currentStoreId),
  };
}

/** Null also for an outlet whose data never arrived: nobody may find themselves in an empty till. */
async function readLocalStore(storeId: string): Promise<SelectedStore | null> {
  try {
    if (!(await getBootstrapMetadata(storeId))) return null;
    const db = await getLocalDb();
    const row = await db.getFirstAsync<StoreRow>('SELECT * FROM stores WHERE id = ?', [storeId]);
    return row && { ...row, target: normalizeStoreTargets(row.target), is_active: row.is_active === 1 };
  } catch (error) {
    console.warn('[AuthStore] Failed to read local store while restoring session', error);
    return null;
  }
}
