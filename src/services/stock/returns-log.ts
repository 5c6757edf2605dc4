/*
 * Reads an outlet's returned goods from the local database, one row for each returned line with
 * the details of its return repeated on it. Quantities come out of SQL in the stock unit and are
 * then converted with the product's loose unit, so that a broken carton shows as pieces.
 */
import { withLocalDb } from '@/db';
import { jsonKeySql, returnsTableSql, standingReturnSql } from '@/db/sale-sql';
import { sqliteOrderableTimestamp } from '@/db/timestamps';
import { inParts } from '@/lib/quantities/base';
import type { ReturnLine } from '@/lib/stock/returns-log';
import { getLooseUnitsLocal } from '@/services/catalog/units/packaging';
import { OPEN_ROW_SQL } from '@/services/local-write';

export const RETURN_LOG_TABLES = ['transactions', 'transaction_items', 'sync_queue'];
/**
 * Counts lines, not returns, so at the limit the oldest return may come with only some of its
 * lines.
 */
export const MOST_RETURN_LINES = 2000;

/** In the stock unit, so that cartons and pieces add up. */
const RETURNED_SQL = 'ABS(COALESCE(ti.base_quantity, ti.quantity))';

/**
 * An empty text in the metadata becomes null, so that COALESCE goes on to the column behind it.
 */
const said = (key: string) => `NULLIF(${jsonKeySql('t.metadata', key)}, '')`;

/** The outlet's returned lines, newest first. Goods that never came weren't returned, whatever was refunded for them. */
export async function queryReturnLines(storeId: string): Promise<ReturnLine[]> {
  // Returned lines are stored with a negative quantity, which is why the units go through ABS. A
  // line without the condition `sellable` restocks 0. The refund is that of the whole return and
  // stands on each of its lines, so it mustn't be added up over lines. The queue is asked with
  // EXISTS because a join would repeat a line for each open queue row.
  const lines = await withLocalDb((db) =>
    db.getAllAsync<Omit<ReturnLine, 'hasPendingSync'> & { hasPendingSync: number }>(
      `SELECT t.id AS returnId, t.payment_ref AS originalTransactionId, c.name AS customerName,
         COALESCE(${said('refundMethod')}, t.payment_method) AS refundMethod,
         COALESCE(${said('reason')}, NULLIF(trim(t.notes), '')) AS headerReason,
         ${jsonKeySql('ti.metadata', 'reasonCode')} AS lineReasonCode,
         ti.product_id AS productId, COALESCE(NULLIF(p.name, ''), ti.product_name) AS productName, p.sku,
         ${RETURNED_SQL} AS units,
         IIF(${jsonKeySql('ti.metadata', 'condition')} = 'sellable', ${RETURNED_SQL}, 0) AS restockedUnits,
         ABS(COALESCE(t.total_amount_cents, t.total_cents, 0)) AS refundAmountCents, t.created_at AS createdAt,
         EXISTS (
           SELECT 1 FROM sync_queue WHERE entity_type = 'transactions' AND entity_id = t.store_id || ':' || t.id AND ${OPEN_ROW_SQL}
         ) AS hasPendingSync
       FROM ${returnsTableSql('t')}
       JOIN transaction_items ti ON ti.transaction_id = t.id AND ti.deleted_at IS NULL AND ti.quantity < 0
       LEFT JOIN products p ON p.id = ti.product_id
       LEFT JOIN customers c ON c.id = t.customer_id
       WHERE t.store_id = ? AND ${standingReturnSql('t')} AND ${said('type')} = 'return'
         AND ${jsonKeySql('ti.metadata', 'notSupplied')} IS NULL
       ORDER BY ${sqliteOrderableTimestamp('t.created_at')} DESC, t.id DESC LIMIT ${MOST_RETURN_LINES}`,
      [storeId],
    ),
  );
  // Lines without a product id are left out of this lookup but stay in the log.
  const loose = await getLooseUnitsLocal(lines.flatMap(({ productId }) => productId ?? []));
  return lines.map((line) => {
    const part = loose.get(line.productId ?? '')?.part;
    // With twelve tins to a carton, 0.3333 of a carton becomes 4 tins. Both figures are converted
    // alike, so they stay comparable.
    const [units, restockedUnits] = [inParts(line.units, part), inParts(line.restockedUnits, part)];
    // SQLite gives EXISTS as 0 or 1, and the line's type wants a boolean.
    return { ...line, units, restockedUnits, hasPendingSync: line.hasPendingSync === 1 };
  });
}
