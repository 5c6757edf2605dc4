import { type ReadDb, withLocalDb } from '@/db';
import { salesRepBookSql } from '@/db/owner-book-sql';
import { OPEN_PARTS_SQL } from '@/db/push-selection';
import {
  isAccountPaymentSql,
  isInPipelineSql,
  isUnpaidSql,
  isUnsurePaymentSql,
  REJECTED_RETURN_MARKER,
  soldBySql,
} from '@/db/sale-sql';
import type { DateRange } from '@/lib/dates/date-range';
import { storeInstantMillis } from '@/lib/dates/store-instant';
import { wasTakenAlong } from '@/lib/orders/fulfillment-mode';
import { FACETS } from '@/lib/orders/report/filters';
import {
  ORDER_REPORT_STATUS_OPTIONS,
  type OrderReportRecord,
  type OrderReportStatusKey,
  orderReportRowOf,
} from '@/lib/orders/report/row';
import { ORDER_REPORT_DEFAULT_MAX_ROWS, orderReportWindow } from '@/lib/orders/report/window';
import { deliveryDateOf } from '@/lib/orders/report/wording';
import { QUEUE_OWNER_STORE_SQL } from '@/lib/sync/outbox/row-owner';
import { ASSIGNEE, allOf, type Condition, condition } from '@/services/sales/records/filter';
import { readReportSales, withLines } from './read';

export interface OrderReportQuery {
  storeId: string;
  startDate?: Date | null;
  endDate?: Date | null;
  unbounded?: boolean;
  maxRows?: number;
  /** These are there whatever their day, status and institution. */
  includeSaleIds?: readonly string[];
  /** Any, when there are none. */
  institutionNames?: readonly string[];
  statuses?: readonly OrderReportStatusKey[];
  cashierId?: string | null;
  /** Leaves out what was handed over at the counter, and what was called off. */
  deliveriesOnly?: boolean;
  /** What goes out on these days, whenever it was ordered. */
  deliveryDays?: DateRange | null;
  /** Leaves out what is paid. */
  unpaidOnly?: boolean;
  /** Leaves out what neither this sales rep sold nor a customer of their book bought. */
  salesRepId?: string | null;
  /** Only sales whose id ends so, as a receipt's number does. */
  idEnd?: string;
}

/** A sale at the till waits for no more than one slice. */
const SLICE = 400;

const OPEN_STATUSES: readonly OrderReportStatusKey[] = [
  'new',
  'approved',
  'processing',
  'packing',
  'packed',
  'ready_for_delivery',
  'out_for_delivery',
];

/** Their rows alone, so that the paid ones of many years are passed over without a look at them. */
const MAY_BE_OWED = `s.rowid IN (
  SELECT rowid FROM sales WHERE store_id = ? AND ${isUnpaidSql()}
  UNION ALL SELECT sale.rowid FROM transactions till CROSS JOIN sales sale ON sale.id = till.id
  WHERE till.store_id = ? AND ${isUnsurePaymentSql('till')})`;

/** By the row: looked up by id, each sale of the outlet would be compared. */
const ID_ENDS_SO = 's.rowid IN (SELECT rowid FROM sales WHERE id LIKE ?)';

/** A delivery is also theirs who were given it. */
const ownSales = (userId: string, deliveriesOnly?: boolean): Condition =>
  deliveriesOnly
    ? condition(`${soldBySql('s', '?')} OR ${ASSIGNEE} = ?`, userId, userId, userId)
    : condition(soldBySql('s', '?'), userId, userId);

function ofSalesRep(userId: string, storeId: string): Condition {
  const book = salesRepBookSql(userId);
  const bought = `s.customer_id IN (SELECT c.id FROM customers c WHERE c.store_id = ?${book.listSql})`;
  return condition(`${soldBySql('s', '?')} OR ${bought}`, userId, userId, storeId, ...book.params);
}

type Viewer = Pick<OrderReportQuery, 'storeId' | 'cashierId' | 'deliveriesOnly'>;

const visibleSales = ({ storeId, cashierId, deliveriesOnly }: Viewer): Condition =>
  allOf([
    condition('s.store_id = ? AND s.deleted_at IS NULL', storeId),
    condition(`${isAccountPaymentSql('t')} IS NOT 1 AND instr(COALESCE(t.notes, ''), '${REJECTED_RETURN_MARKER}') = 0`),
    cashierId ? ownSales(cashierId, deliveriesOnly) : null,
  ]);

async function getSnapshot(query: OrderReportQuery) {
  const window = query.unbounded ? null : orderReportWindow(query.startDate, query.endDate);
  const maxRows = Math.max(1, Math.floor(query.maxRows ?? ORDER_REPORT_DEFAULT_MAX_ROWS));
  const found = await readMatching(query, window, maxRows + 1);
  const orders = found.slice(0, maxRows);
  for (const id of new Set(query.includeSaleIds)) {
    const named =
      id && !orders.some((order) => order.id === id) && (await loadOrderReportRow(query.storeId, id, query));
    if (named) orders.push(named);
  }
  const countOf = (key: OrderReportStatusKey) => orders.filter((order) => order.displayStatusKey === key).length;
  return {
    orders,
    institutions: [...new Set(orders.flatMap((order) => order.institutionName || []))].sort((a, b) =>
      a.localeCompare(b),
    ),
    lastUpdatedAt: orders.reduce((last, { updatedAt }) => (updatedAt > last ? updatedAt : last), '') || null,
    statusCounts: Object.fromEntries(ORDER_REPORT_STATUS_OPTIONS.map(({ key }) => [key, countOf(key)])),
    isCutByRows: found.length > maxRows,
    /** The first moment that was read, when earlier days were asked for. */
    cutAt: window?.isCut ? window.start : null,
  };
}

