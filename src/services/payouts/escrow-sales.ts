import { withLocalDb } from '@/db';
import { isInEscrowSql } from '@/db/sale-sql';
import type { EscrowLedgerRecord, LedgerItem, PayoutRange } from '@/lib/payouts/ledger';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import { saleChannelOfRow } from '@/lib/sales/sale-record';
import { compareText } from '@/lib/text/compare-text';
import { readRecord } from '@/lib/values/server-row';
import { readItemRowsBySale } from '@/services/sales/records/sale-records';

// Sales that were paid through the server, as its books stand on this device.

export const ESCROW_SALE_TABLES = ['sales', 'orders', 'customers'];

interface EscrowSaleRow {
  id: string;
  channel: string | null;
  origin_platform: string | null;
  source: string | null;
  customer_name: string | null;
  total_cents: number | null;
  placed_at: string;
  escrow_status: string | null;
  payout_status: string | null;
  escrow_hold_reason: string | null;
  net_cents: number | null;
  escrow_cents: number | null;
}

/** A sale at the till waits for no more than one slice. */
const SLICE = 500;

interface PaidOut {
  from: string;
  found: 's' | 'o';
  time: string;
}

/** Where sales that were paid out are found, by their time. Of an online order its own record knows it. */
const PAID_OUT: readonly PaidOut[] = [
  {
    from: 'sales s INDEXED BY idx_sales_paid_out LEFT JOIN orders o ON o.id = s.id',
    found: 's',
    time: 's.placed_at',
  },
  {
    from: 'orders o INDEXED BY idx_orders_paid_out CROSS JOIN sales s ON s.id = o.id',
    found: 'o',
    time: 'o.created_at',
  },
];

const heldSql = (table: 'sales' | 'orders') =>
  `SELECT id FROM ${table} INDEXED BY idx_${table}_in_escrow WHERE store_id = ?1 AND ${isInEscrowSql()}`;

const COLUMNS = `s.id, s.channel, s.origin_platform, s.source, s.total_cents, s.placed_at,
  COALESCE(c.name, o.customer_name) AS customer_name,
  COALESCE(s.escrow_status, o.escrow_status) AS escrow_status,
  COALESCE(s.payout_status, o.payout_status) AS payout_status,
  COALESCE(s.escrow_hold_reason, o.escrow_hold_reason) AS escrow_hold_reason,
  COALESCE(o.marketplace_net_payout_cents, s.escrow_cents) AS net_cents, s.escrow_cents`;

/**
 * All that is held, however old, and what was placed in the range and paid out since. Newest first. `pace` is awaited
 * between slices; a sale may be there twice.
 */
export async function readEscrowSales(
  storeId: string,
  { start, end }: PayoutRange,
  pace: () => Promise<void> = async () => {},
): Promise<EscrowLedgerRecord[]> {
  const records = await readHeldSales(storeId);
  for (const source of PAID_OUT) {
    let last: Found | undefined = { at: end ?? '9999', place: Number.MAX_SAFE_INTEGER };
    while (last) {
      await pace();
      const rows: PaidOutRow[] = await readPaidOutBefore(last, source, storeId, start);
      records.push(...rows.map(recordOf));
      last = rows[SLICE - 1];
    }
  }
  return records.sort((a, b) => compareText(b.orderDate, a.orderDate));
}

interface Found {
  at: string;
  place: number;
}
type PaidOutRow = EscrowSaleRow & Found;

const readPaidOutBefore = (last: Found, { from, found, time }: PaidOut, storeId: string, start: string | null) =>
  withLocalDb((db) =>
    db.getAllAsync<PaidOutRow>(
      `SELECT ${COLUMNS}, ${time} AS at, ${found}.rowid AS place FROM ${from} LEFT JOIN customers c ON c.id = s.customer_id
       WHERE ${found}.store_id = ?1 AND ${found}.escrow_status = 'released' AND ${time} >= ?2 AND ${time} <= ?3
         AND (${time} < ?3 OR ${found}.rowid < ?4) AND s.deleted_at IS NULL
       ORDER BY ${time} DESC, ${found}.rowid DESC LIMIT ${SLICE}`,
      [storeId, start ?? '', last.at, last.place],
    ),
  );

/** What is held now. */
export async function readHeldSales(storeId: string): Promise<EscrowLedgerRecord[]> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<EscrowSaleRow>(
      `SELECT ${COLUMNS} FROM (${heldSql('sales')} UNION ${heldSql('orders')}) held CROSS JOIN sales s ON s.id = held.id
       LEFT JOIN orders o ON o.id = s.id LEFT JOIN customers c ON c.id = s.customer_id WHERE s.deleted_at IS NULL`,
      [storeId],
    ),
  );
  return rows.map(recordOf);
}

function recordOf(row: EscrowSaleRow): EscrowLedgerRecord {
  const source = readRecord(row.source);
  return {
    id: row.id,
    // A till has prompted for it: that money is the outlet's to pay out, whatever order it was for.
    saleChannel: row.escrow_cents ? 'pos' : saleChannelOfRow(row),
    customerName: row.customer_name,
    escrowStatus: row.escrow_status,
    payoutStatus: row.payout_status,
    escrowHoldReason: row.escrow_hold_reason,
    totalCents: row.total_cents ?? 0,
    marketplaceNetPayoutCents: row.net_cents,
    creditAppliedCents: creditAppliedCentsFromMetadata(source),
    orderDate: row.placed_at,
    items: [],
    metadata: source,
  };
}

/** The lines of sales, read only for those that somebody opens or takes away. */
export async function readEscrowLines(saleIds: readonly string[]): Promise<Map<string, LedgerItem[]>> {
  const lines = await withLocalDb((db) => readItemRowsBySale(db, saleIds));
  return new Map(
    [...lines].map(([id, rows]) => [
      id,
      rows.map((row) => ({
        id: row.id,
        productName: row.product_name ?? '',
        quantity: row.quantity ?? 0,
        selectedQuantity: row.selected_quantity,
        selectedUomAbbreviation: row.selected_uom_abbreviation,
        selectedUomName: row.selected_uom_name,
        subtotalCents: row.subtotal_cents ?? 0,
      })),
    ]),
  );
}
