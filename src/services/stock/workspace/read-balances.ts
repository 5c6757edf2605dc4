/*
 * Reads how much the places hold from the local database, for a whole list of places or for one
 * product at one place. `sourceOf` picks the table and the filter for a place, `readPlace` fetches
 * its rows, and `readBalances` adds them up by product and place. The Floor has a source of its
 * own that depends on the outlet's stock authority.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { BALANCES_STOCK_AUTHORITY, readLocalProductFloorStock, readStockAuthority } from '@/db/stock';
import { roundBaseQuantity } from '@/lib/quantities/base';
import type { StockBalances, StockloomPlace } from '@/lib/stock/workspace';

/** What the places hold: of the named products, or of all. Where nothing is recorded there is no entry. */
export function readBalances(
  storeId: string,
  places: readonly StockloomPlace[],
  productIds?: readonly string[],
): Promise<StockBalances> {
  return withLocalDb(async (db) => {
    // Named products start with an empty record, so one whose rows are gone replaces its old
    // figures when the result is merged into an earlier map.
    const balances = new Map<string, Record<string, number>>(productIds?.map((id) => [id, {}]));
    for (const place of places) {
      for (const [productId, quantity] of await readPlace(db, storeId, place, productIds)) {
        const held = balances.get(productId) ?? {};
        // Every outlet that a warehouse serves has a row of its own there.
        const other = held[place.id];
        // Rows of 5 and 3 for the same warehouse give 8. A null quantity counts as 0.
        held[place.id] = other === undefined ? (quantity ?? 0) : roundBaseQuantity(other + (quantity ?? 0));
        balances.set(productId, held);
      }
    }
    return balances;
  });
}

async function readPlace(db: ReadDb, storeId: string, place: StockloomPlace, productIds?: readonly string[]) {
  const { quantity, from, binds } = await sourceOf(db, storeId, place);
  const named = productIds ? 'AND product_id IN (SELECT value FROM json_each(?))' : '';
  // The rows come back as one JSON text in a single row; no match gives an empty array.
  const row = await db.getFirstAsync<{ held: string }>(
    `SELECT json_group_array(json_array(product_id, ${quantity})) AS held FROM ${from} ${named}`,
    productIds ? [...binds, JSON.stringify(productIds)] : binds,
  );
  const held: [productId: string, quantity: number | null][] = JSON.parse(row?.held ?? '[]');
  return held;
}

async function sourceOf(db: ReadDb, storeId: string, place: StockloomPlace) {
  const balance = { quantity: 'quantity_base', from: 'inventory_balances WHERE location_id = ?', binds: [place.id] };
  // Other places are read without an outlet filter, so the rows of all outlets they serve are
  // included.
  if (place.locationType !== 'floor') return balance;
  if ((await readStockAuthority(db, storeId)) === BALANCES_STOCK_AUTHORITY)
    return { ...balance, from: `${balance.from} AND store_id = ?`, binds: [place.id, storeId] };
  // These rows are picked by outlet alone, without a location id.
  return { quantity: 'quantity', from: 'inventory WHERE store_id = ?', binds: [storeId] };
}

/** What the place holds at this moment. With `db` it is read in the caller's transaction. */
export async function liveQtyAt(
  storeId: string,
  productId: string,
  place: StockloomPlace,
  db?: ReadDb,
): Promise<number> {
  // Opens a read of its own and calls itself once more with it.
  if (!db) return withLocalDb((own) => liveQtyAt(storeId, productId, place, own));
  if (place.locationType === 'floor') return readLocalProductFloorStock(db, productId, storeId);
  // `TOTAL` adds up the outlets' rows and gives 0 where there are none, while `SUM` would give
  // null.
  const row = await db.getFirstAsync<{ held: number }>(
    'SELECT TOTAL(quantity_base) AS held FROM inventory_balances WHERE location_id = ? AND product_id = ?',
    [place.id, productId],
  );
  return row?.held ?? 0;
}