export type OrderReportSnapshot = Awaited<ReturnType<typeof getSnapshot>>;

function isWithin({ startDate, endDate }: DateRange, time: string | null | undefined): boolean {
  const at = storeInstantMillis(time);
  return at >= Number(startDate) && at <= Number(endDate ?? Number.POSITIVE_INFINITY);
}

const METADATA = 'COALESCE(t.metadata, s.metadata)';
const DELIVERY_TIMES = `CASE WHEN json_valid(${METADATA}) THEN json_extract(${METADATA}, '$.expectedDeliveryAt',
  '$.expected_delivery_at', '$.proposedDeliveryAt', '$.proposed_delivery_at') END`;

/** Passes over most of the others before they are read whole: a day more on each side, as a time may be of any zone. */
function mayGoOut({ startDate, endDate }: DateRange): Condition {
  const dayOf = (date: Date, more: number) => new Date(date.getTime() + more * 86_400_000).toISOString().slice(0, 10);
  const days = [startDate ? dayOf(startDate, -1) : '', endDate ? dayOf(endDate, 2) : '9999'];
  const sql = `EXISTS (SELECT 1 FROM json_each(${DELIVERY_TIMES}) WHERE value BETWEEN ? AND ?)
    OR o.expected_delivery_at BETWEEN ? AND ?`;
  return condition(sql, ...days, ...days);
}

/** The filters come before the limit, so that an old open order isn't pushed out by newer sales. */
async function readMatching(query: OrderReportQuery, window: { start: Date; end: Date } | null, most: number) {
  const { statuses = [], institutionNames = [], deliveryDays } = query;
  const isOpenOnly = statuses.length > 0 && statuses.every((key) => OPEN_STATUSES.includes(key));
  const index = isOpenOnly ? 'idx_sales_pipeline' : 'idx_sales_store_placed';
  const wanted = allOf([
    visibleSales(query),
    window && condition('s.placed_at >= ?', window.start.toISOString()),
    isOpenOnly && condition(isInPipelineSql('s')),
    query.deliveriesOnly && condition("s.fulfillment_status IS NOT 'not_required'"),
    deliveryDays && mayGoOut(deliveryDays),
    query.unpaidOnly && condition(MAY_BE_OWED, query.storeId, query.storeId),
    query.salesRepId ? ofSalesRep(query.salesRepId, query.storeId) : null,
    query.idEnd ? condition(ID_ENDS_SO, `%${query.idEnd}`) : null,
  ]);
  const matches = (order: OrderReportRecord) =>
    !(query.deliveriesOnly && (order.isReturn || order.displayStatusKey === 'cancelled' || wasTakenAlong(order))) &&
    (!deliveryDays || isWithin(deliveryDays, deliveryDateOf(order))) &&
    (institutionNames.length === 0 || institutionNames.includes(FACETS.institutions.of(order))) &&
    (statuses.length === 0 || statuses.includes(order.displayStatusKey));

  const orders: OrderReportRecord[] = [];
  let rest: Condition | null = condition('s.placed_at <= ?', window?.end.toISOString() ?? '9999');
  while (rest && orders.length < most) {
    const where: Condition = allOf([wanted, rest]);
    rest = await withLocalDb(async (db): Promise<Condition | null> => {
      const rows = await readReportSales(db, where, SLICE, index);
      const kept = rows.map((row) => orderReportRowOf(row)).filter(matches);
      orders.push(...(await withLines(db, kept.slice(0, most - orders.length))));
      const last = rows[SLICE - 1];
      if (!last?.placed_at) return null;
      const sql = `s.placed_at <= ? AND (s.placed_at < ? OR s.rowid < ${last.position})`;
      return condition(sql, last.placed_at, last.placed_at);
    });
  }
  return orders;
}

export function loadOrderReportRow(storeId: string, saleId: string, { cashierId }: { cashierId?: string | null } = {}) {
  return withLocalDb(async (db): Promise<OrderReportRecord | null> => {
    const where = allOf([condition('s.id = ?', saleId), visibleSales({ storeId, cashierId })]);
    const [row] = await readReportSales(db, where, 1);
    return (row && (await withLines(db, [orderReportRowOf(row)]))[0]) ?? null;
  });
}

/** What this device still has to send of the outlet. */
export async function countUnsentRows(db: ReadDb, storeId: string): Promise<number> {
  let count = 0;
  for (const part of OPEN_PARTS_SQL) {
    const row = await db.getFirstAsync<{ count: number }>(
      `SELECT COUNT(*) AS count FROM sync_queue WHERE ${part} AND COALESCE(${QUEUE_OWNER_STORE_SQL}, ?1) = ?1`,
      [storeId.toLowerCase()],
    );
    count += row?.count ?? 0;
  }
  return count;
}

export const orderReportsService = { getSnapshot };
