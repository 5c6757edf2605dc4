/*
 * Finds out whether the goods of an order to be delivered are in stock, and takes them out of
 * stock when it is packed. The check and the capture both begin with `readUnpackedOrder`, which
 * gives null when nothing is left to take, and both go through `findShortfalls`. The capture then
 * records a negative movement for each line that needs goods, and lastly marks the sale and its
 * transaction as captured. Movement ids are derived from sale and line, so a later run can tell
 * which lines have had theirs. The other readers tell where goods left from and which lines a sale
 * has.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { nowIso } from '@/lib/dates/time';
import { packingIdForLine } from '@/lib/ids/stable-ids';
import type { SupplyLine } from '@/lib/orders/short-pick';
import { addBaseQuantities, locationSaleFits, partTolerance, roundBaseQuantity } from '@/lib/quantities/base';
import { stackRowsToPackagingUnits } from '@/lib/quantities/packaging';
import {
  buildDeliverySourcePatch,
  readDeliveryFieldsFromSource,
  type StockSourceType,
} from '@/lib/sales/delivery-source';
import {
  type CaptureLine,
  captureBaseQuantity,
  DeliverySaleStockShortError,
  type StockShortfall,
} from '@/lib/sales/stock-shortfall';
import { groupBy } from '@/lib/values/group-by';
import { readRecord } from '@/lib/values/server-row';
import { readSellOptions } from '@/services/catalog/product-service/sell-options';
import { readUnits } from '@/services/catalog/units/unit-stacks';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { recordInventoryAdjustment, type StockMovementPayload } from '@/services/stock/movements';
import { getFloorLocationId, isBalancesCanonical } from '@/services/stock/places';
import { inWholePieces } from './whole-pieces';

// An order to be delivered takes its stock when it is packed, once.

interface Packing {
  saleId: string;
  storeId: string;
  /** In place of what the sale itself says. */
  locationId?: string | null;
  sourceType?: StockSourceType | null;
}

/** By place and product. Orders that are packed together share one, so that each finds what those before it leave. */
export type PromisedStock = Map<string, number>;

/**
 * Writes nothing to the database, but adds this order's needs to `promised`, so the order of calls
 * decides who comes up short. An empty list with a null `sourceType` means that there is nothing
 * to take; with a source type it means that the goods suffice.
 */
export function findDeliverySaleStockShortfalls(
  packing: Packing & { supplyLines?: readonly SupplyLine[]; promised?: PromisedStock },
): Promise<{ shortfalls: StockShortfall[]; sourceType: StockSourceType | null }> {
  return withLocalDb(async (db) => {
    const order = await readUnpackedOrder(db, packing);
    if (!order) return { shortfalls: [], sourceType: null };
    const shortfalls = await findShortfalls(db, order, packing.supplyLines, packing.promised);
    return { shortfalls, sourceType: order.sourceType };
  });
}

export interface StockCapture {
  captured: boolean;
  adjustments: StockMovementPayload[];
}

/** As a write of its own, or as a step of the caller's. Fails with `DeliverySaleStockShortError` when goods are missing. */
export function captureDeliverySaleStock(
  packing: Packing & { cashierId?: string | null },
  write?: LocalWrite,
): Promise<StockCapture> {
  if (write) return capture(write, packing);
  const label = `captureDeliverySaleStock:${packing.saleId}`;
  return writeLocally({ reason: 'sale-stock-captured', tables: [], label }, (own) => capture(own, packing));
}

const REASONS: Readonly<Record<StockSourceType, string>> = {
  agent_bag: 'Field visit fulfill (Van Inventory)',
  warehouse: 'Delivery sale pack (warehouse)',
  floor: 'Delivery sale pack (floor)',
};

