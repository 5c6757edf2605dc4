/*
 * Fetches sales for the order report and then the lines that belong to them. `readReportSales`
 * returns raw rows, which the caller turns into records and may filter before passing them to
 * `withLines`. Both work on the `db` they are given, so one caller can run them within the same
 * `withLocalDb` call.
 */
import type { ReadDb } from '@/db';
import { jsonKeySql } from '@/db/sale-sql';
import {
  linesOf,
  type OrderReportRecord,
  orderReportItemOf,
  type ReportItemRow,
  type ReportSaleRow,
} from '@/lib/orders/report/row';
import { groupBy } from '@/lib/values/group-by';
import type { Condition } from '@/services/sales/records/filter';
import { COLUMNS, PEOPLE_AND_ORDER } from '@/services/sales/records/sale-records';

/**
 * Where sale and order both have a value the sale's wins, except for the net payout, where the
 * order's comes first. `position` and `placed_at` are what the rows are sorted by, so a caller can
 * go on below the last row it got.
 */
const REPORT_COLUMNS = `${COLUMNS}, s.rowid AS position, s.placed_at, s.updated_at, s.synced,
  COALESCE(s.delivery_settlement, o.delivery_settlement) AS delivery_settlement,
  COALESCE(s.delivery_payment_status, o.delivery_payment_status) AS delivery_payment_status,
  o.fulfillment_status AS order_fulfillment_status, o.payment_confirmed_at AS order_payment_confirmed_at,
  o.delivered_at, o.department_name, o.escrow_dispute_reason,
  COALESCE(s.escrow_hold_reason, o.escrow_hold_reason) AS escrow_hold_reason, o.coupon_discount_cents,
  o.marketplace_commission_cents, COALESCE(o.marketplace_net_payout_cents, s.escrow_cents) AS marketplace_net_payout_cents`;

/** Newest first. The condition is on `sales s` and `transactions t`. */
export const readReportSales = (db: ReadDb, where: Condition, limit: number, index = '') =>
  db.getAllAsync<ReportSaleRow & { position: number }>(
    `SELECT ${REPORT_COLUMNS} FROM sales s ${index && `INDEXED BY ${index}`}
     LEFT JOIN transactions t ON t.id = s.id ${PEOPLE_AND_ORDER}
     WHERE ${where.sql} ORDER BY s.placed_at DESC, s.rowid DESC LIMIT ?`,
    [...where.params, limit],
  );

/** The commerce record's lines count, unless some of them haven't arrived yet. */
export async function withLines(db: ReadDb, orders: readonly OrderReportRecord[]): Promise<OrderReportRecord[]> {
  const read = async (table: string, column: string) => {
    // In SQLite, CROSS JOIN keeps the wanted ids as the outer loop, so lines are looked up per
    // order instead of scanning the table. Both tables' id columns come out as `transaction_id`,
    // so one grouping fits both.
    const rows = await db.getAllAsync<ReportItemRow>(
      `SELECT line.*, line.${column} AS transaction_id, COALESCE(p.sku, ${jsonKeySql('line.metadata', 'sku')}) AS product_sku,
         p.barcode AS product_barcode
       FROM json_each(?) wanted CROSS JOIN ${table} line ON line.${column} = wanted.value
       LEFT JOIN products p ON p.id = line.product_id WHERE COALESCE(line.deleted_at, '') = '' ORDER BY line.rowid`,
      [JSON.stringify(orders.map(({ id }) => id))],
    );
    return groupBy(rows, (row) => row.transaction_id);
  };
  const [ofTill, ofSale] = [await read('transaction_items', 'transaction_id'), await read('sale_items', 'sale_id')];
  return orders.map((order) => {
    const [tillLines, saleLines] = [ofTill.get(order.id) ?? [], ofSale.get(order.id) ?? []];
    // On a tie the sale's lines win: 3 against 3 takes `saleLines`, 2 against 3 takes `tillLines`.
    // An order with neither gets an empty list.
    const lines = saleLines.length >= tillLines.length ? saleLines : tillLines;
    return { ...order, ...linesOf(lines.map(orderReportItemOf)) };
  });
}
