/*
 * Fetches the outlets of the signed-in user, caches them in memory and copies them into the local
 * database. A read is served from the cache, joins a running request or starts a new one. The
 * fetch itself brings memberships in line before it returns, but leaves the outlet rows and
 * missing job roles to be written in the background. The generation counter, the running request
 * and the cached list are module state shared by all callers, and invalidation resets them
 * together.
 */
import { withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { withDbTurn } from '@/db/db-turn';
import { refusedWith } from '@/lib/api/api-error';
import { nowIso } from '@/lib/dates/time';
import { getSessionTokenUserId } from '@/lib/session/session-token';
import { normalizeStoreTargets, type StoreAudience } from '@/lib/settings/store-audience';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { alignMemberships } from '@/services/access/membership';
import { seedOfflineMembershipsForUser } from '@/services/access/offline-passcode/seed';
import { apiClient } from '@/services/api';
import { authorization } from '@/services/api/authorization';

/** An outlet that the signed-in user belongs to. */
export interface UserStore {
  id: string;
  name: string;
  /** The user's job role in the outlet. */
  role: string;
  orgRole: 'admin' | null;
  membershipId: string | null;
  storeCode: string | null;
  logoUrl: string | null;
  permissions: unknown;
  phone: string | null;
  hasDuplicatePhone: boolean;
  merchantId: string | null;
  platformChannelId: string | null;
  platformChannelSource: string | null;
  target: StoreAudience[];
  currencyCode: string | null;
  countryCode: string | null;
  timezone: string | null;
}

const CACHE_MS = 45_000;

/** Grows with every sign-in, sign-out and change of an outlet: an answer asked for before doesn't fill the cache. */
let generation = 0;
let inFlight: Promise<UserStore[]> | null = null;
let cached: { stores: UserStore[]; storedAt: number } | null = null;

/**
 * A running request isn't cancelled, and its callers still get their list. If it started in
 * generation 3 and this makes it 4, the comparison in loadIntoCache keeps its answer out of the
 * cache.
 */
export function invalidateUserStoresCache(): void {
  generation += 1;
  inFlight = null;
  cached = null;
}

/** The last known list, whatever its age; never asks the server. */
export function peekCachedUserStores(): UserStore[] | null {
  return cached?.stores ?? null;
}

/**
 * A maxAgeMs of 0 passes over both the cache and a running request. With the default, a list
 * stored at 10,000 ms is served up to 54,999 and fetched again from 55,000.
 */
export function getUserStores({ maxAgeMs = CACHE_MS }: { maxAgeMs?: number } = {}): Promise<UserStore[]> {
  if (maxAgeMs > 0) {
    // The absolute difference also expires the list when the clock was set back: a negative age
    // would otherwise pass as fresh until the clock caught up.
    if (cached && Math.abs(Date.now() - cached.storedAt) < maxAgeMs) return Promise.resolve(cached.stores);
    if (inFlight) return inFlight;
  }
  const request = loadIntoCache(generation).finally(() => {
    // A later request may have taken the slot meanwhile; clearing it without this check would stop
    // callers from joining that one.
    if (inFlight === request) inFlight = null;
  });
  inFlight = request;
  return request;
}

async function loadIntoCache(startedIn: number): Promise<UserStore[]> {
  const stores = await fetchUserStoresFromApi();
  if (generation === startedIn) cached = { stores, storedAt: Date.now() };
  return stores;
}

/**
 * Invalidating first keeps an older request that finishes late from overwriting the fresh list.
 */
export function refreshUserStores(): Promise<UserStore[]> {
  invalidateUserStoresCache();
  return getUserStores({ maxAgeMs: 0 });
}

export async function fetchUserStoresFromApi(): Promise<UserStore[]> {
  const headers = await authorization();
  try {
    const answer = await apiClient.get('/settings/stores', headers);
    const stores = Array.isArray(answer) ? answer.filter(isRecord).map(toUserStore) : [];
    // Read from the header given to the request, not from storage, where another person may have
    // signed in by now.
    const userId = getSessionTokenUserId(headers.Authorization.replace('Bearer ', ''));
    // An answer that isn't an array also gives an empty list, and must not be taken for belonging
    // to no outlet. A real empty array does go through. This step is awaited, so its failure fails
    // the whole fetch.
    if (userId && Array.isArray(answer))
      await alignMemberships(
        userId,
        stores.map(({ id }) => id),
      );
    void hydrateLocalStoreChannels(stores);
    // Needs its own catch, since nobody awaits it; the hydration above handles its errors itself.
    if (userId) void keepMemberships(userId, stores).catch((error) => console.warn('[AuthService]', error));
    return stores;
  } catch (error) {
    console.error('Failed to get user stores:', error);
    // Counts as a valid empty list, which loadIntoCache may store; other failures reach the caller
    // and leave the cache as it was.
    if (refusedWith(error, 404)) return [];
    throw error;
  }
}

/** The jobs of this list are all that a device has of outlets that were never opened on it. Those that it has stay. */
async function keepMemberships(userId: string, stores: readonly UserStore[]): Promise<void> {
  // A row without a role doesn't count as present, so its outlet is seeded again. With A and B in
  // the list and only A here with a role, just B is passed on.
  const here = await withLocalDb((db) =>
    db.getAllAsync<{ store_id: string }>('SELECT store_id FROM store_members WHERE user_id = ? AND role IS NOT NULL', [
      userId,
    ]),
  );
  const isHere = new Set(here.map(({ store_id }) => store_id));
  await seedOfflineMembershipsForUser(
    userId,
    stores.filter(({ id }) => !isHere.has(id)),
  );
}

/**
 * Missing texts become null, except that name falls back to '' and role to 'cashier'. Permissions
 * pass through unchecked, so readers have to narrow them.
 */
function toUserStore(row: Record<string, unknown>): UserStore {
  return {
    id: String(row.id),
    name: filledText(row.name) ?? '',
    role: filledText(row.role) ?? 'cashier',
    orgRole: row.org_role === 'admin' ? 'admin' : null,
    membershipId: filledText(row.membership_id),
    storeCode: filledText(row.store_code),
    logoUrl: filledText(row.logo_url)?.trim() ? filledText(row.logo_url) : null,
    permissions: row.permissions,
    phone: filledText(row.phone),
    hasDuplicatePhone: row.hasDuplicatePhone === true,
    merchantId: filledText(row.merchant_id),
    platformChannelId: filledText(row.platform_channel_id),
    platformChannelSource: filledText(row.platform_channel_source),
    target: normalizeStoreTargets(row.target),
    currencyCode: filledText(row.currency_code),
    countryCode: filledText(row.country_code),
    timezone: filledText(row.timezone),
  };
}

/** What the device knows of outlets without a line, also of those that were never downloaded. */
export async function hydrateLocalStoreChannels(stores: readonly UserStore[]): Promise<void> {
  if (stores.length === 0) return;
  const now = nowIso();
  // The ten values must keep the order of the INSERT columns; is_active is a literal there. An
  // empty target becomes null so that COALESCE leaves the stored one alone.
  const rows = stores.map((store) => [
    ...[store.id, store.name || 'Store', store.merchantId, store.currencyCode, store.countryCode, store.timezone],
    ...[store.platformChannelId, store.target.length > 0 ? JSON.stringify(store.target) : null, now, now],
  ]);
  try {
    // On a known outlet, null never erases: a stored currency of 'USD' survives an answer without
    // one. Its name and is_active stay too, as the update doesn't list them; 'Store' and 1 serve
    // new rows only.
    await withDbTurn('ui', 'hydrate-store-channels', ({ queueToken }) =>
      withDbTransaction(
        (db) =>
          db.runRowsAsync(
            `INSERT INTO stores (id, name, merchant_id, currency_code, country_code, timezone, platform_channel_id, target,
               created_at, updated_at, is_active)
             VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 1)
             ON CONFLICT(id) DO UPDATE SET
               merchant_id = COALESCE(excluded.merchant_id, merchant_id),
               currency_code = COALESCE(excluded.currency_code, currency_code),
               country_code = COALESCE(excluded.country_code, country_code),
               timezone = COALESCE(excluded.timezone, timezone),
               platform_channel_id = COALESCE(excluded.platform_channel_id, platform_channel_id),
               target = COALESCE(excluded.target, target),
               updated_at = excluded.updated_at`,
            rows,
          ),
        'hydrate-store-channels',
        queueToken,
      ),
    );
  } catch (error) {
    console.warn('[AuthService] Failed to hydrate local store channels', error);
  }
}