async function capture(write: LocalWrite, packing: Packing & { cashierId?: string | null }): Promise<StockCapture> {
  // Read through the write's own connection, so the check below and the movements work from the
  // same state of the order.
  const order = await readUnpackedOrder(write.db, packing);
  if (!order) return { captured: false, adjustments: [] };
  const { saleId, storeId, locationId, sourceType } = order;
  // Checked for the whole order before the first movement, so one missing product stops the
  // packing before the other products are taken. No supply lines are passed here: a reduced supply
  // counts only once it is stored on the sale's lines.
  const shortfalls = await findShortfalls(write.db, order);
  if (shortfalls.length > 0) throw new DeliverySaleStockShortError(shortfalls, sourceType);

  const timestamp = nowIso();
  const adjustments: StockMovementPayload[] = [];
  for (const line of order.lines) {
    const quantity = captureBaseQuantity(line);
    // A line without a product, or with nothing to supply, gets no movement. Only the mark set at
    // the end keeps such a line from being looked at again.
    if (!line.product_id || quantity === 0) continue;
    // Stock leaves, hence the minus: a line of 3 base units has a delta of -3. The id must stay
    // the one that `readUnpackedOrder` works out, or a line already taken would look untaken.
    const movement = {
      id: packingIdForLine(saleId, line.id),
      storeId,
      productId: line.product_id,
      locationId,
      delta: -quantity,
      reason: REASONS[sourceType],
      adjustmentType: 'sale',
      adjustedBy: packing.cashierId,
      referenceType: 'sale',
      referenceId: saleId,
      skipFloorInventory: sourceType !== 'floor',
      metadata: { saleId, saleItemId: line.id, fulfillment_source_type: sourceType },
      timestamp,
    };
    adjustments.push(await recordInventoryAdjustment(movement, write));
  }
  // Comes after the movements and runs even if no line needed one. The result then says `captured:
  // false`, though the order is marked and won't be read as unpacked again.
  await markCaptured(write, order, timestamp);
  return { captured: adjustments.length > 0, adjustments };
}

type UnpackedOrder = NonNullable<Awaited<ReturnType<typeof readUnpackedOrder>>>;

/** Null for a sale that was handed over at the till, or whose stock has been taken. */
async function readUnpackedOrder(db: ReadDb, { saleId, storeId, ...given }: Packing) {
  // The outer SELECT has no table, so there is one row even for an unknown id, with nulls for what
  // is missing and '[]' for no movements.
  const stored = await db.getFirstAsync<{ source: string | null; metadata: string | null; moves: string }>(
    `SELECT (SELECT source FROM sales WHERE id = ?1) AS source, (SELECT metadata FROM transactions WHERE id = ?1) AS metadata,
       (SELECT json_group_array(id) FROM inventory_adjustments WHERE reference_id = ?1 AND reference_type = 'sale') AS moves`,
    [saleId],
  );
  const metadata = readRecord(stored?.metadata) ?? {};
  // The sale's own source wins; the transaction's metadata stands in where the sale has none that
  // can be read.
  const source = readRecord(stored?.source) ?? metadata;
  const fields = readDeliveryFieldsFromSource(source);
  if (fields.fulfillment_mode === 'take_now' || fields.stock_captured_at) return null;
  // The movements count as a mark too: the server's copy of the sale may have replaced the one in its source. Where a
  // warehouse had not enough for some lines, those are still to be taken.
  const lines = await readCaptureLines(db, saleId);
  const moves = new Set<string>(JSON.parse(stored?.moves ?? '[]'));
  const left = lines.filter((line) => !moves.has(packingIdForLine(saleId, line.id)));
  // Lines less those left are the lines with a packing movement. With 3 lines and 2 packing
  // movements, 1 is left and 3 - 1 equals 2, so that line is still to be taken. With 3 lines and 2
  // movements under other ids, 3 are left and 0 is below 2: the stock went out in another way, and
  // the order counts as taken. A sale without lines ends here too.
  if (left.length === 0 || lines.length - left.length < moves.size) return null;

  const sourceType = given.sourceType ?? fields.fulfillment_source_type;
  const named = given.locationId ?? fields.fulfillment_source_location_id;
  // What the caller names goes before what the sale says. Only the floor has a place to fall back
  // on; for the other source types an unnamed place stays null.
  const locationId = named ?? (sourceType === 'floor' ? await getFloorLocationId(storeId, db) : null);
  return { saleId, storeId, source, metadata, sourceType, locationId, lines: left };
}

