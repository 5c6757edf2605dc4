/*
 * Reads sales out of the device's database, as lists, as one sale in detail, or as a customer's
 * purchases. A sale can have a commerce record in sales (s) and a till record in transactions (t)
 * under the same id; one shared column list merges the two and adds order, customer and cashier.
 * Lists go through one query function, either at once or slice by slice, and its rows are then
 * turned into records. Lines are fetched separately by sale id and matched in memory, which keeps
 * one row per sale in the main query.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { jsonKeySql } from '@/db/sale-sql';
import type { TransactionItemRow, TransactionRow } from '@/db/schema/rows';
import {
  type JoinedSaleRow,
  type SaleDetail,
  type SaleItemRow,
  type SalesRecord,
  saleLinesOf,
  salesRecordOf,
} from '@/lib/sales/sale-record';
import { groupBy } from '@/lib/values/group-by';
import { getLocalReturnedQuantities } from '../returns-history';
import { allOf, buildWhereClause, type Condition, condition, type SalesFilter } from './filter';

/**
 * An empty text counts as not deleted, like NULL. The column has no table prefix, so a query that
 * joins a second table with a deleted_at would fail as ambiguous.
 */
const LIVE_LINE = "COALESCE(deleted_at, '') = ''";

/** Columns that both records have; the commerce record's word counts. */
const ofEither = (...columns: string[]) =>
  columns.map((column) => `COALESCE(s.${column}, t.${column}) AS ${column}`).join(', ');

/**
 * Needs the aliases s, t, o, c and u in the query around it. Metadata is the exception to the
 * commerce record's precedence: there the till's comes first. The cashier's name is the user's
 * full name, else the name kept on the sale, else the username; two empty name parts trim to ''
 * and so fall through. A count of 0 live lines in sale_items becomes NULL, which lets the till's
 * lines be counted instead.
 */
export const COLUMNS = `
  ${ofEither('id', 'store_id', 'created_at', 'cashier_id', 'customer_id', 'visit_id', 'notes', 'lifecycle_status')},
  ${ofEither('subtotal_cents', 'tax_cents', 'total_cents', 'payment_method', 'payment_ref')},
  s.channel, s.origin_platform, s.source, s.fulfillment_status, s.buyer_payment_status, s.store_funds_status,
  s.discount_cents, s.shipping_cents, s.amount_paid_cents, s.tax_breakdown, s.short_supply_goods_cents,
  s.short_supply_shipping_cents, s.escrow_cents, s.fulfillment_batch_id,
  (SELECT name FROM inventory_locations WHERE id = ${jsonKeySql('s.source', 'fulfillment_source_location_id')}
    AND location_type = 'warehouse' AND ${jsonKeySql('s.source', 'fulfillment_mode')} = 'deliver_later') AS fulfil_from,
  (SELECT code FROM fulfillment_batches WHERE id = s.fulfillment_batch_id) AS fulfillment_batch_code,
  (SELECT assigned_to FROM fulfillment_batches WHERE id = s.fulfillment_batch_id) AS batch_assigned_to,
  COALESCE(t.metadata, s.metadata) AS metadata, t.payment_status,
  o.id AS order_id, o.status AS order_status, o.revenue_recognized,
  COALESCE(s.escrow_status, o.escrow_status) AS escrow_status, COALESCE(s.payout_status, o.payout_status) AS payout_status,
  o.expected_delivery_at, o.institution_name,
  COALESCE(o.shipping_address, o.customer_address, c.address) AS delivery_address,
  COALESCE(c.name, o.customer_name) AS customer_name, COALESCE(c.phone, o.customer_phone) AS customer_phone,
  COALESCE(NULLIF(TRIM(COALESCE(u.first_name, '') || ' ' || COALESCE(u.last_name, '')), ''), s.cashier_name, u.username)
    AS cashier_name,
  COALESCE(NULLIF((SELECT COUNT(*) FROM sale_items WHERE sale_id = s.id AND ${LIVE_LINE}), 0),
    (SELECT COUNT(*) FROM transaction_items WHERE transaction_id = t.id AND ${LIVE_LINE})) AS line_count`;

/**
 * Goes after s and t in a query, since the joins look at both. An order shares its id with the
 * sale.
 */
export const PEOPLE_AND_ORDER = `LEFT JOIN orders o ON o.id = COALESCE(s.id, t.id)
  LEFT JOIN customers c ON c.id = COALESCE(s.customer_id, t.customer_id)
  LEFT JOIN users u ON u.id = COALESCE(s.cashier_id, t.cashier_id)`;

