import { withLocalDb } from '@/db';
import type { SaleItemRow, SaleRow } from '@/db/schema/rows';
import { sqliteExactTimestampSql } from '@/db/timestamps';
import type { ReceiptData, ReceiptLineItem, ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { RECEIPT_APP_NAME } from '@/lib/receipts/receipt-rules';
import { buildSaleReceiptData, type ReceiptOutlet } from '@/lib/receipts/sale-receipt';
import { readRecord } from '@/lib/values/server-row';

const PLACED_AT = `strftime('%Y-%m-%dT%H:%M:%fZ', ${sqliteExactTimestampSql('COALESCE(placed_at, created_at)')})`;

const lineOf = (row: SaleItemRow): ReceiptLineItem => ({
  product_id: row.product_id ?? '',
  product_name: row.product_name || 'Item',
  quantity: row.quantity || row.selected_quantity || 1,
  selected_quantity: row.selected_quantity,
  // Without it, two cartons of twelve would read "Base qty: 2".
  base_quantity: row.base_quantity,
  conversion_factor: row.conversion_factor,
  selected_uom_abbreviation: row.selected_uom_abbreviation || undefined,
  selected_uom_name: row.selected_uom_name || undefined,
  unit_price_cents: row.unit_price_cents ?? 0,
  subtotal_cents: row.subtotal_cents ?? 0,
  price_source: row.price_source,
  public_unit_price_cents: row.public_unit_price_cents,
});

/** The receipt of a finished sale, from its rows. Null when the sale is gone. */
export async function saleToReceiptData(saleId: string, outlet: ReceiptOutlet): Promise<ReceiptData | null> {
  const [sale, lines] = await withLocalDb((db) =>
    Promise.all([
      db.getFirstAsync<SaleRow & { placed_iso: string | null }>(
        `SELECT *, ${PLACED_AT} AS placed_iso FROM sales WHERE id = ? AND deleted_at IS NULL`,
        [saleId],
      ),
      db.getAllAsync<SaleItemRow>('SELECT * FROM sale_items WHERE sale_id = ? AND deleted_at IS NULL', [saleId]),
    ]),
  );
  if (!sale) return null;

  const breakdown = readRecord(sale.tax_breakdown);
  const transaction: ReceiptTransaction = {
    id: sale.id,
    store_id: sale.store_id ?? '',
    cashier_id: sale.cashier_id ?? '',
    cashier_name: sale.cashier_name || undefined,
    transaction_date: sale.placed_iso ?? Date.now(),
    tax_cents: sale.tax_cents ?? 0,
    discount_cents: sale.discount_cents,
    total_amount_cents: sale.total_cents ?? 0,
    payment_method: sale.payment_method || 'cash',
    status: 'completed',
    items: lines.map(lineOf),
    metadata: breakdown ? { tax_breakdown: breakdown } : {},
  };
  const data = buildSaleReceiptData(transaction, outlet);
  const store = { ...data.store, name: outlet.name || RECEIPT_APP_NAME, location: outlet.city || outlet.address_line1 };
  return { ...data, store, subtotal: sale.subtotal_cents ?? data.subtotal };
}
