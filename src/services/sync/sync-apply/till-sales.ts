import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, type MappingOptions, mapRows } from '@/db/mapped-row';
import { nowIso } from '@/lib/dates/time';
import { visitIdFromLedgerRow } from '@/lib/sales/sale-origin';
import { groupBy } from '@/lib/values/group-by';
import { filledText, type ServerRow, withColumns } from '@/lib/values/server-row';
import { hasPendingLocalSaleOnDb } from './unsent-index';

/** The server's copy of a till sale, with the lines that came with it. */
export interface PulledTillSale {
  row: ServerRow;
  items: readonly ServerRow[];
  /** The till has changed it since: the copy must not mark it as sent. */
  isUnsent?: boolean;
}

const TILL_SALE: MappingOptions = {
  aliases: { store_id: ['tenant_id'], cashier_id: ['user_id'] },
  defaults: {
    subtotal_cents: 0,
    tax_cents: 0,
    total_cents: 0,
    total_amount_cents: (sale) => sale.total_cents,
    updated_at: (sale) => sale.created_at,
  },
  fixed: { upload_intent: 0, synced: 1, visit_id: visitIdFromLedgerRow },
  skipOnUpdate: ['created_at', 'upload_intent'],
  preserveIfNull: ['partner_id', 'price_book_id', 'idempotency_key', 'lifecycle_status', 'version'],
  onUpdate: { cashier_id: "COALESCE(NULLIF(excluded.cashier_id, ''), transactions.cashier_id)" },
};
const TRANSACTIONS = mapRows('transactions', TILL_SALE);
const UNSENT_TRANSACTIONS = mapRows('transactions', {
  ...TILL_SALE,
  fixed: { ...TILL_SALE.fixed, synced: 0 },
  skipOnUpdate: ['created_at', 'upload_intent', 'synced'],
});

/** What a line of a till sale means by what it doesn't say. */
export const TILL_LINE_DEFAULTS: MappingOptions['defaults'] = {
  selected_quantity: (item) => item.quantity,
  base_quantity: (item) => item.quantity,
  conversion_factor: 1,
  unit_price_cents: 0,
  subtotal_cents: 0,
  tax_cents: 0,
  updated_at: (item) => item.created_at,
};

const TRANSACTION_ITEMS = mapRows('transaction_items', {
  aliases: { unit_price_cents: ['unit_price'], subtotal_cents: ['total_price'] },
  filledColumns: ['selected_uom_id', 'selected_uom_name', 'selected_uom_abbreviation', 'tax_cents'],
  defaults: TILL_LINE_DEFAULTS,
  // The till notes these for itself; the server's copy of a line needn't carry them.
  preserveIfNull: [
    'prior_unit_price_cents',
    'unit_cost_cents',
    'agreed_approver_user_id',
    'agreed_approved_at',
    'fulfilled_selected_quantity',
    'unavailable_selected_quantity',
    'short_reason',
  ],
});

/** Writes sales of the server over the till's record of them. Lines that didn't come along stay as they are. */
export async function applyTillSales(db: LocalDb, sales: readonly PulledTillSale[], now = nowIso()): Promise<void> {
  for (const [isUnsent, alike] of groupBy(sales, (sale) => sale.isUnsent === true)) {
    await applyMappedRows(db, isUnsent ? UNSENT_TRANSACTIONS : TRANSACTIONS, alike, now, ({ row }) => row);
  }
  const items = sales.flatMap(({ row, items }) =>
    items.map((item) => withColumns(item, { transaction_id: row.id, created_at: row.created_at })),
  );
  await applyTransactionItems(db, items, now);
}

export async function applyTransactionItems(db: LocalDb, items: readonly ServerRow[], now = nowIso()): Promise<void> {
  const names = await readProductNames(db, items);
  await applyMappedRows(db, TRANSACTION_ITEMS, items, now, (item) =>
    item.product_name ? item : { ...item, product_name: names.get(item.product_id) ?? 'Unknown Product' },
  );
}

async function readProductNames(db: LocalDb, items: readonly ServerRow[]): Promise<Map<unknown, string | null>> {
  const nameless = items.filter((item) => !item.product_name && item.product_id);
  if (nameless.length === 0) return new Map();
  const products = await db.getAllAsync<{ id: string; name: string | null }>(
    'SELECT id, name FROM products WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(nameless.map((item) => item.product_id))],
  );
  return new Map(products.map(({ id, name }) => [id, filledText(name)]));
}

/** One sale inside the caller's transaction. The caller has made sure that nothing of it is unsent. */
export async function applySyncedTransactionRows(
  db: LocalDb,
  row: ServerRow,
  items: readonly ServerRow[],
): Promise<void> {
  await applyTillSales(db, [{ row, items }]);
}

/** False, and nothing is written, while this device has unsent work on the sale. */
export function saveSyncedTransaction(row: ServerRow, items: readonly ServerRow[]): Promise<boolean> {
  return withDbTransaction(async (db) => {
    if (await hasPendingLocalSaleOnDb(db, filledText(row.id), filledText(row.store_id))) return false;
    await applySyncedTransactionRows(db, row, items);
    return true;
  }, `saveSyncedTransaction:${row.id}`);
}
