import { type ReadDb, withLocalDb } from '@/db';
import type { ProductUomStackRow } from '@/db/schema/rows';
import { flagsOf, STACK_FLAGS, type StackEntry, type StackFlag, stackColumns } from '@/lib/catalog/unit-stack';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { endOfTypedDiscount } from '@/lib/pricing/unit-price';
import { storedFractionalFlag } from '@/lib/quantities/base';
import { groupBy } from '@/lib/values/group-by';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { apiClient } from '@/services/api';
import { type LocalWrite, OPEN_ROW_SQL, writeLocally } from '@/services/local-write';
import { queueProductUpdate, readProductRow, setProductColumns } from '../product-service/product-row';
import { setUnitMainPriceLocal } from './main-price';
import { writeStackRow } from './stack-rows';

interface StoredUnit extends ProductUomStackRow {
  product_id: string;
  uom_id: string;
  uom_name: string | null;
  uom_abbr: string | null;
}

/** One unit in which a product is bought, sold or counted. */
export type ProductUnit = Omit<StoredUnit, StackFlag> & Record<StackFlag, boolean>;

export const stackPath = (productId: string) => `/products/${encodeURIComponent(productId)}/uom-stack`;

/** Within a write, with its connection. */
export async function readUnits(productIds: readonly string[], own?: ReadDb): Promise<ProductUnit[]> {
  const read = (db: ReadDb) =>
    db.getAllAsync<StoredUnit>(
      `SELECT pus.*, gu.name AS uom_name, gu.abbreviation AS uom_abbr
       FROM product_uom_stacks pus JOIN global_units gu ON gu.id = pus.uom_id
       WHERE pus.product_id IN (SELECT value FROM json_each(?)) AND pus.deleted_at IS NULL
       ORDER BY pus.product_id, pus.display_order, pus.conversion_factor, pus.created_at`,
      [JSON.stringify(productIds)],
    );
  const rows = await (own ? read(own) : withLocalDb(read));
  return rows.map((row) => ({ ...row, ...flagsOf(STACK_FLAGS, (flag) => row[flag] === 1) }));
}

/** From this device; from the server when it has none of the product's units. */
export async function getProductUomStack(productId: string): Promise<ProductUnit[]> {
  try {
    const units = await readUnits([productId]);
    if (units.length > 0) return units;
  } catch (error) {
    console.warn('[warehouseService] Local getProductUomStack failed, falling back to API:', error);
  }
  return apiClient.get(stackPath(productId));
}

/** Never asks the server and never fails. A product without units is missing from the map. */
export async function getProductUomStacksLocal(productIds: readonly string[]): Promise<Map<string, ProductUnit[]>> {
  const ids = productIds.map((id) => id.trim()).filter(Boolean);
  try {
    return groupBy(ids.length > 0 ? await readUnits(ids) : [], (unit) => unit.product_id);
  } catch (error) {
    console.warn('[warehouseService] getProductUomStacksLocal failed:', error);
    return new Map();
  }
}

/** Saves all units of a product: those that the list leaves out are dropped. */
export async function saveProductUomStack(
  productId: string,
  stack: readonly StackEntry[],
  baseUomId?: string | null,
): Promise<{ success: boolean; base_uom_id?: string }> {
  await assertCanMutateOffline();
  const base = baseUomId ? { base_uom_id: baseUomId } : {};
  const change = {
    reason: 'product-units-saved',
    tables: ['products', 'product_uom_stacks'],
    label: `saveProductUomStack:${productId}`,
    assertPolicy: false,
  };
  try {
    await writeLocally(change, async (write) => {
      const now = nowIso();
      const stored = await readStoredStack(write.db, productId);
      if (baseUomId) await writeBaseUnit(write, productId, baseUomId, stack, now);
      await writeUnits(write, productId, stored, { stack, baseUomId, now });
    });
    return { success: true, ...base };
  } catch (error) {
    console.warn('[warehouseService] Local saveProductUomStack failed, falling back to API:', error);
    return apiClient.post(stackPath(productId), { stack, ...base });
  }
}

