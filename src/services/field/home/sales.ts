/*
 * Works out what a rep sold and collected, for the stops of the day, the sales mix, the product
 * goals and the best accounts. Today's facts start from the visits of the day and follow their
 * links to sales and payments. The other reads wrap the query from ownSalesSql, so they agree on
 * which sales are the rep's, and differ in the period and in whether open orders count. Parameters
 * are bound by position, so those of the wrapped query must stand where its text does.
 */
import type { ReadDb, SqlRow, SqlValue } from '@/db';
import { LINE_CENTS_SQL } from '@/db/sale-sql';
import { shelfJoinSql } from '@/db/shelves';
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import type { FocusTargetRow, MixRow } from '@/lib/field/home/goals';
import { placeHintFromAddress } from '@/lib/field/home/stops';
import { orderCountNote } from '@/lib/field/home-figures';
import type { FieldDatePreset, FieldTopAccount } from '@/lib/field/home-model';
import { tillBusinessRange } from '@/lib/reports/business-range';
import { sumCents } from '@/lib/sales/cents';
import { paidSaleIdOf } from '@/lib/sales/recording/ledger-rows';
import { type SoldRow, soldCentsOf, unpaidShortSupplyCents } from '@/lib/sales/unpaid-goods';
import { trimmedText } from '@/lib/values/words';
import {
  CLEARED_COLLECTION_PRED,
  type FieldScope,
  LIVE_SALE_PRED,
  OPEN_TICKET_STATUSES,
  SETTLED_SALE_STATUSES,
  SOLD_COLUMNS,
  visitScope,
} from '../sale-scope';
import { ownSalesSql } from './own-sales';

// What a rep sold, for the panels of their home.

const MOST_ACCOUNTS = 5;

interface VisitFacts {
  /**
   * True once one visit to the customer has ended, even if another is still open.
   */
  endedToday: boolean;
  soldCents: number;
  collectedCents: number;
}
/**
 * A customer without a visit today has no entry, which readers can tell from an entry of 0.
 */
export type TodayFacts = ReadonlyMap<string, VisitFacts>;

/**
 * Money by customer: what was sold or handed over on today's visits, and beside it what was collected on them for
 * anything else.
 */
export async function readTodayVisitFacts(db: ReadDb, scope: FieldScope, dayStart: string): Promise<TodayFacts> {
  const rep = visitScope('v', scope);
  // The three queries below begin with the same WITH text and add no placeholders of their own, so
  // one list serves them all.
  const params = [scope.storeId, ...rep.params, dayStart];
  // In SQLite a CROSS JOIN fixes the order: first the few visits of today, then the sales linked
  // to them.
  const soldOn = (link: string) => `SELECT s.id, today.customer_id, ${SOLD_COLUMNS}
     FROM today CROSS JOIN sales s ON s.${link} = today.id
     WHERE ${LIVE_SALE_PRED} AND s.fulfillment_status IN ${SETTLED_SALE_STATUSES}`;
  // UNION drops equal rows, so a sale booked and handed over on the same visit counts once. With
  // UNION ALL its money would double.
  const today = `WITH today AS (SELECT v.id, v.customer_id, v.status FROM agent_visits v
       WHERE v.store_id = ?${rep.sql} AND v.started_at >= ? AND v.deleted_at IS NULL AND v.status IS NOT 'cancelled'),
     sold AS (${soldOn('visit_id')} UNION ${soldOn('fulfillment_visit_id')})`;
  const visits = await db.getAllAsync<{ customer_id: string | null; ended: number }>(
    `${today} SELECT customer_id, status = 'ended' AS ended FROM today`,
    params,
  );
  const sales = await db.getAllAsync<SoldRow & { customer_id: string | null }>(`${today} SELECT * FROM sold`, params);
  // What was allocated to sales sold today is taken off, as it is already in the sold money: of
  // 5,000 collected with 2,000 for such a sale, 3,000 remain. ABS is there because payments are
  // stored as negative amounts.
  const collections = await db.getAllAsync<{
    customer_id: string | null;
    id: string;
    transaction_id: string | null;
    is_sold: number;
    cents: number;
  }>(
    `${today} SELECT today.customer_id, ct.id, ct.transaction_id, ct.transaction_id IN (SELECT id FROM sold) AS is_sold,
       ABS(ct.amount_cents) - COALESCE((SELECT SUM(pa.amount_cents) FROM payment_allocations pa
         WHERE pa.credit_transaction_id = ct.id AND pa.status = 'applied' AND pa.deleted_at IS NULL
           AND pa.sale_id IN (SELECT id FROM sold)), 0) AS cents
     FROM today CROSS JOIN credit_transactions ct ON ct.visit_id = today.id WHERE ${CLEARED_COLLECTION_PRED}`,
    params,
  );
  // Both tests are needed. Money for an older debt carries the id of the sale it came with, so
  // is_sold alone would drop it too. A row without a transaction_id gives null there and is kept.
  const others = collections.filter((row) => !(row.is_sold && paidSaleIdOf(row)));
  const facts = new Map<string, VisitFacts>();
  // Three kinds of rows get the same shape, so one loop can add them up. Visits put in zeros,
  // which gives a shop where nothing was sold an entry all the same.
  for (const row of [
    ...visits.map((visit) => ({ ...visit, soldCents: 0, collectedCents: 0 })),
    ...sales.map((sale) => ({ ...sale, ended: 0, soldCents: soldCentsOf(sale), collectedCents: 0 })),
    ...others.map((row) => ({ ...row, ended: 0, soldCents: 0, collectedCents: row.cents })),
  ]) {
    const customerId = trimmedText(row.customer_id);
    // A visit that names no customer can't be shown at a stop, so its money is left out here.
    if (!customerId) continue;
    const known = facts.get(customerId);
    facts.set(customerId, {
      endedToday: row.ended === 1 || known?.endedToday === true,
      soldCents: row.soldCents + (known?.soldCents ?? 0),
      collectedCents: row.collectedCents + (known?.collectedCents ?? 0),
    });
  }
  return facts;
}

