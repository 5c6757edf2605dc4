import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { chunkList } from '@/db/sql-helpers';
import { nowIso } from '@/lib/dates/time';
import { visitIdFromLedgerRow } from '@/lib/sales/sale-origin';
import { filledText, numberOr, readRecord, type ServerRow } from '@/lib/values/server-row';
import {
  resolveIncomingSaleFulfillmentStatus,
  SALE_FULFILLMENT_UPSERT_SQL,
  shouldSkipSaleApply,
} from './sale-fulfillment';
import {
  deferSaleItemProjection,
  reconcileSaleItemProjections,
  type SaleItemProjectionBatch,
} from './sale-item-projection';

export interface IncomingSale {
  /** The server's copy; a realtime change carries only some of its columns. */
  row: ServerRow;
  version?: number;
  timestamp: string;
}

const SALES_A_PAGE = 500;

const SALES = mapRows('sales', {
  aliases: { store_id: ['tenant_id'] },
  defaults: {
    source: '{}',
    subtotal_cents: 0,
    tax_cents: 0,
    shipping_cents: 0,
    discount_cents: 0,
    total_cents: 0,
    amount_paid_cents: 0,
  },
  fixed: { synced: 1, visit_id: visitIdFromLedgerRow },
  skipOnUpdate: ['created_at'],
  onUpdate: { fulfillment_status: SALE_FULFILLMENT_UPSERT_SQL },
});

export async function upsertSaleFromSync(
  db: LocalDb,
  row: ServerRow,
  version: number | undefined,
  timestamp: string,
): Promise<void> {
  await upsertSalesFromSync(db, [{ row, version, timestamp }]);
}

/**
 * Writes the server's copies of sales, in their order, leaving stored ones alone that are as new or newer. With `replace`
 * the stored copies don't count: a snapshot is also there to put them right.
 */
export async function upsertSalesFromSync(
  db: LocalDb,
  sales: readonly IncomingSale[],
  { replace = false }: { replace?: boolean } = {},
): Promise<void> {
  for (const page of chunkList(sales, SALES_A_PAGE)) {
    const ids = replace ? [] : page.map(({ row }) => row.id);
    const stored = await db.getAllAsync<ServerRow & { id: string }>(
      'SELECT * FROM sales WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(ids)],
    );
    const known = new Map<unknown, ServerRow>(stored.map((sale) => [sale.id, sale]));
    const changed = new Map<unknown, ServerRow>();
    for (const sale of page) {
      const next = planSaleUpsert(known.get(sale.row.id), sale);
      if (!next) continue;
      known.set(sale.row.id, next);
      changed.set(sale.row.id, next);
    }
    await applyMappedRows(db, SALES, [...changed.values()], nowIso());
  }
}

/**
 * The till's record of a sale tells the sale where its goods are. After a pull by time the feed brings old records once
 * more, which take a sale back that is further on; only the copy that the sale already has then puts it right.
 */
const mayHaveSlippedBack = (stored: ServerRow, row: ServerRow, version: number | undefined): boolean =>
  stored.version === version &&
  Boolean(row.fulfillment_status) &&
  ![row.fulfillment_status, 'not_required'].includes(stored.fulfillment_status);

/** The row to store, or null when the stored one stays. */
function planSaleUpsert(stored: ServerRow | undefined, { row, version, timestamp }: IncomingSale): ServerRow | null {
  const storedStatus = filledText(stored?.fulfillment_status);
  const incomingStatus = row.fulfillment_status ?? row.fulfillmentStatus;
  const isStale =
    stored &&
    !mayHaveSlippedBack(stored, row, version) &&
    shouldSkipSaleApply({
      existingVersion: numberOr(stored.version, 0),
      incomingVersion: version,
      existingFulfillment: storedStatus,
      incomingFulfillment: incomingStatus,
    });
  if (isStale) return null;

  const sale: ServerRow = stored ? { ...stored, ...row, fulfillment_status: incomingStatus } : row;
  return {
    ...sale,
    // The upsert reads it as JSON; text that isn't would fail the whole page.
    source: readRecord(sale.source) ? sale.source : '{}',
    fulfillment_status: resolveIncomingSaleFulfillmentStatus(sale, storedStatus),
    version: version || 1,
    created_at: sale.created_at ?? timestamp,
    updated_at: row.updated_at ?? timestamp,
  };
}

const SALE_ITEMS = mapRows('sale_items', {
  filledColumns: [
    'product_id',
    'selected_uom_id',
    'selected_uom_name',
    'selected_uom_abbreviation',
    'tax_cents',
    'version',
    'deleted_at',
    'short_reason',
  ],
  defaults: {
    selected_quantity: (item) => item.quantity,
    base_quantity: (item) => item.quantity,
    conversion_factor: 1,
    tax_cents: 0,
    version: 1,
    unavailable_selected_quantity: 0,
  },
  skipOnUpdate: ['created_at'],
  preserveIfNull: ['price_source', 'public_unit_price_cents'],
});

export interface IncomingSaleLine {
  row: ServerRow;
  timestamp: string;
}

export async function upsertSaleItemFromSync(
  db: LocalDb,
  row: ServerRow,
  timestamp: string,
  projection?: SaleItemProjectionBatch,
): Promise<void> {
  await upsertSaleLinesFromSync(db, [{ row, timestamp }], projection);
}

/** The same for lines that arrived together. */
export async function upsertSaleItemsFromSync(
  db: LocalDb,
  items: readonly ServerRow[],
  timestamp: string,
  projection?: SaleItemProjectionBatch,
): Promise<void> {
  const lines = items.map((row) => ({ row, timestamp }));
  await upsertSaleLinesFromSync(db, lines, projection);
}

/** Writes the server's copies of sale lines. Without a batch, doubled lines of their sales are removed at once. */
export async function upsertSaleLinesFromSync(
  db: LocalDb,
  lines: readonly IncomingSaleLine[],
  projection?: SaleItemProjectionBatch,
): Promise<void> {
  await applyMappedRows(db, SALE_ITEMS, lines, nowIso(), ({ row, timestamp }) => ({
    ...row,
    created_at: row.created_at ?? timestamp,
    updated_at: timestamp,
  }));

  const touched: SaleItemProjectionBatch = projection ?? new Map();
  for (const { row, timestamp } of lines) deferSaleItemProjection(touched, filledText(row.sale_id), timestamp);
  if (!projection) await reconcileSaleItemProjections(db, [...touched]);
}
