/*
 * Turns the visits of sales reps into ledger lines, grouped by the store's local day, and sums the
 * same lines into takings. Every reader first picks visits through `readVisits`, by id, by day or
 * by a span of time, and hands them to `linesOf`, which fetches the sales and payments hanging on
 * them. A sale or payment therefore belongs to the day its visit started, whatever its own time.
 * Cancelled and deleted visits bring nothing, and neither does money without a visit.
 */
import { type ReadDb, type SqlRow, withLocalDb } from '@/db';
import { businessDateInTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';
import {
  fieldLedgerCollectionTender,
  fieldLedgerSaleKind,
  fulfillmentModeFrom,
  isCancelledVisit,
  isChequePending,
  isNoSaleStop,
} from '@/lib/field/ledger';
import { type FieldLedgerLine, type FieldTakings, fieldTakingsOf } from '@/lib/field/ledger-lines';
import { paidSaleIdOf } from '@/lib/sales/recording/ledger-rows';
import { soldCentsOf } from '@/lib/sales/unpaid-goods';
import { groupBy } from '@/lib/values/group-by';
import { trimmedText } from '@/lib/values/words';
import { LIVE_SALE_PRED } from './sale-scope';
import { PRODUCTIVE_VISIT_SQL } from './visit-reads';
import { type NamedVisitRow, SELECT_NAMED_VISITS } from './visit-rows';

// What the sales reps did, read a day at a time from its visits: however long the outlet's history, a day costs the same.

export const FIELD_LEDGER_TABLES = ['agent_visits', 'sales', 'sale_items', 'credit_transactions', 'customers'];

export interface FieldLedgerQuery {
  storeId: string;
  timezone?: string | null;
  /** Only this rep's visits. */
  agentUserId?: string | null;
  /** Only this visit, whatever its day. */
  visitId?: string | null;
  /** Only this day. */
  date?: string | null;
  /** So many days on which somebody was out, newest first. */
  days?: number;
}

export interface FieldLedgerDay {
  date: string;
  lines: FieldLedgerLine[];
}

export const readFieldLedger = (query: FieldLedgerQuery): Promise<{ days: FieldLedgerDay[]; hasEarlier: boolean }> =>
  withLocalDb(async (db) => {
    const { storeId, timezone, visitId, date, days: wanted = 1 } = query;
    // A visit asked for by id overrules `date` and `days`, but the rep's filter still holds:
    // somebody else's visit gives no days.
    if (visitId) {
      const [repSql, rep] = ofRep(query);
      const visits = await readVisits(db, `v.store_id = ?${repSql} AND v.id = ?`, [storeId, ...rep, visitId]);
      const startedAt = visits[0]?.started_at;
      if (!startedAt) return { days: [], hasEarlier: false };
      const day = businessDateInTimezone(new Date(startedAt), timezone);
      return { days: [{ date: day, lines: await linesOf(db, visits) }], hasEarlier: false };
    }
    // A day asked for by name is returned even when nobody was out, with no lines.
    if (date) return { days: [await readDay(db, query, date)], hasEarlier: false };
    const days: FieldLedgerDay[] = [];
    // Jumps from one day with visits to the next, skipping empty ones. With visits on 10 and 8
    // March and one day wanted, 10 March is read, the search then finds 8 March, and the loop
    // stops with `next` still set, which is what `hasEarlier` reports.
    let next = await newestDay(db, query);
    while (next && days.length < wanted) {
      days.push(await readDay(db, query, next));
      // Searching strictly before the start of the day just read keeps that day from being found
      // again, so the loop moves back each time.
      next = await newestDay(db, query, storeLocalDayBounds(next, timezone).startIso);
    }
    return { days, hasEarlier: next !== null };
  });

/**
 * The SQL and its parameter travel together, and callers must place both right after the store id,
 * since placeholders are filled by position.
 */
const ofRep = ({ agentUserId }: FieldLedgerQuery): [sql: string, params: string[]] =>
  agentUserId ? [' AND v.agent_user_id = ?', [agentUserId]] : ['', []];

/** The last day before that moment on which somebody visited a customer. */
async function newestDay(db: ReadDb, query: FieldLedgerQuery, beforeIso?: string): Promise<string | null> {
  const [repSql, rep] = ofRep(query);
  // Cancelled visits are left out here as well as in `readVisits`; otherwise a day with nothing
  // else would be listed without lines. `IS NOT` keeps visits whose status is null, which `<>`
  // would drop.
  const row = await db.getFirstAsync<{ at: string | null }>(
    `SELECT v.started_at AS at FROM agent_visits v WHERE v.store_id = ?${repSql}${beforeIso ? ' AND v.started_at < ?' : ''}
       AND v.deleted_at IS NULL AND v.status IS NOT 'cancelled' ORDER BY v.started_at DESC LIMIT 1`,
    [query.storeId, ...rep, ...(beforeIso ? [beforeIso] : [])],
  );
  return row?.at ? businessDateInTimezone(new Date(row.at), query.timezone) : null;
}

async function readDay(db: ReadDb, query: FieldLedgerQuery, date: string): Promise<FieldLedgerDay> {
  const [repSql, rep] = ofRep(query);
  // The end is exclusive, so a visit that starts exactly at local midnight falls on one day only.
  const { startIso, endExclusiveIso } = storeLocalDayBounds(date, query.timezone);
  const visits = await readVisits(db, `v.store_id = ?${repSql} AND v.started_at >= ? AND v.started_at < ?`, [
    ...[query.storeId, ...rep, startIso, endExclusiveIso],
  ]);
  return { date, lines: await linesOf(db, visits) };
}

/** What a rep's visits brought. Money for a sale that is itself among them counts once, whichever visit took it. */
export async function readFieldTakings(
  db: ReadDb,
  rep: { storeId: string; agentUserId: string; sinceIso: string; untilIso?: string | null },
): Promise<FieldTakings> {
  // Both bounds apply to the start of the visit, not to the time of the sale or payment. Without
  // `untilIso` the span is open at its end.
  const bound = rep.untilIso ? ' AND v.started_at < ?' : '';
  const visits = await readVisits(db, `v.store_id = ? AND v.agent_user_id = ? AND v.started_at >= ?${bound}`, [
    ...[rep.storeId, rep.agentUserId, rep.sinceIso, ...(rep.untilIso ? [rep.untilIso] : [])],
  ]);
  return fieldTakingsOf(await linesOf(db, visits));
}

interface LedgerVisitRow extends NamedVisitRow {
  /**
   * Comes from SQL as a number, so it is tested for truth and not compared with `true`.
   */
  productive: number;
}

async function readVisits(db: ReadDb, where: string, params: string[]): Promise<LedgerVisitRow[]> {
  // The extra column is spliced in by replacing the text `v.*,` of the shared select. If that text
  // changed there, `productive` would be undefined and every visit would count as unproductive.
  // `where` goes into the SQL as it is, so values belong in `params`.
  const rows = await db.getAllAsync<LedgerVisitRow>(
    `${SELECT_NAMED_VISITS.replace('v.*,', `v.*, ${PRODUCTIVE_VISIT_SQL} AS productive,`)}
     WHERE ${where} AND v.deleted_at IS NULL`,
    params,
  );
  return rows.filter((visit) => !isCancelledVisit(visit.status));
}

type Common = Omit<FieldLedgerLine, 'id' | 'kind' | 'occurredAt'>;

async function linesOf(db: ReadDb, visits: readonly LedgerVisitRow[]): Promise<FieldLedgerLine[]> {
  // One JSON parameter holds all the ids, so the SQL stays the same for one visit or hundreds; no
  // visits give `[]` and no rows.
  const ids = JSON.stringify(visits.map(({ id }) => id));
  // SQLite doesn't reorder a `CROSS JOIN`, so each query starts from the few visits and looks up
  // what belongs to them, instead of walking through all sales or payments.
  const [sales, collections, shares, goods] = [
    await db.getAllAsync<SqlRow>(
      `SELECT s.id, s.visit_id, s.customer_id, s.total_cents, s.payment_method, s.short_supply_goods_cents,
         s.short_supply_shipping_cents, s.placed_at, s.fulfillment_status, s.metadata, s.source,
         c.name AS customer_name
       FROM json_each(?) seen CROSS JOIN sales s ON s.visit_id = seen.value LEFT JOIN customers c ON c.id = s.customer_id
       WHERE ${LIVE_SALE_PRED}`,
      [ids],
    ),
    // What paid for goods that were handed over on the same visit stands in their own line.
    await db.getAllAsync<SqlRow>(
      `SELECT ct.*, c.name AS customer_name, s.id AS sale_id, s.visit_id AS sale_visit_id, s.fulfillment_status,
         s.metadata, s.source
       FROM json_each(?) seen CROSS JOIN credit_transactions ct ON ct.visit_id = seen.value
       LEFT JOIN customers c ON c.id = ct.customer_id LEFT JOIN sales s ON s.id = ct.transaction_id
       WHERE ct.deleted_at IS NULL AND ct.type IN ('payment', 'mobile_money', 'cheque')`,
      [ids],
    ),
    await db.getAllAsync<{ paymentId: string; saleId: string; cents: number }>(
      `SELECT pa.credit_transaction_id AS paymentId, pa.sale_id AS saleId, pa.amount_cents AS cents
       FROM json_each(?) seen CROSS JOIN credit_transactions ct ON ct.visit_id = seen.value
       CROSS JOIN payment_allocations pa ON pa.credit_transaction_id = ct.id
       WHERE pa.status = 'applied' AND pa.deleted_at IS NULL`,
      [ids],
    ),
    await db.getAllAsync<SqlRow>(
      `SELECT i.* FROM json_each(?) seen CROSS JOIN sales s ON s.visit_id = seen.value
       CROSS JOIN sale_items i ON i.sale_id = s.id WHERE i.deleted_at IS NULL ORDER BY i.created_at, i.id`,
      [ids],
    ),
  ];
  const visitById = new Map(visits.map((visit) => [visit.id, visit]));
  const byPayment = groupBy(shares, ({ paymentId }) => paymentId);
  const bySale = groupBy(goods, (line) => String(line.sale_id));
  // Spread first into each line, so what follows it there replaces these defaults. The customer on
  // the row comes before the one on the visit.
  const common = (visitId: unknown, row: SqlRow): Common => {
    const visit = visitById.get(String(visitId));
    return {
      visitId: visit?.id,
      agentUserId: visit?.agent_user_id,
      customerId: trimmedText(row.customer_id) ?? visit?.customer_id,
      customerName: trimmedText(row.customer_name) ?? visit?.customer_name ?? 'Customer',
      agentName: visit?.agent_name ?? '',
      amountCents: 0,
      ...{ collectionTender: null, chequePending: false, noSale: false, unproductiveReason: null, stopStatus: null },
      lines: [],
    };
  };
  // Works for a sale and for a payment alike, because the payments query brings along the same
  // three columns of the sale it names.
  const kindOf = (sale: SqlRow) =>
    fieldLedgerSaleKind({
      fulfillmentMode: fulfillmentModeFrom(sale.metadata, sale.source),
      fulfillmentStatus: sale.fulfillment_status,
    });

  const saleLines = sales.map(
    (sale): FieldLedgerLine => ({
      ...common(sale.visit_id, sale),
      id: `sale:${sale.id}`,
      kind: kindOf(sale),
      saleId: String(sale.id),
      occurredAt: String(sale.placed_at ?? ''),
      amountCents: soldCentsOf(sale),
      lines: (bySale.get(String(sale.id)) ?? []).map((line) => ({
        productName: trimmedText(line.product_name) ?? 'Product',
        quantity: Number(line.selected_quantity ?? line.quantity ?? 0),
        uom: trimmedText(line.selected_uom_name) ?? '',
      })),
    }),
  );
  // All four must hold for a payment to be hidden. Money for a booked order, or for a sale of
  // another visit, stays a collection. So does a row that names the sale but for which
  // `paidSaleIdOf` gives null, such as the 700 cleared from older debts at a van sale.
  const paidOnTheSpot = (row: SqlRow) =>
    row.sale_id != null &&
    paidSaleIdOf(row) !== null &&
    row.sale_visit_id === row.visit_id &&
    kindOf(row) === 'van_sale';
  const collectionLines = collections
    .filter((row) => !paidOnTheSpot(row))
    .map(
      (row): FieldLedgerLine => ({
        ...common(row.visit_id, row),
        id: `collection:${row.id}`,
        kind: 'collection',
        saleId: paidSaleIdOf(row),
        occurredAt: String(row.created_at ?? ''),
        amountCents: Math.abs(Number(row.amount_cents ?? 0)),
        collectionTender: fieldLedgerCollectionTender(row.type),
        chequePending: row.type === 'cheque' && isChequePending(row.cheque_details),
        shares: byPayment.get(String(row.id)),
      }),
    );
  // Each visit gives one stop, also when it brought sales; its amount stays 0, so the sums don't
  // change.
  const stops = visits.map((visit): FieldLedgerLine => {
    // A manager may have ended the visit before the rep's phone sent what was sold on it.
    const unproductiveReason = visit.productive ? null : visit.unproductive_reason;
    return {
      ...common(visit.id, { customer_id: visit.customer_id ?? null }),
      id: `stop:${visit.id}`,
      kind: 'stop',
      occurredAt: visit.started_at ?? '',
      noSale: isNoSaleStop({ unproductiveReason }),
      unproductiveReason,
      stopStatus: visit.status,
    };
  });
  // Newest first. At equal times the id decides, which keeps the order stable: `collection:`
  // before `sale:` before `stop:`.
  return [...saleLines, ...collectionLines, ...stops].sort(
    (a, b) => b.occurredAt.localeCompare(a.occurredAt) || a.id.localeCompare(b.id),
  );
}