/** Where the goods of a sale left from. Null for an order that hasn't been packed. */
export async function readTakenStock(db: ReadDb, saleId: string, metadata: Record<string, unknown> | null) {
  const movement = await db.getFirstAsync<{ locationId: string | null }>(
    "SELECT location_id AS locationId FROM inventory_adjustments WHERE reference_id = ? AND reference_type = 'sale'",
    [saleId],
  );
  // A movement is proof enough, even if its location is null: the result is then an object holding
  // null, which differs from the plain null of an unpacked order.
  if (movement) return movement;
  // The movements of another till's sale may not be on this device.
  const delivery = readDeliveryFieldsFromSource(metadata);
  const isUnpacked = delivery.fulfillment_mode === 'deliver_later' && !delivery.stock_captured_at;
  return isUnpacked ? null : { locationId: delivery.fulfillment_source_location_id ?? null };
}

/**
 * Both queries give the same columns, so callers needn't know which table answered. The
 * transaction's lines are used only if the sale has no undeleted ones; they have no fulfilled
 * quantity, hence the NULL column.
 */
export async function readCaptureLines(db: ReadDb, saleId: string): Promise<CaptureLine[]> {
  const columns = 'id, product_id, quantity, base_quantity, conversion_factor';
  const lines = await db.getAllAsync<CaptureLine>(
    `SELECT ${columns}, fulfilled_selected_quantity FROM sale_items WHERE sale_id = ? AND COALESCE(deleted_at, '') = '' ORDER BY rowid`,
    [saleId],
  );
  if (lines.length > 0) return lines;
  return db.getAllAsync(
    `SELECT ${columns}, NULL AS fulfilled_selected_quantity FROM transaction_items WHERE transaction_id = ? ORDER BY rowid`,
    [saleId],
  );
}

/**
 * Compares need and stock per product, not per line, since two lines of one product draw on the
 * same goods. `promised` is changed in place. With 10 in stock, a first order needing 6 leaves 4
 * for the next; if that one needs 5 it is short, unless the tolerance covers it.
 */
async function findShortfalls(
  db: ReadDb,
  order: UnpackedOrder,
  supplyLines: readonly SupplyLine[] = [],
  promised: PromisedStock = new Map(),
): Promise<StockShortfall[]> {
  const supply = supplyLines.length > 0 ? await inWholePieces(db, order.saleId, supplyLines) : [];
  const needs = new Map<string, number>();
  for (const line of order.lines) {
    // A quantity from the supply lines goes in place of the stored one; undefined leaves
    // `captureBaseQuantity` with the line alone.
    const supplied = supply.find(({ itemId }) => itemId === line.id)?.fulfilledSelectedQuantity;
    const quantity = captureBaseQuantity(line, supplied);
    if (line.product_id && quantity > 0)
      needs.set(line.product_id, addBaseQuantities([needs.get(line.product_id), quantity]));
  }
  const stock = await readStock(db, order, [...needs.keys()]);
  const optionsOf = await readSellOptions(db, [...needs.keys()], order.storeId);
  // The tolerance depends on how the product was sold in this order: by which factor, in fractions
  // or not, and weighed or not. A line doesn't name its sell option, so a weighed one is
  // recognised by an equal conversion factor.
  const toleranceOf = (productId: string) => {
    const weighed = optionsOf(productId).sell_options?.filter((option) => option.is_weighed) ?? [];
    return partTolerance(
      order.lines
        .filter((line) => line.product_id === productId)
        .map(({ conversion_factor: factor, quantity }) => ({
          factor,
          isFractional: !Number.isInteger(quantity),
          isWeighed: weighed.some((option) => option.conversion_factor === factor),
        })),
    );
  };
  const shortfalls = stock
    .map(({ productId, name, quantity }) => {
      const place = `${order.locationId}:${productId}`;
      const [needed, taken] = [needs.get(productId) ?? 0, promised.get(place) ?? 0];
      // Set before the filter, so an order that comes up short holds its claim as well. With 10 in
      // stock and 12 needed, the next order finds -2 available.
      promised.set(place, addBaseQuantities([taken, needed]));
      return { productId, name: name || 'An item', needed, available: roundBaseQuantity((quantity ?? 0) - taken) };
    })
    .filter(({ productId, available, needed }) => !locationSaleFits(available, needed, toleranceOf(productId)));
  // Units are read for the short products only; they let the shortfall be told in packaging units.
  const units = groupBy(
    await readUnits(
      shortfalls.map(({ productId }) => productId),
      db,
    ),
    (unit) => unit.product_id,
  );
  return shortfalls.map((short) => ({
    ...short,
    units: stackRowsToPackagingUnits(units.get(short.productId) ?? []),
  }));
}