export async function hasHistoryBefore(db: ReadDb, scope: FieldScope, before: string): Promise<boolean> {
  const rep = visitScope('v', scope);
  // Undefined picks the default start, the first moment there is, so the search goes back without
  // a limit and ends before `before`.
  const own = ownSalesSql(scope, undefined, before);
  const row = await db.getFirstAsync(
    `SELECT 1 WHERE EXISTS (SELECT 1 FROM agent_visits v WHERE v.store_id = ?${rep.sql} AND v.started_at < ?
         AND v.deleted_at IS NULL AND v.status IS NOT 'cancelled')
       OR EXISTS (SELECT 1 FROM (${own.sql}))`,
    [scope.storeId, ...rep.params, before, ...own.params],
  );
  // The SELECT has no table, so it gives one row if either test holds and none otherwise. The
  // content of the row doesn't matter.
  return row !== null;
}

export async function readMixRows(db: ReadDb, scope: FieldScope, since: string): Promise<MixRow[]> {
  const own = ownSalesSql(scope, since);
  // Lines of a product that is deleted or has no category are kept and gather under null. Open
  // orders count too, unlike in readFocusActuals. The store is bound last, for the placeholder
  // handed to shelfJoinSql.
  const rows = await db.getAllAsync<SqlRow>(
    `SELECT pc.id, pc.name, SUM(${LINE_CENTS_SQL}) AS cents
     FROM (${own.sql}) own CROSS JOIN sale_items i ON i.sale_id = own.id
     LEFT JOIN products p ON p.id = i.product_id AND p.deleted_at IS NULL
     ${shelfJoinSql('?')} WHERE i.deleted_at IS NULL GROUP BY pc.id, pc.name`,
    [...own.params, scope.storeId],
  );
  return rows.map((row) => ({
    categoryId: trimmedText(row.id),
    categoryName: trimmedText(row.name),
    amountCents: Number(row.cents) || 0,
  }));
}