/** Newest first. */
export function getSalesRecords(filter: SalesFilter): Promise<SalesRecord[]> {
  // The limit has to rule out slices, because it would apply to each slice anew: a limit of 10
  // over three slices could give 30 records. The other fields narrow the search enough for a
  // single query.
  const { fulfilmentQueueOnly, excludeSettledClean, customerId, startDate, limit } = filter;
  const searchesAllSales = fulfilmentQueueOnly && !excludeSettledClean && !customerId && !startDate && !limit;
  return searchesAllSales ? readInSlices(filter) : withLocalDb((db) => readRecords(db, filter));
}

/** A sale at the till waits for no more than one slice. */
const SLICE = 4000;

/** Only its metadata tells a settled order from a takeaway sale, so no index finds them. */
async function readInSlices(filter: SalesFilter): Promise<SalesRecord[]> {
  // Goes from the newest sales to the oldest. Say 9000 sales lie 700 to a day: the sale 4000
  // places down falls within a day, the slice takes that whole day and so holds a few more than
  // 4000, and the next starts at the day before.
  const slices: SalesRecord[][] = [];
  let older: Condition | null = null;
  do {
    const rest = allOf([condition('s.store_id = ?', filter.storeId), older]);
    // Each step takes the database by itself. One withLocalDb around the whole loop would hold it
    // until the last slice.
    const edge: { created_at: string | null } | null = await withLocalDb((db) =>
      db.getFirstAsync(
        `SELECT s.created_at FROM sales s WHERE ${rest.sql} ORDER BY s.created_at DESC LIMIT 1 OFFSET ${SLICE}`,
        rest.params,
      ),
    );
    // The edge belongs to this slice with >= and the next one starts with <. Sales of the same
    // moment thus stay together, and none is listed twice or lost between slices.
    const slice = [older, edge?.created_at ? condition('s.created_at >= ?', edge.created_at) : null];
    slices.push(await withLocalDb((db) => readRecords(db, filter, slice)));
    // No edge means that at most a slice's worth is left: this slice had no lower bound, and the
    // loop ends.
    older = edge?.created_at ? condition('s.created_at < ?', edge.created_at) : null;
  } while (older);
  // Slices were read newest first and are sorted within, so joining them keeps the order.
  return slices.flat();
}

async function readRecords(
  db: ReadDb,
  filter: SalesFilter,
  slice: readonly (Condition | null)[] = [],
): Promise<SalesRecord[]> {
  // The slice's bounds come after the filter, and allOf keeps the values with their conditions.
  // The limit's placeholder stands last in the query, so its value must be last as well.
  const { sql, params } = allOf([buildWhereClause(filter), ...slice]);
  // Open orders are few among the sales, and have an index of their own.
  const index =
    filter.fulfilmentQueueOnly && filter.excludeSettledClean && !filter.customerId
      ? 'INDEXED BY idx_sales_unsettled_orders'
      : '';
  // INDEXED BY is binding: SQLite refuses the query if that index can't serve it, so the filter's
  // conditions have to go on fitting the index. The rowid settles the order of sales with the same
  // moment, and a limit of -1 means no limit.
  const rows = await db.getAllAsync<JoinedSaleRow>(
    `SELECT ${COLUMNS} FROM sales s ${index} LEFT JOIN transactions t ON t.id = s.id ${PEOPLE_AND_ORDER}
     WHERE ${sql} ORDER BY s.created_at DESC, s.rowid DESC LIMIT ?`,
    [...params, filter.limit ?? -1],
  );
  return rows.map(salesRecordOf);
}

/** Also of a sale that stands in only one of its two records. Null for another outlet's. */
export function getSaleDetail(storeId: string, saleId: string): Promise<SaleDetail | null> {
  return withLocalDb((db) => readSaleDetail(db, storeId, saleId));
}

/**
 * Starts from a single row that holds the wanted id, so that either record may be absent. Both
 * being absent leaves the outlet NULL, which fails the comparison and gives null. A deletion mark
 * on either record hides the sale.
 */