async function readStock(
  db: ReadDb,
  { storeId, sourceType, locationId }: UnpackedOrder,
  productIds: readonly string[],
) {
  const hasBalances = await isBalancesCanonical(storeId, db);
  const placeId = locationId ?? (hasBalances ? await getFloorLocationId(storeId, db) : null);
  // Balances by place need a known place, and for the floor they must also be canonical. Otherwise
  // the store's `inventory` row is read, even if the floor's location id is known.
  const isByPlace = placeId !== null && (sourceType !== 'floor' || hasBalances);
  // Either query has one placeholder, which stands before that of `json_each`; the place or store
  // id must therefore be bound first.
  const quantity = isByPlace
    ? 'SELECT SUM(quantity_base) FROM inventory_balances WHERE product_id = wanted.value AND location_id = ?'
    : 'SELECT quantity FROM inventory WHERE product_id = wanted.value AND store_id = ?';
  // Starting from the wanted ids gives a row for each product, in the order asked. One without
  // stock comes back with a null quantity, which counts as 0, instead of dropping out of the
  // check.
  return db.getAllAsync<{ productId: string; name: string | null; quantity: number | null }>(
    `SELECT wanted.value AS productId, (SELECT name FROM products WHERE products.id = wanted.value) AS name, (${quantity}) AS quantity
     FROM json_each(?) wanted ORDER BY wanted.key`,
    [isByPlace ? placeId : storeId, JSON.stringify(productIds)],
  );
}

async function markCaptured({ db, touch }: LocalWrite, order: UnpackedOrder, at: string): Promise<void> {
  // Keeps the other fields of the source and records the type and place really used, which may be
  // the caller's choice. `readTakenStock` falls back on these fields where there are no movements.
  const source = {
    ...order.source,
    ...buildDeliverySourcePatch({
      fulfillmentMode: 'deliver_later',
      fulfillmentSourceType: order.sourceType,
      fulfillmentSourceLocationId: order.locationId,
    }),
    stock_captured_at: at,
    stockCapturedAt: at,
  };
  const params = (record: object) => [JSON.stringify(record), at, order.saleId];
  // The sale is set to unsynced along with its new source. The transaction gets the same fields
  // over its own metadata, so the two agree on the mark whichever is read.
  await db.runManyAsync([
    { sql: 'UPDATE sales SET source = ?, updated_at = ?, synced = 0 WHERE id = ?', params: params(source) },
    {
      sql: 'UPDATE transactions SET metadata = ?, updated_at = ? WHERE id = ?',
      params: params({ ...order.metadata, ...source }),
    },
  ]);
  touch(['sales', 'transactions']);
}
