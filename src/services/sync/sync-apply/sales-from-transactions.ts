import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import type { SaleRow, TransactionRow } from '@/db/schema/rows';
import { writeRows } from '@/db/write-rows';
import { nowIso } from '@/lib/dates/time';
import { readRecord, type ServerRow } from '@/lib/values/server-row';
import { fulfillmentStatusOfTransaction, isThinPosSale, lifecycleOfFulfillment } from './sale-fulfillment';
import { sqlHasOrderLines } from './sale-item-projection';
import { upsertSaleItemsFromSync } from './sales';

// Sales of older versions, and some that the server sends, stand only in the till's record (`transactions`). The order,
// fulfilment and report screens read `sales`, so those are made from it.

interface Scope {
  storeId: string;
  /** Only these sales; without them all of the outlet. */
  saleIds?: readonly string[];
  /** Also gives their lines back to sales that have lost some. */
  repairLines?: boolean;
}

/** Makes the missing sales and gives their number. */
export async function writeSalesFromTransactions(db: LocalDb, scope: Scope): Promise<number> {
  const made = await makeMissingSales(db, scope);
  await makeMissingLines(db, scope.repairLines ? [...made, ...(scope.saleIds ?? [])] : made, scope);
  return made.length;
}

/** The same for a whole outlet, or for one sale, which also learns from its transaction where the goods are. */
export async function legacyLocalToSales(
  db: LocalDb,
  storeId: string,
  saleId?: string | null,
  { repairProjection = false }: { repairProjection?: boolean } = {},
): Promise<number> {
  if (!saleId) return writeSalesFromTransactions(db, { storeId });
  const made = await writeSalesFromTransactions(db, { storeId, saleIds: [saleId], repairLines: repairProjection });
  return made + (await advanceThinSale(db, saleId));
}

type TillSale = TransactionRow & { merchant_id: string | null; currency_code: string | null };

/** Version 0: whatever the server sends of the sale is newer than what is made up here. */
const SALES = mapRows('sales', { fixed: { version: 0 } });

async function makeMissingSales(db: LocalDb, { storeId, saleIds }: Scope): Promise<string[]> {
  const isMissing = (id: string) => `NOT EXISTS (SELECT 1 FROM sales sale WHERE sale.id = ${id})`;
  // Nearly all are there, so of those that are asked for the till's record is looked up last.
  const wanted = saleIds
    ? `till.id IN (SELECT value FROM json_each(?) WHERE ${isMissing('value')})`
    : `till.store_id = ? AND ${isMissing('till.id')}`;
  const missing = await db.getAllAsync<TillSale>(
    `SELECT till.*, outlet.merchant_id, outlet.currency_code
     FROM transactions till LEFT JOIN stores outlet ON outlet.id = till.store_id
     WHERE ${wanted} AND till.deleted_at IS NULL`,
    [saleIds ? JSON.stringify(saleIds) : storeId],
  );
  await applyMappedRows(db, SALES, missing, nowIso(), saleOfTransaction);
  return missing.map(({ id }) => id);
}

const OWED_METHODS = ['on_account', 'on-account', 'account', 'cod', 'cash_on_delivery', 'cheque', 'check'];
const CANCELLED = ['cancelled', 'canceled', 'void', 'voided'];

function saleOfTransaction(till: TillSale): ServerRow {
  const metadata = readRecord(till.metadata) ?? {};
  const source = readRecord(metadata.source) ?? {};
  const total = till.total_cents ?? till.total_amount_cents ?? 0;
  const status = fulfillmentStatusOfTransaction(metadata) ?? 'not_required';
  const paymentStatus = (till.payment_status ?? 'completed').trim().toLowerCase();
  const isPaid = ['completed', 'paid'].includes(paymentStatus) && !OWED_METHODS.includes(till.payment_method ?? '');
  const isMarketplace = String(source.platform ?? '').toLowerCase() === 'marketplace';
  return {
    ...till,
    channel: source.channel ?? (isMarketplace ? 'online_b2c' : 'in_store'),
    origin_platform: isMarketplace ? 'marketplace' : 'pos',
    total_cents: total,
    currency: till.currency_code,
    ...paymentOf(paymentStatus, isPaid, total),
    fulfillment_status: status,
    lifecycle_status: CANCELLED.includes(paymentStatus)
      ? 'cancelled'
      : (till.lifecycle_status ?? lifecycleOfFulfillment(status) ?? 'completed'),
    placed_at: till.created_at,
    source,
    legacy_transaction_id: till.id,
  };
}

function paymentOf(status: string, isPaid: boolean, total: number): ServerRow {
  if (isPaid) return { buyer_payment_status: 'paid', amount_paid_cents: total, store_funds_status: 'received' };
  // A sale on account is completed at the till and still owed.
  const buyerStatus = ['completed', 'paid'].includes(status) ? 'unpaid' : status;
  return { buyer_payment_status: buyerStatus, amount_paid_cents: 0, store_funds_status: 'not_received' };
}

async function advanceThinSale(db: LocalDb, saleId: string): Promise<number> {
  const sale = await db.getFirstAsync<Pick<SaleRow, 'origin_platform' | 'fulfillment_status'> & { metadata: unknown }>(
    `SELECT sale.origin_platform, sale.fulfillment_status, till.metadata
     FROM sales sale JOIN transactions till ON till.id = sale.id WHERE sale.id = ?`,
    [saleId],
  );
  const status = fulfillmentStatusOfTransaction(sale?.metadata);
  if (!sale || !status || !isThinPosSale(sale, status)) return 0;
  await writeFulfillmentStatus(db, [{ id: saleId, status }], nowIso());
  return 1;
}

/** A sale that was cancelled, voided or returned stays so: the till's record may be an old one that comes once more. */
export async function writeFulfillmentStatus(
  db: LocalDb,
  sales: readonly { id: string; status: string; updatedAt?: string }[],
  now: string,
): Promise<void> {
  await writeRows(
    db,
    `UPDATE sales SET fulfillment_status = ?, updated_at = ?, lifecycle_status = IIF(
       lifecycle_status IN ('cancelled', 'voided', 'returned'), lifecycle_status, COALESCE(?, lifecycle_status))
     WHERE id = ?`,
    sales,
    ({ id, status, updatedAt }) => [status, updatedAt ?? now, lifecycleOfFulfillment(status), id],
  );
}

/** A sale with lines of its order or of the server needs none from the till. */
async function makeMissingLines(db: LocalDb, saleIds: readonly string[], { repairLines }: Scope): Promise<void> {
  if (saleIds.length === 0) return;
  // In a repair, copies of the till's lines don't count: some of them are what is missing.
  const copy = repairLines
    ? 'AND line.id NOT IN (SELECT id FROM transaction_items WHERE transaction_id = line.sale_id)'
    : '';
  const ownLine = `EXISTS (SELECT 1 FROM sale_items line WHERE line.sale_id = till.transaction_id
    AND COALESCE(line.deleted_at, '') = '' ${copy})`;
  const lines = await db.getAllAsync(
    `SELECT till.*, till.transaction_id AS sale_id FROM json_each(?) AS wanted
     CROSS JOIN transaction_items till ON till.transaction_id = wanted.value
     WHERE till.deleted_at IS NULL AND NOT ${sqlHasOrderLines('till.transaction_id')} AND NOT ${ownLine}`,
    [JSON.stringify(saleIds)],
  );
  await upsertSaleItemsFromSync(db, lines, nowIso());
}