export async function readSaleDetail(db: ReadDb, storeId: string, saleId: string): Promise<SaleDetail | null> {
  const row = await db.getFirstAsync<JoinedSaleRow>(
    `SELECT ${COLUMNS} FROM (SELECT ? AS id) wanted
       LEFT JOIN sales s ON s.id = wanted.id LEFT JOIN transactions t ON t.id = wanted.id ${PEOPLE_AND_ORDER}
       WHERE COALESCE(s.store_id, t.store_id) = ? AND COALESCE(s.deleted_at, t.deleted_at) IS NULL`,
    [saleId, storeId],
  );
  if (!row) return null;
  // A sale without lines has no entry in the map.
  const itemRows = (await readItemRowsBySale(db, [saleId])).get(saleId) ?? [];
  return {
    ...salesRecordOf(row),
    itemRows,
    items: saleLinesOf(itemRows, await getLocalReturnedQuantities(saleId, { db })),
  };
}

/** In the order in which they were rung up. */
export async function readItemRowsBySale(db: ReadDb, saleIds: readonly string[]): Promise<Map<string, SaleItemRow[]>> {
  // Table and column names go straight into the SQL, so they must be literals from this function;
  // the ids are bound as one JSON list. CROSS JOIN makes SQLite start from that list and look up
  // the lines by id. The sale's id comes out as transaction_id for both tables, so their rows can
  // be grouped alike.
  const read = async (table: string, column: string, ids: readonly string[]) => {
    const rows = await db.getAllAsync<SaleItemRow>(
      `SELECT line.*, line.${column} AS transaction_id, unit.type AS uom_type, unit.abbreviation AS uom_abbreviation
       FROM json_each(?) wanted CROSS JOIN ${table} line ON line.${column} = wanted.value
       LEFT JOIN global_units unit ON unit.id = line.selected_uom_id WHERE ${LIVE_LINE} ORDER BY line.rowid`,
      [JSON.stringify(ids)],
    );
    return groupBy(rows, (row) => row.transaction_id);
  };
  const lines = await read('sale_items', 'sale_id', saleIds);
  // The till's lines step in for a whole sale, when it has no live line in sale_items. Mixing both
  // tables for one sale would show its goods twice.
  const without = saleIds.filter((id) => !lines.has(id));
  return without.length === 0
    ? lines
    : new Map([...lines, ...(await read('transaction_items', 'transaction_id', without))]);
}

export type CustomerPurchase = SalesRecord & { firstItemName: string | null; itemNames: string[] };

/** With a cashier only that person's sales, for somebody who may see no others. */
export async function listCustomerOutletSales(of: {
  storeId: string;
  customerId: string;
  cashierId?: string | null;
}): Promise<CustomerPurchase[]> {
  // A blank customer id gives an empty list before the database is asked.
  const customerId = of.customerId.trim();
  if (!of.storeId || !customerId) return [];
  return withLocalDb(async (db) => {
    const records = await readRecords(db, { ...of, customerId, purchasesOnly: true });
    // Sorted by sale and then by age, so that the first name in a group is the first item. Lines
    // without a name are left out, and a sale with no named line gets an empty list and null.
    const lines = await db.getAllAsync<{ sale_id: string; name: string }>(
      `SELECT sale_id, product_name AS name FROM sale_items
       WHERE sale_id IN (SELECT value FROM json_each(?)) AND ${LIVE_LINE} AND product_name <> ''
       ORDER BY sale_id, created_at, id`,
      [JSON.stringify(records.map(({ id }) => id))],
    );
    const linesOfSale = groupBy(lines, (line) => line.sale_id);
    return records.map((record) => {
      const itemNames = (linesOfSale.get(record.id) ?? []).map(({ name }) => name);
      return { ...record, itemNames, firstItemName: itemNames[0] ?? null };
    });
  });
}

/** The till's records of a customer's sales with their lines, newest first. */
export function getTransactionsByCustomer(
  customerId: string,
  limit = 50,
  offset = 0,
): Promise<(TransactionRow & { items: TransactionItemRow[] })[]> {
  // Cuts the page from the sales first and then fetches the lines of just those, in one query.
  // With a join, the limit would count lines.
  return withLocalDb(async (db) => {
    const sales = await db.getAllAsync<TransactionRow>(
      'SELECT * FROM transactions WHERE customer_id = ? ORDER BY created_at DESC LIMIT ? OFFSET ?',
      [customerId, limit, offset],
    );
    const lines = await db.getAllAsync<TransactionItemRow>(
      'SELECT * FROM transaction_items WHERE transaction_id IN (SELECT value FROM json_each(?)) ORDER BY rowid',
      [JSON.stringify(sales.map(({ id }) => id))],
    );
    const linesOfSale = groupBy(lines, (line) => line.transaction_id);
    return sales.map((sale) => ({ ...sale, items: linesOfSale.get(sale.id) ?? [] }));
  });
}
