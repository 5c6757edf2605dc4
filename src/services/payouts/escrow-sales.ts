import { type ReadDb, withLocalDb } from '@/db';
import { isInEscrowSql } from '@/db/sale-sql';
import type { EscrowLedgerRecord, LedgerItem, PayoutRange } from '@/lib/payouts/ledger';
import { creditAppliedCentsFromMetadata } from '@/lib/sales/part-paid';
import { saleChannelOfRow } from '@/lib/sales/sale-record';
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
}

const paidOutSql = (table: 'sales' | 'orders', placedAt: string) =>
  `SELECT id FROM ${table} INDEXED BY idx_${table}_paid_out
   WHERE store_id = ?1 AND escrow_status = 'released' AND ${placedAt} >= ?2 AND ${placedAt} <= ?3`;

const heldSql = (table: 'sales' | 'orders') =>
  `SELECT id FROM ${table} INDEXED BY idx_${table}_in_escrow WHERE store_id = ?1 AND ${isInEscrowSql()}`;

const COLUMNS = `s.id, s.channel, s.origin_platform, s.source, s.total_cents, s.placed_at,
  COALESCE(c.name, o.customer_name) AS customer_name,
  COALESCE(s.escrow_status, o.escrow_status) AS escrow_status,
  COALESCE(s.payout_status, o.payout_status) AS payout_status,
  COALESCE(s.escrow_hold_reason, o.escrow_hold_reason) AS escrow_hold_reason,
  COALESCE(o.marketplace_net_payout_cents, s.escrow_cents) AS net_cents`;

/** All that is held, however old, and what was placed in the range and paid out since. Newest first. */
export function readEscrowSales(storeId: string, { start, end }: PayoutRange): Promise<EscrowLedgerRecord[]> {
  return withLocalDb(async (db) => {
    const parts = [
      heldSql('sales'),
      heldSql('orders'),
      paidOutSql('sales', 'placed_at'),
      paidOutSql('orders', 'created_at'),
    ];
    return readRecords(db, parts, [storeId, start ?? '', end ?? '9999']);
  });
}

/** What is held now. */
export const readHeldSales = (storeId: string): Promise<EscrowLedgerRecord[]> =>
  withLocalDb((db) => readRecords(db, [heldSql('sales'), heldSql('orders')], [storeId]));

async function readRecords(db: ReadDb, parts: readonly string[], params: string[]): Promise<EscrowLedgerRecord[]> {
  const rows = await db.getAllAsync<EscrowSaleRow>(
    `SELECT ${COLUMNS} FROM (${parts.join(' UNION ')}) wanted CROSS JOIN sales s ON s.id = wanted.id
     LEFT JOIN orders o ON o.id = s.id LEFT JOIN customers c ON c.id = s.customer_id
     WHERE s.deleted_at IS NULL ORDER BY s.placed_at DESC`,
    params,
  );
  return rows.map((row) => {
    const source = readRecord(row.source);
    return {
      id: row.id,
      saleChannel: saleChannelOfRow(row),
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
  });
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
