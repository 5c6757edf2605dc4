import { withLocalDb } from '@/db';
import { isOfGoodsSql, SHORT_LINES_COLUMN, settledCreditSql } from '@/db/sale-sql';
import { personNameSql } from '@/db/sql-helpers';
import { compareStoreInstantsDesc, parseStoreInstant } from '@/lib/dates/store-instant';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { paddedUtcWindow } from '@/lib/reports/business-range';
import {
  type CommercialSaleRow,
  commercialSaleOf,
  legacySaleOf,
  type StoredCommercialSale,
  type StoredLegacySale,
} from './commercial-row';

const NAMES = `${personNameSql('u')} AS seller_name, c.name AS buyer_name`;
const PEOPLE = 'LEFT JOIN users u ON u.id = s.cashier_id LEFT JOIN customers c ON c.id = s.customer_id';

/** Newest first. */
export function listCommercialSales(query: {
  storeId: string;
  startBusinessDate: string;
  endBusinessDate: string;
  maxRows?: number;
}): Promise<CommercialSaleRow[]> {
  const { startIso, endIso } = paddedUtcWindow(query.startBusinessDate, query.endBusinessDate);
  const params = [query.storeId, startIso, endIso];
  return withLocalDb(async (db) => {
    const sales = await db.getAllAsync<StoredCommercialSale>(
      `SELECT s.*, ${NAMES}, t.metadata AS checkout_metadata, mark.prior_amount_paid_cents AS prior_paid,
         ${settledCreditSql('s')} AS settled_credit_cents, ${SHORT_LINES_COLUMN}
       FROM sales s LEFT JOIN transactions t ON t.id = s.id
       LEFT JOIN sale_allocation_paid_marks mark ON mark.sale_id = s.id ${PEOPLE}
       WHERE s.store_id = ? AND s.deleted_at IS NULL AND s.placed_at BETWEEN ? AND ? AND ${isOfGoodsSql('s.source')}`,
      params,
    );
    const legacy = await db
      .getAllAsync<StoredLegacySale>(
        `SELECT s.*, ${NAMES} FROM transactions s ${PEOPLE}
         WHERE s.store_id = ? AND s.deleted_at IS NULL AND s.created_at BETWEEN ? AND ?
           AND NOT EXISTS (SELECT 1 FROM sales WHERE sales.id = s.id) AND ${isOfGoodsSql('s.metadata')}`,
        params,
      )
      .catch((error) => {
        console.warn('[commercial-source] legacy transactions read skipped', error);
        return [];
      });
    const rows = [...sales.map(commercialSaleOf), ...legacy.map(legacySaleOf)];
    rows.sort((a, b) => compareStoreInstantsDesc(a.placedAt, b.placedAt));
    return query.maxRows === undefined ? rows : rows.slice(0, Math.max(1, Math.floor(query.maxRows)));
  });
}

/** The conditions lead to an index, at whose two ends the answer lies. */
const HISTORY_TIMES = [
  ['sales', 'placed_at', 'TRUE'],
  ['sales', 'store_funds_received_at', 'store_funds_received_at > placed_at'],
  ['transactions', 'created_at', 'TRUE'],
  ['credit_transactions', 'created_at', 'TRUE'],
] as const;

/** The first and the last business day of which this device knows anything, with today between them. */
export async function loadTillHistoryBounds(storeId: string, timezone: string, now = new Date()) {
  const days = [businessDateInTimezone(now, timezone)];
  for (const [table, column, condition] of HISTORY_TIMES) {
    const times = `${table} WHERE store_id = ?1 AND deleted_at IS NULL AND ${condition} AND ${column} BETWEEN '1' AND '3'`;
    const sql = `SELECT (SELECT MIN(${column}) FROM ${times}) AS first, (SELECT MAX(${column}) FROM ${times}) AS last`;
    const row = await withLocalDb((db) => db.getFirstAsync<Record<'first' | 'last', string | null>>(sql, [storeId]));
    for (const at of [row?.first, row?.last]) {
      const instant = parseStoreInstant(at);
      if (instant) days.push(businessDateInTimezone(instant, timezone));
    }
  }
  return { start: days.reduce((a, b) => (b < a ? b : a)), end: days.reduce((a, b) => (b > a ? b : a)) };
}
