import { returnedSaleIdSql, returnsTableSql, SHORT_LINES_COLUMN, SOLD_COLUMNS, standingReturnSql } from '@/db/sale-sql';
import { createTaxTally, type TaxedRefund, type TaxRow } from '@/lib/reports/sales/tax';
import { outletClockSql, type ReportPeriod, readInSlices, readRows } from './period';
import { COMMERCE } from './sources';

/** What the period's sales collected, and what of that was handed back, on whichever day. */
export async function loadTaxRows(period: ReportPeriod): Promise<TaxRow[]> {
  const tally = createTaxTally();
  await readInSlices(
    period,
    COMMERCE,
    ({ where }) =>
      `SELECT s.tax_cents, s.tax_breakdown, ${SOLD_COLUMNS}, ${SHORT_LINES_COLUMN} FROM sales s WHERE ${where} AND ${COMMERCE.stands} AND NOT ${COMMERCE.isReturn}`,
    tally.collect,
  );
  for (const refund of await readRefunds(period)) tally.credit(refund);
  return tally.rows();
}

/** The server gives a return a row in `sale_returns`, under the return's id. Until that is here, its own row counts. */
async function readRefunds(period: ReportPeriod): Promise<TaxedRefund[]> {
  const { isInPeriod } = await outletClockSql(period, 's.placed_at');
  const ofCollectedSale = `r.store_id = ?1 AND s.deleted_at IS NULL AND ${COMMERCE.stands} AND ${isInPeriod}`;
  // One statement: between two, a sync could bring the row, and the return would be in neither.
  return readRows<TaxedRefund>(
    `SELECT r.total_refund_cents AS refund_cents, back.tax_cents AS refund_tax_cents, s.total_cents, s.tax_breakdown
     FROM sale_returns r CROSS JOIN sales s ON s.id = r.sale_id LEFT JOIN sales back ON back.id = r.id
     WHERE ${ofCollectedSale} AND r.deleted_at IS NULL
       AND COALESCE(r.refund_status, r.status, '') NOT IN ('cancelled', 'voided', 'failed')
     UNION ALL
     SELECT r.total_cents, r.tax_cents, s.total_cents, s.tax_breakdown
     FROM ${returnsTableSql('r')} CROSS JOIN sales s ON s.id = ${returnedSaleIdSql('r')}
     WHERE ${ofCollectedSale} AND ${standingReturnSql('r')}
       AND NOT EXISTS (SELECT 1 FROM sale_returns known WHERE known.id = r.id)`,
    [period.storeId],
  );
}
