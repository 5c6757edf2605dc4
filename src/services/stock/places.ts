/*
 * Answers where an outlet's stock can lie and from which place a member sells, by reading the
 * device's database. Readers that take a `db` run on that handle, so that a caller can keep them
 * within its own transaction; the two that list places take none and go through `withLocalDb`.
 * Callers must expect null or an empty list where an outlet has no such place or member.
 */
import { type ReadDb, withLocalDb } from '@/db';
import type { InventoryLocationRow } from '@/db/schema/rows';
import { BALANCES_STOCK_AUTHORITY, findFloorLocationId, readStockAuthority, servesOutletSql } from '@/db/stock';
import { activeMemberSql } from '@/services/access/membership';

// Where stock lies. With `db` a read is part of the caller's transaction.

const reading = <T>(db: ReadDb | undefined, read: (db: ReadDb) => Promise<T>) => (db ? read(db) : withLocalDb(read));

export const getFloorLocationId = (storeId: string | null | undefined, db?: ReadDb): Promise<string | null> =>
  reading(db, (handle) => findFloorLocationId(handle, storeId));

/** Whether the balance of the floor place counts as the outlet's floor stock, and not the older `inventory` row. */
export async function isBalancesCanonical(storeId: string | null | undefined, db?: ReadDb): Promise<boolean> {
  // A read that fails counts as no authority, so the answer is then false rather than an error.
  const authority = await reading(db, (handle) => readStockAuthority(handle, storeId)).catch(() => null);
  return authority === BALANCES_STOCK_AUTHORITY;
}

/**
 * Goes by the type, not by a name or code. Null where the outlet has no such place or its only one
 * is deleted.
 */
export async function getIsolationLocationId(storeId: string, db?: ReadDb): Promise<string | null> {
  const depot = await reading(db, (handle) =>
    handle.getFirstAsync<{ id: string }>(
      "SELECT id FROM inventory_locations WHERE store_id = ? AND location_type = 'isolation' AND deleted_at IS NULL",
      [storeId],
    ),
  );
  return depot?.id ?? null;
}

export function getInventoryLocations(
  storeId: string,
): Promise<Pick<InventoryLocationRow, 'id' | 'code' | 'name' | 'is_default_floor'>[]> {
  // `IS NOT` keeps an inactive place that has no type; `!=` would give null there and drop it.
  // Only warehouses are judged by `is_active`, and a null in that column counts as active.
  return withLocalDb((db) =>
    db.getAllAsync(
      `SELECT id, code, name, is_default_floor FROM inventory_locations
       WHERE store_id = ? AND deleted_at IS NULL AND (location_type IS NOT 'warehouse' OR COALESCE(is_active, 1) != 0)
       ORDER BY name`,
      [storeId],
    ),
  );
}

export type WarehouseLocation = Pick<InventoryLocationRow, 'id' | 'code' | 'name' | 'is_default' | 'location_type'>;

/** Those in use; with an outlet only the ones that serve it. */
export function getWarehouseLocationsForMerchant(
  merchantId: string,
  storeId?: string | null,
): Promise<WarehouseLocation[]> {
  // The parameters are numbered because the outlet is used twice. Without an outlet null is bound,
  // and `?2 IS NULL` then lets the merchant's warehouses through whichever outlet they serve.
  return withLocalDb((db) =>
    db.getAllAsync(
      `SELECT id, code, name, is_default, location_type FROM inventory_locations place
       WHERE merchant_id = ?1 AND location_type = 'warehouse' AND deleted_at IS NULL AND COALESCE(is_active, 1) != 0
         AND (?2 IS NULL OR ${servesOutletSql('place', '?2')})
       ORDER BY is_default DESC, name`,
      [merchantId, storeId || null],
    ),
  );
}

export const getWarehouseLocationsForBusiness = getWarehouseLocationsForMerchant;

export interface MemberSellsFrom {
  role: string | null;
  /** Null for somebody who sells from the floor. */
  locationId: string | null;
  locationType: string | null;
  locationName: string | null;
}

/** Null for somebody who isn't a member of the outlet. */
export function getMemberSellsFrom(storeId: string, userId: string, db?: ReadDb): Promise<MemberSellsFrom | null> {
  // The LEFT JOIN keeps a member who has no selling place: the row then carries the role and nulls
  // for the place, whereas a missing membership gives no row at all. An inner join would make both
  // look the same.
  return reading(db, (handle) =>
    handle.getFirstAsync<MemberSellsFrom>(
      `SELECT m.role, place.id AS locationId, place.location_type AS locationType, place.name AS locationName
       FROM store_members m LEFT JOIN inventory_locations place ON place.id = m.sells_from_location_id
       WHERE m.store_id = ? AND m.user_id = ? AND (m.deleted_at IS NULL OR ${activeMemberSql('m')}) LIMIT 1`,
      [storeId, userId],
    ),
  );
}

/** The van stock of a sales rep. */
export async function getLocalAgentBagLocationId(storeId: string, userId: string, db?: ReadDb): Promise<string | null> {
  // Both ids have to match, so a bag assigned to the same person at another outlet isn't found.
  const van = await reading(db, (handle) =>
    handle.getFirstAsync<{ id: string }>(
      `SELECT id FROM inventory_locations
       WHERE store_id = ? AND assigned_user_id = ? AND location_type = 'agent_bag' AND deleted_at IS NULL`,
      [storeId, userId],
    ),
  );
  return van?.id ?? null;
}
