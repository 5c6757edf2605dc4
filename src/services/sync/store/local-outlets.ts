/*
 * Answers from the local database which outlets this device holds, what is known of each and who
 * owns it. The rows of `stores` and `store_members` are joined with the metadata of the last
 * snapshot, which is read separately for each outlet. A failed read is logged and comes back as
 * null, an empty list or "not available", so callers need no error handling of their own. The one
 * exception is a busy database, which `getLocalStoreStatus` passes on when asked to.
 */
import { withLocalDb } from '@/db';
import { isSqliteBusyError } from '@/db/db-turn';
import type { StoreRow, UserRow } from '@/db/schema/rows';
import { secureStorage } from '@/lib/access/secure-storage';
import { normalizeStoreTargets, type StoreAudience } from '@/lib/settings/store-audience';
import { activeMemberSql } from '@/services/access/membership';
import { loadCachedPermissions } from '@/services/access/permissions';
import type { SelectedStore } from '@/stores/session-state';
import { type BootstrapMetadata, getBootstrapMetadata } from './stamps';

/** An outlet with data on this device. */
export interface CachedStore {
  id: string;
  name: string | null;
  role: string;
  orgRole: 'admin' | null;
  storeCode: string | null;
  logoUrl: string | null;
  merchantId: string | null;
  platformChannelId: string | null;
  target: StoreAudience[];
  currencyCode: string | null;
  countryCode: string | null;
  timezone: string | null;
  /** Null while only the outlet's name is here; such an outlet can't be opened offline. */
  metadata: BootstrapMetadata | null;
}

/**
 * The two fields are independent: an outlet whose row is here without snapshot metadata gives
 * `available: true` with `metadata: null`.
 */
export interface LocalStoreStatus {
  available: boolean;
  metadata: BootstrapMetadata | null;
}

export async function getLocalStore(storeId: string): Promise<SelectedStore | null> {
  try {
    const row = await withLocalDb((db) => db.getFirstAsync<StoreRow>('SELECT * FROM stores WHERE id = ?', [storeId]));
    // SQLite has no boolean type, so 1 becomes true and anything else false. A missing row passes
    // through as null.
    return row && { ...row, is_active: row.is_active === 1, target: normalizeStoreTargets(row.target) };
  } catch (error) {
    console.error('Failed to get local store:', error);
    return null;
  }
}

type CachedRow = Pick<
  StoreRow,
  | 'id'
  | 'name'
  | 'store_code'
  | 'logo_url'
  | 'merchant_id'
  | 'platform_channel_id'
  | 'target'
  | 'currency_code'
  | 'country_code'
  | 'timezone'
> & { role: string | null };

/**
 * The columns carry the prefix `s.`, so a query that uses them must give `stores` that alias.
 */
const CACHED_COLUMNS = `s.id, s.name, s.store_code, s.logo_url, s.merchant_id, s.platform_channel_id, s.target,
  s.currency_code, s.country_code, s.timezone`;

/** The outlets on this device where the user is on the team; all of them while nobody is known. */
export async function listCachedStores(): Promise<CachedStore[]> {
  try {
    // With a user id, the join drops outlets without an active membership, and `GROUP BY` keeps
    // one row per outlet. Without one, an outlet that has no member rows still appears, with a
    // null role that `toCachedStore` turns into 'member'.
    const userId = await secureStorage.getUserId();
    const rows = await withLocalDb((db) =>
      userId
        ? db.getAllAsync<CachedRow>(
            `SELECT ${CACHED_COLUMNS}, sm.role FROM stores s
             JOIN store_members sm ON sm.store_id = s.id AND sm.user_id = ?
             WHERE ${activeMemberSql('sm')} GROUP BY s.id ORDER BY s.name ASC`,
            [userId],
          )
        : db.getAllAsync<CachedRow>(
            `SELECT ${CACHED_COLUMNS}, (SELECT role FROM store_members WHERE store_id = s.id LIMIT 1) AS role
             FROM stores s ORDER BY s.name ASC`,
          ),
    );
    // The `await` keeps a rejection inside this `try`. One outlet that fails therefore empties the
    // whole list.
    return await Promise.all(rows.map((row) => toCachedStore(row, userId)));
  } catch (error) {
    console.error('[StoreService] Failed to list cached stores', error);
    return [];
  }
}

async function toCachedStore(row: CachedRow, userId: string | null): Promise<CachedStore> {
  // A logo address of blanks only, such as '  ', becomes null; any other is passed on untrimmed.
  return {
    id: row.id,
    name: row.name,
    role: row.role ?? 'member',
    // No row of the outlet's says so.
    orgRole: (userId && (await loadCachedPermissions(row.id, userId))?.orgRole) || null,
    storeCode: row.store_code,
    logoUrl: row.logo_url?.trim() ? row.logo_url : null,
    merchantId: row.merchant_id,
    platformChannelId: row.platform_channel_id,
    target: normalizeStoreTargets(row.target),
    currencyCode: row.currency_code,
    countryCode: row.country_code,
    timezone: row.timezone,
    metadata: await getBootstrapMetadata(row.id),
  };
}

export async function getLocalStoreStatus(
  storeId: string,
  { throwOnBusy = false }: { throwOnBusy?: boolean } = {},
): Promise<LocalStoreStatus> {
  try {
    const row = await withLocalDb((db) => db.getFirstAsync('SELECT id FROM stores WHERE id = ? LIMIT 1', [storeId]));
    return { available: row !== null, metadata: await getBootstrapMetadata(storeId) };
  } catch (error) {
    // A lock held by another connection soon passes, so a caller can choose to hear of it and try
    // again, not take the outlet for absent.
    if (throwOnBusy && isSqliteBusyError(error)) throw error;
    console.error('[StoreService] Failed to read local store status', error);
    return { available: false, metadata: null };
  }
}

/**
 * Null also when the owner's membership is here but their row in `users` isn't, since the join
 * needs both.
 */
export async function getStoreOwner(storeId: string): Promise<UserRow | null> {
  try {
    return await withLocalDb((db) =>
      db.getFirstAsync<UserRow>(
        `SELECT u.* FROM users u JOIN store_members sm ON sm.user_id = u.id
         WHERE sm.store_id = ? AND sm.role = 'owner' LIMIT 1`,
        [storeId],
      ),
    );
  } catch (error) {
    console.error('[StoreService] Failed to get store owner', error);
    return null;
  }
}
