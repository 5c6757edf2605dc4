// No caller yet.

import { withLocalDb } from '@/db';
import { OUTLET_INVENTORY_PRODUCT_SQL } from '@/db/catalog-listings';
import type { InventoryAdjustmentRow, ProductRow } from '@/db/schema/rows';
import { personNameSql } from '@/db/sql-helpers';
import { CANONICAL_FLOOR_STOCK_EXPR, floorStockJoinsSql, outletFloorStockBinds } from '@/db/stock';

/**
 * Both dates are inclusive. A filter that is left out doesn't narrow the result, while the outlet
 * is required.
 */
interface MovementQuery {
  storeId: string;
  productId?: string;
  startDate?: Date;
  endDate?: Date;
}

/**
 * Conditions and values come from the same list, so the nth placeholder takes the nth value. A
 * caller with a further placeholder has to put it after the WHERE text and append its value, as
 * getInventoryMovements does with the limit.
 */
function movementFilter({ storeId, productId, startDate, endDate }: MovementQuery) {
  const conditions = Object.entries({
    'a.store_id = ?': storeId,
    'a.product_id = ?': productId,
    'a.created_at >= ?': startDate?.toISOString(),
    'a.created_at <= ?': endDate?.toISOString(),
  }).flatMap(([sql, value]) => (value === undefined ? [] : [{ sql, value }]));
  return { where: conditions.map(({ sql }) => sql).join(' AND '), params: conditions.map(({ value }) => value) };
}

type Movement = InventoryAdjustmentRow & {
  product_name: string | null;
  base_uom_id: string | null;
  adjusted_by_name: string;
};

/** Newest first. */
export function getInventoryMovements({ limit = -1, ...query }: MovementQuery & { limit?: number }) {
  // SQLite reads a negative limit as no limit, so the default of -1 returns all matching
  // movements.
  const { where, params } = movementFilter(query);
  return withLocalDb((db) =>
    db.getAllAsync<Movement>(
      `SELECT a.*, p.name AS product_name, p.base_uom_id,
         COALESCE(${personNameSql('u')}, 'Unknown') AS adjusted_by_name
       FROM inventory_adjustments a LEFT JOIN products p ON p.id = a.product_id LEFT JOIN users u ON u.id = a.adjusted_by
       WHERE ${where} ORDER BY a.created_at DESC LIMIT ?`,
      [...params, limit],
    ),
  );
}

const changeOf = (condition: string) => `TOTAL(quantity_change) FILTER (WHERE ${condition})`;
/**
 * The columns overlap: with 10 received, 3 sold and a correction of -2, additions are 10, sales 3,
 * removals 2, corrections -2 and the net change 5. The correction is in both removals, without its
 * sign, and corrections, with it.
 */
const SUMMARY = {
  total_additions: changeOf('quantity_change > 0'),
  total_removals: `ABS(${changeOf("quantity_change < 0 AND adjustment_type <> 'sale'")})`,
  total_sales: "TOTAL(ABS(quantity_change)) FILTER (WHERE adjustment_type = 'sale')",
  total_corrections: changeOf("adjustment_type = 'correction'"),
  total_transfers: changeOf("adjustment_type = 'transfer'"),
  total_consignments: changeOf("adjustment_type = 'consignment'"),
  net_change: 'TOTAL(quantity_change)',
};

/** In base units. */
export function getStockMovementSummary(query: MovementQuery) {
  const { where, params } = movementFilter(query);
  // With no GROUP BY there is one row even without movements, and TOTAL makes its figures 0 rather
  // than null.
  const columns = Object.entries(SUMMARY).map(([name, sql]) => `${sql} AS ${name}`);
  return withLocalDb((db) =>
    db.getFirstAsync<Record<keyof typeof SUMMARY, number>>(
      `SELECT ${columns.join(', ')} FROM inventory_adjustments a WHERE ${where}`,
      params,
    ),
  );
}

/**
 * The condition and the order go into the statement as text and bring no values along, so neither
 * may hold a placeholder.
 */
const productsWhere = (storeId: string, condition: string, order: string) =>
  withLocalDb((db) =>
    db.getAllAsync<ProductRow & { stock_quantity: number }>(
      `SELECT p.*, ${CANONICAL_FLOOR_STOCK_EXPR} AS stock_quantity FROM products p ${floorStockJoinsSql('?')}
       WHERE ${OUTLET_INVENTORY_PRODUCT_SQL} AND p.is_active = 1 AND ${condition} ORDER BY ${order}`,
      [...outletFloorStockBinds(storeId), storeId, storeId, storeId],
    ),
  );

const STOCK = `(${CANONICAL_FLOOR_STOCK_EXPR})`;

/** Unlike in the low-stock report, a product without a threshold of its own is never low here, nor is an empty shelf. */
export const getLowStockProducts = (storeId: string) =>
  productsWhere(storeId, `${STOCK} > 0 AND ${STOCK} <= p.low_stock_threshold`, STOCK);

/**
 * A stock below zero is in neither this list nor the low one.
 */
export const getOutOfStockProducts = (storeId: string) => productsWhere(storeId, `${STOCK} = 0`, 'p.name');
