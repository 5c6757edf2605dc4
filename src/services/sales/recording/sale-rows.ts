/*
 * Writes one sale into two sets of tables, transactions with transaction_items and sales with
 * sale_items, from a single header and its serialized lines. Both header rows carry the sale's id,
 * and each drops the header fields that it has no column for or keeps in another form. All the
 * statements go to one runManyAsync call on the connection that the caller passes in, so the rows
 * belong to the caller's write.
 */
import type { LocalDb, SqlStatement, SqlValue } from '@/db';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import { paidStateAtCheckout } from '@/lib/sales/recording/paid-state';
import type { SerializedLine } from '@/lib/sales/recording/sale-lines';
import type { CheckoutMetadata } from '@/lib/sales/tenders';
import { jsonText } from '@/lib/values/server-row';

/** A sale as the server takes it. */
export interface SaleHeader {
  id: string;
  store_id: string;
  cashier_id: string | null;
  customer_id: string | null;
  visit_id: string | null;
  subtotal_cents: number;
  tax_cents: number;
  discount_cents: number;
  total_cents: number;
  total_amount_cents: number;
  tax_breakdown: unknown;
  payment_method: string;
  payment_status: string;
  payment_ref: string | null;
  notes: string | null;
  metadata: CheckoutMetadata & { source: CheckoutMetadata };
  partner_id: string | null;
  price_book_id: string | null;
  created_at: string;
  updated_at: string;
}

export interface NewSale {
  header: SaleHeader;
  lines: readonly SerializedLine[];
  idempotencyKey: string;
  lifecycleStatus: string;
  outlet: { merchant_id: string | null; currency_code: string | null } | null;
}

type Row = Readonly<Record<string, SqlValue>>;

/** The till's record of the sale and the commerce record, each with its lines, in one call. */
export async function insertSaleRows(db: LocalDb, sale: NewSale): Promise<void> {
  const { id, created_at } = sale.header;
  // The sku and barcode are dropped from the rows only: the caller queues its own untouched lines
  // for the server.
  const lines = sale.lines.map(({ sku, barcode, metadata, ...line }) => ({
    ...line,
    metadata: jsonText(metadata),
    created_at,
  }));
  // The prior price, unit cost and approval of a line are kept in transaction_items alone.
  const commerceLines = lines.map(
    ({ prior_unit_price_cents, unit_cost_cents, agreed_approver_user_id, agreed_approved_at, ...line }) => line,
  );
  await db.runManyAsync([
    ...inserts('transactions', [tillRowOf(sale)]),
    ...inserts('sales', [commerceRowOf(sale)]),
    ...inserts('transaction_items', lines, { transaction_id: id }),
    ...inserts('sale_items', commerceLines, { sale_id: id }),
  ]);
}

/** The rows have the same columns, besides those that have one value in all of them. */
function inserts(table: string, rows: readonly Row[], shared: Row = {}): SqlStatement[] {
  // Names come from the first row and values go in by position, so the rows must have their keys
  // in the same order. A shared name must not also be in a row, or there would be one column for
  // two values.
  const columns = Object.keys({ ...rows[0], ...shared });
  const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${sqliteInPlaceholders(columns.length)})`;
  return rows.map((row) => ({ sql, params: [...Object.values(row), ...Object.values(shared)] }));
}

function tillRowOf({ header }: NewSale): Row {
  const { discount_cents, tax_breakdown, metadata, ...columns } = header;
  // The discount and tax breakdown are stored only in sales, and requeueing a lost sale reads them
  // back from there. It also passes over a sale whose synced is 1.
  return { ...columns, metadata: JSON.stringify(metadata), synced: 0, upload_intent: 1 };
}

function commerceRowOf({ header, outlet, idempotencyKey, lifecycleStatus }: NewSale): Row {
  const { total_amount_cents, payment_status, tax_breakdown, metadata, ...columns } = header;
  const paidState = paidStateAtCheckout(header);
  // A sale that is not paid at checkout leaves both paid times null.
  const paidAt = paidState.buyer_payment_status === 'paid' ? header.created_at : null;
  const creditApplied = creditAppliedCentsFromMetadata(metadata);
  // The payment status is not copied, since paidState tells it in this table's own columns. An
  // applied credit of 0 leaves no creditApplied key in the source.
  return {
    ...columns,
    ...paidState,
    buyer_paid_at: paidAt,
    store_funds_received_at: paidAt,
    merchant_id: outlet?.merchant_id ?? null,
    currency: outlet?.currency_code ?? null,
    channel: String(metadata.source.channel),
    origin_platform: 'pos',
    tax_breakdown: jsonText(tax_breakdown),
    fulfillment_status: String(metadata.fulfillment_status),
    lifecycle_status: lifecycleStatus,
    source: JSON.stringify({ ...metadata.source, ...(creditApplied > 0 && { creditApplied }) }),
    placed_at: header.created_at,
    idempotency_key: idempotencyKey,
    // Whatever the server sends of the sale is newer.
    version: 0,
    synced: 0,
  };
}
