/*
 * Saves changes to an outlet's profile, on the server first and then on this device. After the
 * server's answer come the local row, the selected outlet of the session, the cached list of
 * outlets and the event for listeners, in that order. A refused request throws before anything
 * here has changed. Reading the contact goes the other way: local row first, session second.
 */
import { withLocalDb } from '@/db';
import { onTurn } from '@/db/on-turn';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import type { StoreCategory } from '@/lib/onboarding/store-type-scope';
import { invalidateUserStoresCache } from '@/services/access/auth';
import { ApiError, apiClient } from '@/services/api';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import type { SelectedStore } from '@/stores/session-state';

/**
 * What is copied to the local row and the session. The names go into the UPDATE as they stand, so
 * each must be a column of stores.
 */
const COLUMNS = [
  'name',
  'phone',
  'email',
  'address_line1',
  'city',
  'platform_channel_id',
  'store_type_scope',
  'open_market_id',
  'logo_url',
  'banner_image_url',
  'placeholder_image_url',
] as const;

export type StoreProfileChange = Partial<Record<(typeof COLUMNS)[number], string | null>> & {
  /** These come back by the sync, with what the server makes of them. */
  tax_included?: boolean;
  fulfill_from_warehouse?: boolean;
  fulfillment_warehouse_location_id?: string | null;
  marketplace_visibility?: 'public' | 'hidden';
};

/** An outlet's own record has no outbox: the server takes the change first, then this device does. */
export async function saveStoreProfile(storeId: string, change: StoreProfileChange): Promise<void> {
  if (!(await secureStorage.getAuthToken())) throw new ApiError('Authentication required');
  const answer = await apiClient.put<{ store?: { updated_at?: string } } | undefined>(
    `/stores/${encodeURIComponent(storeId)}/profile`,
    change,
  );
  // The server's own time is preferred, so that the local row carries the same one; the device's
  // clock only fills in.
  const updated_at = answer?.store?.updated_at ?? nowIso();
  // Undefined means untouched, while null is written: { phone: null, tax_included: true } empties
  // the phone here, and the tax setting goes to the server alone.
  const columns = COLUMNS.filter((column) => change[column] !== undefined);
  await onTurn(`storeProfile:${storeId}`, (db) =>
    db.runAsync(`UPDATE stores SET ${columns.map((column) => `${column} = ?, `).join('')}updated_at = ? WHERE id = ?`, [
      ...columns.map((column) => change[column] ?? null),
      updated_at,
      storeId,
    ]),
  );
  // Read only now, after the waits: the person may have switched to another outlet, whose session
  // must not get these values.
  const { selectedStore } = useAuthStore.getState();
  if (selectedStore?.id === storeId) {
    const known = Object.fromEntries(columns.map((column) => [column, change[column]]));
    useAuthStore.setState({ selectedStore: { ...selectedStore, ...known, updated_at } });
  }
  invalidateUserStoresCache();
  // Comes last, so that a listener who reads the outlet again finds the new row.
  localDataEvents.emit({ source: 'local-write', reason: 'store-profile', tables: ['stores'] });
}

/**
 * A market belongs to the open-market scope only: any other scope clears it, even if the caller
 * passes one.
 */
export const saveStoreCategory = (
  storeId: string,
  { platformChannelId, storeTypeScope, openMarketId }: StoreCategory,
) =>
  saveStoreProfile(storeId, {
    platform_channel_id: platformChannelId,
    store_type_scope: storeTypeScope,
    open_market_id: storeTypeScope === 'open_market' ? openMarketId : null,
  });

/** As this device's row has them, else as the session does. */
export async function readStoreContact(
  store: SelectedStore,
): Promise<{ phone: string | null; merchantId: string | null }> {
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ phone: string | null; merchant_id: string | null }>(
      'SELECT phone, merchant_id FROM stores WHERE id = ?',
      [store.id],
    ),
  );
  // An empty text in the row counts as missing too, and gives way to the session's value.
  return { phone: row?.phone || store.phone || null, merchantId: row?.merchant_id || store.merchant_id || null };
}
