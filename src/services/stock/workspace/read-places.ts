/*
 * Lists the places where an outlet's stock can be, as far as the local tables let this person see
 * them. `readPlaces` finds the merchant, the Floor, the warehouses and the vans in one local read
 * and joins them in that order. Permissions are handed to the SQL as 0 or 1, so one query serves
 * both those who see everything and those who see only what is assigned to them.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { FLOOR_LOCATION_CODE, servesOutletSql } from '@/db/stock';
import { canSeeEveryFieldStock } from '@/lib/field/field-selling';
import { countPersonName } from '@/lib/stock/ledger-people';
import { isSuggestedStockName, type StockloomPlace, suggestedRepStockName } from '@/lib/stock/workspace';
import type { Can, LiveCommandDeps } from './context';

export const FLOOR_LOCATION_SQL = `code = '${FLOOR_LOCATION_CODE}'`;

interface PlaceRow {
  id: string;
  name: string | null;
  code: string | null;
  is_sellable: number | null;
}

/** The Floor, then the warehouses and the vans that this device would show the person. The server may allow fewer. */
export function readPlaces(context: LiveCommandDeps): Promise<{ merchantId: string | null; places: StockloomPlace[] }> {
  return withLocalDb(async (db) => {
    // An empty merchant id is looked up like a missing one. If the outlet has none either, the
    // warehouses are skipped, but the Floor and the vans are still read.
    const merchantId = context.merchantId || (await readMerchantId(db, context.storeId));
    const floor = await readFloor(db, context.storeId);
    const warehouses = merchantId ? await readWarehouses(db, merchantId, context) : [];
    // The Floor is found by its code and warehouses by their type, so one row can match both; it
    // is kept once, as the Floor.
    const others = [...warehouses.filter(({ id }) => id !== floor?.id), ...(await readVans(db, context))];
    return { merchantId, places: floor ? [floor, ...others] : others };
  });
}

async function readMerchantId(db: ReadDb, storeId: string): Promise<string | null> {
  const outlet = await db.getFirstAsync<{ merchant_id: string | null }>('SELECT merchant_id FROM stores WHERE id = ?', [
    storeId,
  ]);
  return outlet?.merchant_id || null;
}

async function readFloor(db: ReadDb, storeId: string): Promise<StockloomPlace | null> {
  const row = await db.getFirstAsync<PlaceRow>(
    `SELECT id, name, code, is_sellable FROM inventory_locations
     WHERE store_id = ? AND ${FLOOR_LOCATION_SQL} AND deleted_at IS NULL LIMIT 1`,
    [storeId],
  );
  if (!row) return null;
  // A Floor without a name or a sellable flag is called 'Floor' and counts as sellable. For
  // warehouses and vans a missing flag means not sellable.
  return {
    id: row.id,
    name: row.name || 'Floor',
    code: FLOOR_LOCATION_CODE,
    locationType: 'floor',
    isSellable: row.is_sellable !== 0,
  };
}

/**
 * One of these permissions is enough, even one that only lets stock be moved.
 */
export const seesEveryWarehouse = (can: Can): boolean =>
  can('settings', 'update') ||
  ['read', 'update', 'transfer_in', 'transfer_out'].some((action) => can('warehouse', action));

async function readWarehouses(
  db: ReadDb,
  merchantId: string,
  { storeId, actorUserId, can }: LiveCommandDeps,
): Promise<StockloomPlace[]> {
  // The warehouse must serve the outlet in every case. Beyond that one of four grounds is enough:
  // the flag `?3`, owning the merchant, an active membership as owner or admin, or an active
  // assignment to this very warehouse. The flag is also set when no user is known. A null
  // `is_active` on the warehouse counts as active.
  const rows = await db.getAllAsync<PlaceRow>(
    `SELECT id, name, code, is_sellable FROM inventory_locations place
     WHERE merchant_id = ?1 AND location_type = 'warehouse' AND deleted_at IS NULL AND COALESCE(is_active, 1) != 0
       AND ${servesOutletSql('place', '?4')}
       AND (?3
         OR EXISTS (SELECT 1 FROM merchants WHERE id = ?1 AND owner_user_id = ?2)
         OR EXISTS (SELECT 1 FROM merchant_members member JOIN role_definitions role ON role.id = member.role_id
           WHERE member.merchant_id = ?1 AND member.user_id = ?2 AND member.is_active = 1 AND role.key IN ('owner', 'admin'))
         OR EXISTS (SELECT 1 FROM location_assignments WHERE location_id = place.id AND user_id = ?2 AND is_active = 1))
     ORDER BY name`,
    [merchantId, actorUserId, Number(!actorUserId || seesEveryWarehouse(can)), storeId],
  );
  return rows.map(({ id, name, code, is_sellable }) => ({
    id,
    name: name ?? '',
    code: code ?? '',
    locationType: 'warehouse',
    isSellable: Boolean(is_sellable),
    scopeTag: null,
  }));
}

export async function readVans(db: ReadDb, { storeId, actorUserId, can }: LiveCommandDeps): Promise<StockloomPlace[]> {
  // The left join keeps a van that has no rep. Whoever may not see every field stock gets only the
  // vans assigned to them.
  const rows = await db.getAllAsync<PlaceRow & { first_name: string | null; last_name: string | null }>(
    `SELECT van.id, van.name, van.code, van.is_sellable, rep.first_name, rep.last_name
     FROM inventory_locations van LEFT JOIN users rep ON rep.id = van.assigned_user_id
     WHERE van.store_id = ? AND van.location_type = 'agent_bag' AND van.deleted_at IS NULL AND (? OR van.assigned_user_id = ?)
     ORDER BY van.name`,
    [storeId, Number(canSeeEveryFieldStock(can)), actorUserId],
  );
  // A name that was only a suggestion is built again from the rep's present name, so it follows a
  // change of name or of rep; a name of the person's own choice stays, trimmed.
  return rows.map((row) => ({
    id: row.id,
    name: row.name && !isSuggestedStockName(row.name) ? row.name.trim() : suggestedRepStockName(countPersonName(row)),
    code: row.code || 'field-stock',
    locationType: 'agent_bag',
    isSellable: Boolean(row.is_sellable),
  }));
}
