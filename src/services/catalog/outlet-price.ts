import { type LocalDb, type ReadDb, withLocalDb } from '@/db';
import { isCatalogListingMode } from '@/db/catalog-listings';
import { nowIso } from '@/lib/dates/time';
import { type OutboxItem, writeLocally } from '@/services/local-write';
import { readProductRow } from './product-service/product-row';
import { readSellOptions } from './product-service/sell-options';

// An outlet that sells from a catalog may have a price of its own for a unit. The catalog's, and the other outlets', stay.

interface AtOutlet {
  storeId: string;
  productId: string;
}

const CHANGE = { reason: 'product-price-updated', tables: [] };
const TABLES = ['products', 'store_product_sell_options'];

export const isOutletPriceScope = (storeId: string) => withLocalDb((db) => isCatalogListingMode(db, storeId));

export const outletBaseUnitError = () =>
  'This product has no base unit, so an outlet price cannot be set. Open Units and set a base unit first.';

export const priceCentsForProductUpdate = (isOutletScope: boolean, priceCents: number) =>
  isOutletScope ? undefined : priceCents;

async function baseUnitOf(db: ReadDb, productId: string): Promise<string> {
  const uomId = (await readProductRow(db, productId))?.base_uom_id;
  if (!uomId) throw new Error(outletBaseUnitError());
  return uomId;
}

export const requireOutletBaseUnit = (productId: string) => withLocalDb((db) => baseUnitOf(db, productId));

/** Whose price the outlet's own is: the base unit's where its till sells that, else that of the unit which it sells. */
async function pricedUnitOf(db: ReadDb, { storeId, productId }: AtOutlet): Promise<string | null> {
  const base = (await readProductRow(db, productId))?.base_uom_id ?? null;
  const optionsOf = await readSellOptions(db, [productId], storeId);
  const { sell_options: sold, default_sell_option: byDefault } = optionsOf(productId);
  return sold.some(({ uom_id }) => uom_id === base) ? base : (byDefault?.uom_id ?? base);
}

export async function findOutletBasePriceOverride(db: ReadDb, at: AtOutlet) {
  return db.getFirstAsync<{ uom_id: string; sell_price_cents: number }>(
    `SELECT uom_id, sell_price_cents FROM store_product_sell_options
     WHERE store_id = ? AND product_id = ? AND uom_id = ? AND deleted_at IS NULL AND sell_price_cents IS NOT NULL`,
    [at.storeId, at.productId, await pricedUnitOf(db, at)],
  );
}

/**
 * A price of null follows the catalog again. Gives the change for the caller to queue. Whether the outlet sells the unit
 * isn't said: the office may have switched it off since this till last heard.
 */
export async function setOutletUnitPriceLocal(
  db: LocalDb,
  change: AtOutlet & { uomId: string; priceCents: number | null; now: string },
): Promise<OutboxItem> {
  const { storeId, productId, uomId, priceCents, now } = change;
  await db.runAsync(
    `INSERT INTO store_product_sell_options (store_id, product_id, uom_id, is_active, sell_price_cents, version, updated_at)
     VALUES (?, ?, ?, 1, ?, 1, ?) ON CONFLICT(store_id, product_id, uom_id)
     DO UPDATE SET is_active = IIF(deleted_at IS NULL, is_active, 1), sell_price_cents = excluded.sell_price_cents,
       version = COALESCE(version, 0) + 1, updated_at = excluded.updated_at, deleted_at = NULL`,
    [storeId, productId, uomId, priceCents, now],
  );
  const key = { store_id: storeId, product_id: productId, uom_id: uomId };
  return {
    entityType: 'store_product_sell_options',
    entityId: `${storeId}:${productId}:${uomId}`,
    operation: 'update',
    payload: { ...key, sell_price_cents: priceCents, updated_at: now },
  };
}

/** The product page asks for the base unit's price, also where the till sells another. */
export function setOutletBasePrice(price: AtOutlet & { priceCents: number }): Promise<void> {
  return writeLocally(CHANGE, async ({ db, enqueue, touch }) => {
    const uomId = await baseUnitOf(db, price.productId);
    await enqueue(await setOutletUnitPriceLocal(db, { ...price, uomId, now: nowIso() }));
    touch(TABLES);
  });
}

/** False when the outlet has no price of its own. */
export function clearOutletBasePrice(at: AtOutlet): Promise<boolean> {
  return writeLocally(CHANGE, async ({ db, enqueue, touch }) => {
    const own = await findOutletBasePriceOverride(db, at);
    if (!own) return false;
    await enqueue(await setOutletUnitPriceLocal(db, { ...at, uomId: own.uom_id, priceCents: null, now: nowIso() }));
    touch(TABLES);
    return true;
  });
}

export function clearOutletUnitPrice(of: AtOutlet & { uomId: string }): Promise<void> {
  return writeLocally(CHANGE, async ({ db, enqueue, touch }) => {
    await enqueue(await setOutletUnitPriceLocal(db, { ...of, priceCents: null, now: nowIso() }));
    touch(TABLES);
  });
}

/** Takes over a price that the server has saved; queues nothing. */
export async function mirrorOutletBasePrice(db: LocalDb, at: AtOutlet, priceCents: number | null): Promise<void> {
  const uomId = await pricedUnitOf(db, at);
  if (!uomId) return;
  const own = await db.getFirstAsync(
    `SELECT 1 FROM store_product_sell_options
     WHERE store_id = ? AND product_id = ? AND uom_id = ? AND deleted_at IS NULL`,
    [at.storeId, at.productId, uomId],
  );
  if (!own && priceCents === null) return;
  await setOutletUnitPriceLocal(db, { ...at, uomId, priceCents, now: nowIso() });
  await db.runAsync(
    `DELETE FROM store_product_sell_options WHERE store_id = ? AND product_id = ? AND uom_id = ? AND is_active = 1
     AND sell_price_cents IS NULL AND pos_enabled IS NULL AND marketplace_enabled IS NULL`,
    [at.storeId, at.productId, uomId],
  );
}