/** The product takes price and cost of its base unit. */
async function writeBaseUnit(
  write: LocalWrite,
  productId: string,
  baseUomId: string,
  stack: readonly StackEntry[],
  now: string,
): Promise<void> {
  const { db } = write;
  const before = await readProductRow(db, productId);
  const entry = stack.find(({ uom_id }) => uom_id === baseUomId);
  await setProductColumns(db, productId, {
    base_uom_id: baseUomId,
    ...(before && endOfTypedDiscount(before, before.base_uom_id, baseUomId)),
    cost_cents: entry && (entry.buy_cost_cents ?? null),
    updated_at: now,
  });
  // The unit's own change is queued with the other units.
  if (entry?.sell_price_cents != null) await setUnitMainPriceLocal(db, productId, entry.sell_price_cents, now);
  const after = await readProductRow(db, productId);
  if (before && after) await queueProductUpdate(write, before, after, { leaveOut: 'is_active' });
}

const readStoredStack = (db: ReadDb, productId: string) =>
  db.getAllAsync<ProductUomStackRow & { uom_id: string; isUnsent: number }>(
    `SELECT *, EXISTS (SELECT 1 FROM sync_queue WHERE entity_type = 'product_uom_stacks' AND operation = 'create'
       AND entity_id = product_uom_stacks.id AND ${OPEN_ROW_SQL}) AS isUnsent
     FROM product_uom_stacks WHERE product_id = ? AND deleted_at IS NULL`,
    [productId],
  );

/**
 * Of a known unit only what differs goes out: a colleague may have changed the rest since this device last heard. One that
 * the server has yet to get goes out whole, as its first change may come after this one.
 */
async function writeUnits(
  { db, enqueue }: LocalWrite,
  product_id: string,
  stored: Awaited<ReturnType<typeof readStoredStack>>,
  { stack, baseUomId, now }: { stack: readonly StackEntry[]; baseUomId: string | null | undefined; now: string },
): Promise<void> {
  const save = async (payload: Parameters<typeof writeStackRow>[1], operation: 'create' | 'update') => {
    await writeStackRow(db, payload);
    await enqueue({ entityType: 'product_uom_stacks', entityId: payload.id, operation, payload });
  };
  for (const { id, uom_id } of stored) {
    if (stack.some((entry) => entry.uom_id === uom_id)) continue;
    await save({ id, product_id, uom_id, deleted_at: now, updated_at: now }, 'update');
  }
  const units = new Map(stack.map((entry, position) => [entry.uom_id, stackColumns(entry, position, baseUomId)]));
  for (const columns of units.values()) {
    const known = stored.find(({ uom_id }) => uom_id === columns.uom_id);
    if (!known) {
      await save({ id: newId(), product_id, ...columns, created_at: now, updated_at: now }, 'create');
      continue;
    }
    const changed = Object.entries(columns).filter(
      ([column, value]) => (typeof value === 'boolean' ? Number(value) : value) !== Reflect.get(known, column),
    );
    if (changed.length === 0) continue;
    const { id, uom_id, isUnsent } = known;
    const sent = isUnsent ? columns : Object.fromEntries(changed);
    await save({ id, product_id, uom_id, ...sent, updated_at: now }, 'update');
  }
}

/** Shows at once what the server has accepted, unless a change of this device to that unit is still unsent. */
export function mirrorUnitFraction(productId: string, uomId: string, isFractional: unknown): Promise<void> {
  const change = { reason: 'unit-fraction-mirrored', tables: ['product_uom_stacks'], assertPolicy: false };
  return writeLocally(change, async ({ db }) => {
    await db.runAsync(
      `UPDATE product_uom_stacks SET is_fractional = ? WHERE product_id = ? AND uom_id = ? AND deleted_at IS NULL
         AND NOT EXISTS (SELECT 1 FROM sync_queue
           WHERE entity_type = 'product_uom_stacks' AND entity_id = product_uom_stacks.id AND ${OPEN_ROW_SQL})`,
      [storedFractionalFlag(isFractional), productId, uomId],
    );
  });
}
