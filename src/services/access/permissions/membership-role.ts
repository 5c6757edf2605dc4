/*
 * Reads from the local database which job a user has, at one outlet or anywhere, and whether a
 * warehouse is in use. Failures don't reach the caller: the role lookup falls back on the cached
 * list of outlets and marks its answer "busy", while the warehouse question is answered with no.
 */
import { getLocalDb, type LocalDb } from '@/db';
import { type RetryBudget, withUnbrickRetryBudget } from '@/db/faults/unbrick-local-sqlite';
import { roleFromCachedUserStores } from '@/lib/permissions/roles';
import { peekCachedUserStores } from '@/services/access/auth';
import { activeMemberSql } from '@/services/access/membership';

export interface MemberRoleLookup {
  role: string | null;
  /** "busy": the local database could not answer. The role is then a guess, and none is no refusal. */
  status: 'ok' | 'busy';
}

/** A screen waits for the answer, so it is given up sooner than a write would be. */
const RETRY_BUDGET: RetryBudget = { maxAttempts: 3, baseDelayMs: 200, budgetMs: 2000 };

/** The user's job in the outlet; without an outlet their best one anywhere. Never fails. */
export async function lookupStoreMembershipRole(
  storeId: string | null | undefined,
  userId: string | null | undefined,
  retry: RetryBudget = {},
): Promise<MemberRoleLookup> {
  // Without a user there is certainly no role, so this is "ok" and not "busy".
  if (!userId) return { role: null, status: 'ok' };
  try {
    // The caller's settings replace the defaults one by one: { maxAttempts: 1 } keeps the delay of
    // 200 ms and the budget of 2000 ms.
    const role = await withUnbrickRetryBudget('membership-role', () => readRole(storeId, userId), {
      ...RETRY_BUDGET,
      ...retry,
    });
    return { role, status: 'ok' };
  } catch (error) {
    console.warn('[useStorePermissions] Membership lookup unresolved — unknown, not deny', error);
    return { role: roleFromCachedUserStores(peekCachedUserStores(), storeId), status: 'busy' };
  }
}

async function readRole(storeId: string | null | undefined, userId: string): Promise<string | null> {
  const db = await getLocalDb();
  return storeId ? readRoleAt(db, storeId, userId) : readBestRole(db, userId);
}

async function readRoleAt(db: LocalDb, storeId: string, userId: string): Promise<string | null> {
  const member = await db.getFirstAsync<{ role: string | null }>(
    `SELECT role FROM store_members m WHERE store_id = ? AND user_id = ? AND ${activeMemberSql('m')} LIMIT 1`,
    [storeId, userId],
  );
  // Owning the merchant doesn't count here: without an active membership at this very outlet the
  // role is null.
  return member?.role ?? null;
}

async function readBestRole(db: LocalDb, userId: string): Promise<string | null> {
  // The lowest rank comes first, so a manager in one outlet (3) goes before a cashier in another
  // (4).
  const member = await db.getFirstAsync<{ role: string | null }>(
    `SELECT role FROM store_members m WHERE user_id = ? AND ${activeMemberSql('m')}
     ORDER BY CASE role WHEN 'owner' THEN 1 WHEN 'admin' THEN 2 WHEN 'manager' THEN 3 ELSE 4 END LIMIT 1`,
    [userId],
  );
  // Any active membership ends the search, even a cashier's. Merchants are looked at only for a
  // user who has none.
  if (member) return member.role;
  const merchant = await db.getFirstAsync(
    "SELECT id FROM merchants WHERE owner_user_id = ? AND status = 'active' LIMIT 1",
    [userId],
  );
  return merchant ? 'owner' : null;
}

export async function getStoreMembershipRole(
  storeId: string | null | undefined,
  userId: string | null | undefined,
): Promise<string | null> {
  return (await lookupStoreMembershipRole(storeId, userId)).role;
}

/** Whether any warehouse is known on this device. */
export async function hasWarehouse(): Promise<boolean> {
  try {
    const db = await getLocalDb();
    // A warehouse whose is_active is null counts as in use; only 0 shuts it out.
    const warehouse = await db.getFirstAsync(
      `SELECT id FROM inventory_locations
       WHERE deleted_at IS NULL AND location_type = 'warehouse' AND COALESCE(is_active, 1) != 0 LIMIT 1`,
    );
    return warehouse !== null;
  } catch (error) {
    console.warn('[useStorePermissions] Failed to check if warehouse exists', error);
    return false;
  }
}