/** By product: money or base units, as the goal is set. */
export async function readFocusActuals(
  db: ReadDb,
  scope: FieldScope,
  since: string,
  targets: readonly FocusTargetRow[],
): Promise<ReadonlyMap<string, number>> {
  // Without goals the answer is known, and the sales needn't be read.
  if (targets.length === 0) return new Map();
  const own = ownSalesSql(scope, since);
  // Only settled sales count towards a goal. The product ids go in as one JSON text, so the number
  // of placeholders doesn't depend on the number of goals. Units fall back from the base quantity
  // to the quantity and then to the one selected.
  const rows = await db.getAllAsync<{ product_id: string; cents: number | null; units: number | null }>(
    `SELECT i.product_id, SUM(${LINE_CENTS_SQL}) AS cents,
       SUM(COALESCE(i.base_quantity, i.quantity, i.selected_quantity, 0)) AS units
     FROM (${own.sql}) own CROSS JOIN sale_items i ON i.sale_id = own.id
     WHERE own.fulfillment_status IN ${SETTLED_SALE_STATUSES} AND i.deleted_at IS NULL
       AND i.product_id IN (SELECT value FROM json_each(?)) GROUP BY i.product_id`,
    [...own.params, JSON.stringify(targets.map(({ productId }) => productId))],
  );
  const revenue = new Set(targets.filter((one) => one.metricType === 'revenue').map(({ productId }) => productId));
  return new Map(rows.map((row) => [row.product_id, Number(revenue.has(row.product_id) ? row.cents : row.units) || 0]));
}

/** On the outlet's calendar. */
export async function readTopAccounts(
  db: ReadDb,
  scope: FieldScope,
  { preset, timezone, now }: { preset: FieldDatePreset; timezone: string; now: Date },
): Promise<FieldTopAccount[]> {
  const { start, end } = tillBusinessRange(preset, timezone, now);
  // For "all" no bounds are set at all. Otherwise the end is the last day of the period, and its
  // exclusive bound takes that day in whole.
  const own =
    preset === 'all'
      ? ownSalesSql(scope)
      : ownSalesSql(
          scope,
          storeLocalDayBounds(start, timezone).startIso,
          storeLocalDayBounds(end, timezone).endExclusiveIso,
        );
  // A return lowers the money but is no order: 1,500 and -500 make 1,000 from one order. One open
  // order is enough to set `open`. Sales without a customer, or for the default one, don't appear.
  // `short` lists the ids of sales that came short, or is null.
  const rows = await db.getAllAsync<
    Record<'id' | 'name' | 'address', SqlValue> & Record<'cents' | 'orders' | 'open', number> & { short: string | null }
  >(
    `SELECT c.id, c.name, c.address, SUM(own.total_cents) AS cents, SUM(own.total_cents >= 0) AS orders,
       MAX(own.fulfillment_status IN ${OPEN_TICKET_STATUSES}) AS open,
       GROUP_CONCAT(own.id) FILTER (WHERE own.came_short) AS short
     FROM (${own.sql}) own JOIN customers c ON c.id = own.customer_id
     WHERE c.deleted_at IS NULL AND COALESCE(c.is_default, 0) = 0
     GROUP BY c.id`,
    own.params,
  );
  // The columns needed to value a short supply are read just for those sales. The ids were joined
  // with commas, so they must not contain one.
  const short = await db.getAllAsync<SoldRow & { customer_id: string | null }>(
    `SELECT s.customer_id, ${SOLD_COLUMNS} FROM json_each(?) seen CROSS JOIN sales s ON s.id = seen.value`,
    [JSON.stringify(rows.flatMap((row) => row.short?.split(',') ?? []))],
  );
  const neverPaidBy = (id: SqlValue) =>
    sumCents(
      short.filter((sale) => sale.customer_id === id),
      (sale) => unpaidShortSupplyCents(sale, sale.source),
    );
  const accounts = rows.map((row) => ({ ...row, cents: row.cents - neverPaidBy(row.id) }));
  // Sorted here and not in SQL, since the deduction can change the order: 9,000 less 4,000 falls
  // behind 6,000. The cut to five comes after that, and accounts left with nothing or less are
  // dropped.
  const most = accounts.filter(({ cents }) => cents > 0).sort((a, b) => b.cents - a.cents);
  return most.slice(0, MOST_ACCOUNTS).map((row) => ({
    customerId: String(row.id),
    name: trimmedText(row.name) ?? 'Customer',
    placeHint: placeHintFromAddress(trimmedText(row.address)),
    note: orderCountNote(row.orders, preset),
    salesCents: row.cents,
    status: row.open ? 'delivering' : 'reorder',
  }));
}
