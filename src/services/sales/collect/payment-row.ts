/*
 * Reads what the collection code needs to know of a sale's money and decides whether money may
 * still be taken for it. One query joins the two records a sale can have, and the single-sale
 * reader and the guard are built on it. Callers that are about to write go through
 * requireCollectableSale, which throws, while callers that only show figures use the row and
 * saleIsClosedForCollection.
 */
import type { ReadDb } from '@/db';
import type { SaleMoneyRow } from '@/lib/sales/sale-due';
import { isSaleClosedForCollection } from '@/lib/sales/sale-money';

export const SALE_NOT_FOUND_MESSAGE = 'Sale not found';

/** A sale's money, from its commerce record and, where that is missing, from the till's. */
export interface SalePaymentRow extends Required<SaleMoneyRow> {
  id: string;
  store_id: string | null;
  customer_id: string | null;
  lifecycle_status: string | null;
  fulfillment_status: string | null;
  origin_platform: string | null;
  shipping_cents: number | null;
  delivery_settlement: string | null;
  delivery_payment_status: string | null;
}

export const readSalePaymentRow = async (db: ReadDb, saleId: string): Promise<SalePaymentRow | null> =>
  (await readSalePaymentRows(db, [saleId]))[0] ?? null;

/**
 * Ids with neither record are left out, so the result can be shorter than the list. No order is
 * promised: match rows by their id.
 */
export function readSalePaymentRows(db: ReadDb, saleIds: readonly string[]): Promise<SalePaymentRow[]> {
  const ofEither = ['store_id', 'customer_id', 'payment_method', 'total_cents', 'lifecycle_status'];
  // The deleted_at tests stand in the joins, not in WHERE, so a deleted record counts as missing
  // and the other one can still answer.
  return db.getAllAsync(
    `SELECT wanted.id, ${ofEither.map((column) => `COALESCE(s.${column}, t.${column}) AS ${column}`).join(', ')},
       s.amount_paid_cents, s.buyer_payment_status, s.fulfillment_status, s.origin_platform, s.short_supply_goods_cents,
       s.short_supply_shipping_cents, s.shipping_cents, s.delivery_settlement, s.delivery_payment_status,
       t.payment_status
     FROM (SELECT value AS id FROM json_each(?)) wanted LEFT JOIN sales s ON s.id = wanted.id AND s.deleted_at IS NULL
     LEFT JOIN transactions t ON t.id = wanted.id AND t.deleted_at IS NULL
     WHERE COALESCE(s.id, t.id) IS NOT NULL`,
    [JSON.stringify(saleIds)],
  );
}

export function saleIsClosedForCollection(row: SalePaymentRow): boolean {
  const states = { fulfillmentStatus: row.fulfillment_status, lifecycleStatus: row.lifecycle_status };
  // The two records can differ in payment status. One of them being closed is enough to close the
  // sale.
  return [row.buyer_payment_status, row.payment_status].some((paymentStatus) =>
    isSaleClosedForCollection({ paymentStatus, ...states }),
  );
}

export async function requireCollectableSale(
  db: ReadDb,
  saleId: string,
): Promise<SalePaymentRow & { store_id: string }> {
  const row = await readSalePaymentRow(db, saleId);
  // A sale without a store is treated as not found, since the ledger rows written later need one.
  if (!row?.store_id) throw new Error(SALE_NOT_FOUND_MESSAGE);
  if (saleIsClosedForCollection(row))
    throw new Error('This sale was cancelled or returned. No payment can be taken for it.');
  return { ...row, store_id: row.store_id };
}
