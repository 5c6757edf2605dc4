/*
 * Builds the field reports from rows that datedRows picks by outlet, local day and, where asked,
 * rep. readVisits adds to each visit its money lines and whether it was productive, and summaryOf
 * and byRep condense those visits for the rep, run, no-sale and target reports. The merchandising
 * and stock count reports start from activities, which ties each activity to its visit, while
 * collections read the credit ledger directly. Rows come out newest first, and the reports that
 * need another order change it themselves.
 */
import { clockText } from '../../src/lib/dates/clock-time';
import { storeWallClock } from '../../src/lib/dates/store-timezone';
import {
  expandMerchandisingRow,
  expandStockCountRows,
  type FieldActivitySource,
  merchandisingProductIds,
  tilesFromMerchandisingRows,
} from '../../src/lib/field/activity-reports';
import { chequeStatusFromDetails, collectionTender, isVisitStampedCollection } from '../../src/lib/field/collections';
import { daysInMonthKey } from '../../src/lib/field/goal-inputs';
import { resolveTargetGoals } from '../../src/lib/field/home/goals';
import {
  fieldLedgerSaleKind,
  fulfillmentModeFrom,
  isCancelledVisit,
  stopReasonLabel,
} from '../../src/lib/field/ledger';
import { broughtCentsOf, type FieldTakings, fieldTakingsOf } from '../../src/lib/field/ledger-lines';
import { visitDwellSeconds, visitMapCoords } from '../../src/lib/field/visit-map';
import {
  attendancePct,
  countDutyDays,
  countPlannedRouteStops,
  countStoreWorkdays,
  productivePct,
  visitsPct,
} from '../../src/lib/field/workdays';
import {
  toPatternRow,
  visitCollectionsKpiCounts,
  visitCollectionsSumCents,
} from '../../src/lib/reports/merchant/table/visit-collections';
import { isVoided } from '../../src/lib/reports/sale-rules';
import { paidSaleIdOf } from '../../src/lib/sales/recording/ledger-rows';
import { soldCentsOf } from '../../src/lib/sales/unpaid-goods';
import { isVisitProductive } from '../books/field/visits';
import type { Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { asInput } from '../http/input';
import { nameOfOutlet, personName, type ReportBuilder, type ReportScope, timezoneOf } from './scope';

// Reports about the sales reps' visits. Money and goals count by the rules of the reps' own devices.

interface Dated {
  outlet: StoreRow;
  row: Row;
  /**
   * The calendar day at the outlet, which the report's period is compared with.
   */
  date: string;
  /** "YYYY-MM-DD HH:MM" at the outlet. */
  at: string;
}

/**
 * A missing or unreadable time gives null, as its text doesn't parse. datedRows drops such rows,
 * and fieldAgentRun shows an empty departure for a visit that has no end yet.
 */
const localTime = (value: unknown, timezone: string): { date: string; at: string } | null => {
  const millis = Date.parse(String(value));
  if (Number.isNaN(millis)) return null;
  const clock = storeWallClock(millis, timezone);
  return { date: clock.ymd, at: `${clock.ymd} ${clockText(clock)}` };
};

/** What a table holds of the report's days, of the chosen rep where there is one, the newest first. */
async function datedRows(scope: ReportScope, table: string, time: string, person?: string): Promise<Dated[]> {
  const { store, from, to, query } = scope;
  const found: Dated[] = [];
  for (const outlet of scope.outlets) {
    const timezone = timezoneOf(store, outlet);
    for (const row of store.ofOutlet(table, outlet.id)) {
      // The rep filter works only if the caller names the column that holds the rep. Callers that
      // leave `person` out must filter by rep themselves.
      if (row.deleted_at || (person && query.agent_id && row[person] !== query.agent_id)) continue;
      const when = localTime(row[time], timezone);
      // Both ends are included, and a missing end leaves the period open on that side. Days
      // compare correctly as text because they are written year first.
      if (when && (!from || when.date >= from) && (!to || when.date <= to)) found.push({ outlet, row, ...when });
    }
    await scope.pause();
  }
  // Sorts by the stored time and not by the local `at`, since clock times of outlets in different
  // timezones don't tell which came first.
  return found.sort((a, b) => String(b.row[time]).localeCompare(String(a.row[time])));
}

/**
 * A visit with what the reports need worked out once. A visit still going on has isEnded false and
 * may already be productive.
 */
interface Visit extends Dated {
  id: string;
  agentId: string;
  isEnded: boolean;
  isProductive: boolean;
  lines: Parameters<typeof fieldTakingsOf>[0];
}

async function readVisits(scope: ReportScope): Promise<Visit[]> {
  const { store } = scope;
  const visits = await datedRows(scope, 'agent_visits', 'started_at', 'agent_user_id');
  // Cancelled visits are gone from every report built on this; visits still going on stay.
  return visits
    .filter(({ row }) => !isCancelledVisit(row.status))
    .map((visit) => ({
      ...visit,
      id: String(visit.row.id),
      agentId: String(visit.row.agent_user_id),
      isEnded: visit.row.status === 'ended',
      isProductive: isVisitProductive(store, String(visit.row.id)),
      lines: moneyOfVisit(store, visit.row.id),
    }));
}

/**
 * Gathers the visit's sales and collections into one list of lines, which fieldTakingsOf turns
 * into van sales, bookings and collections. Deleted and voided sales bring no line.
 */
function moneyOfVisit(store: Store, visitId: Row[string]): Visit['lines'] {
  const sales = store
    .having('sales', 'visit_id', visitId)
    .filter((sale) => !sale.deleted_at && !isVoided({ lifecycleStatus: String(sale.lifecycle_status ?? '') }))
    .map((sale) => ({
      kind: fieldLedgerSaleKind({
        fulfillmentMode: fulfillmentModeFrom(sale.metadata, sale.source),
        fulfillmentStatus: sale.fulfillment_status,
      }),
      saleId: String(sale.id),
      amountCents: soldCentsOf(sale),
      chequePending: false,
    }));
  // Amounts lose their sign, so a ledger entry of -5000 is 5000 collected. A cheque is pending
  // until its details say "cleared", also when they give no status. Only applied, undeleted
  // allocations tell which sales the money went to.
  const collections = store
    .having('credit_transactions', 'visit_id', visitId)
    .filter((row) => !row.deleted_at && isVisitStampedCollection(row))
    .map((row) => ({
      kind: 'collection' as const,
      saleId: paidSaleIdOf(row),
      amountCents: Math.abs(Number(row.amount_cents ?? 0)),
      chequePending: row.type === 'cheque' && chequeStatusFromDetails(row.cheque_details) !== 'cleared',
      shares: store
        .having('payment_allocations', 'credit_transaction_id', row.id)
        .filter((share) => share.status === 'applied' && !share.deleted_at)
        .map((share) => ({ saleId: String(share.sale_id), cents: Number(share.amount_cents) })),
    }));
  return [...sales, ...collections];
}

const moneyFields = ({ vanSaleCents, bookedCents, collectedCents }: FieldTakings) => ({
  van_sale_cents: vanSaleCents,
  booked_cents: bookedCents,
  collected_cents: collectedCents,
});

/**
 * A visit that hasn't ended has no reason yet, so it gets a text of its own.
 */
const noSaleLabel = ({ row, isEnded }: Visit): string | null =>
  isEnded ? stopReasonLabel(String(row.unproductive_reason ?? '')) : 'Visit goes on';

/**
 * Visits without a known stay are left out of the divisor too: 600 seconds, unknown and 900
 * seconds average 750, not 500. A stay of 0 still counts. With no known stay the result is null,
 * which avoids dividing by zero.
 */
const averageDwell = (visits: readonly Visit[]): number | null => {
  const stays = visits.flatMap(({ row }) => visitDwellSeconds(row as Parameters<typeof visitDwellSeconds>[0]) ?? []);
  return stays.length > 0 ? Math.round(stays.reduce((sum, seconds) => sum + seconds, 0) / stays.length) : null;
};

/**
 * The strike rate looks at ended visits only: of 10 visits with 8 ended and 6 of those productive,
 * it is 6 out of 8. The visit count, the stay and the money cover all visits given, also those
 * still going on.
 */
function summaryOf(visits: readonly Visit[]) {
  const ended = visits.filter(({ isEnded }) => isEnded);
  const productive = ended.filter(({ isProductive }) => isProductive).length;
  return {
    visit_count: visits.length,
    ended_visits: ended.length,
    productive_count: productive,
    strike_rate: productivePct(productive, ended.length),
    avg_dwell_seconds: averageDwell(visits),
    ...moneyFields(fieldTakingsOf(visits.flatMap(({ lines }) => lines))),
  };
}

interface RepVisits {
  agentId: string;
  outlet: StoreRow;
  visits: Visit[];
}

/**
 * The key joins outlet and rep, so a rep who worked at two outlets gets two groups. Reps without
 * visits don't appear here; everyRep adds them.
 */
function byRep(visits: readonly Visit[]): RepVisits[] {
  const reps = new Map<string, RepVisits>();
  for (const visit of visits) {
    const key = `${visit.outlet.id}:${visit.agentId}`;
    const rep = reps.get(key) ?? { agentId: visit.agentId, outlet: visit.outlet, visits: [] };
    rep.visits.push(visit);
    reps.set(key, rep);
  }
  return [...reps.values()];
}

export const agentVisits: ReportBuilder = async (scope) => {
  const rows = byRep(await readVisits(scope)).map(({ agentId, outlet, visits }) => ({
    agent_id: agentId,
    agent_name: personName(scope.store, agentId),
    store_name: nameOfOutlet(outlet),
    ...summaryOf(visits),
  }));
  // Ordered by ended visits, so open ones don't move a rep up.
  return { rows: rows.sort((a, b) => b.ended_visits - a.ended_visits) };
};

/**
 * Names each rep once, in the order they first appear in the work.
 */
const peopleOf = (store: Store, work: readonly { agentId: string }[]) =>
  [...new Set(work.map(({ agentId }) => agentId))].map((id) => ({ id, name: personName(store, id) }));

/** One rep's stops in the order of the day, or everybody's. */
export const fieldAgentRun: ReportBuilder = async (scope) => {
  const { store, query } = scope;
  // The rep is taken out of the query so that readVisits returns everybody's visits. The filter
  // below then picks the chosen rep, while the list of agents at the end still names all who had
  // visits in the period.
  const { agent_id: agentId, ...everybody } = query;
  // readVisits gives the newest first; reversing puts the stops in the order they were made, which
  // the numbering below relies on.
  const all = (await readVisits({ ...scope, query: everybody })).reverse();
  const visits = all.filter((visit) => !agentId || visit.agentId === agentId);
  const stops = new Map<string, number>();
  const rows = visits.map((visit): Row => {
    // Numbering restarts for each rep and each day: two stops on Monday and one on Tuesday get 1,
    // 2 and 1. A day is not split by outlet, so stops at two outlets share one sequence.
    const day = `${visit.agentId} ${visit.date}`;
    stops.set(day, (stops.get(day) ?? 0) + 1);
    const { row, agentId } = visit;
    // `at` is the day, a space and the time, so slice(11) below keeps the time: "2024-05-03 14:20"
    // gives "14:20".
    const departed = localTime(row.ended_at, timezoneOf(store, visit.outlet));
    return {
      id: visit.id,
      sequence: stops.get(day),
      agent_id: agentId,
      agent_name: personName(store, agentId),
      customer_id: row.customer_id,
      customer_name: String(store.get('customers', String(row.customer_id))?.name ?? ''),
      store_name: nameOfOutlet(visit.outlet),
      business_date: visit.date,
      arrived_at: visit.at.slice(11),
      departed_at: departed?.at.slice(11) ?? '',
      dwell_seconds: visitDwellSeconds(row as Parameters<typeof visitDwellSeconds>[0]),
      has_gps: visitMapCoords(row as Parameters<typeof visitMapCoords>[0]) !== null,
      productive: visit.isProductive,
      unproductive_reason_label: visit.isProductive ? null : noSaleLabel(visit),
      ...moneyFields(fieldTakingsOf(visit.lines)),
      brought_cents: broughtCentsOf(visit.lines),
    };
  });
  // The summary covers the shown visits only, while the agents come from `all`.
  return { rows, summary: summaryOf(visits), agents: peopleOf(store, all) };
};

export const agentNoSaleReasons: ReportBuilder = async (scope) => {
  // Visits still going on are left out, as they may yet bring a sale.
  const without = (await readVisits(scope)).filter(({ isEnded, isProductive }) => isEnded && !isProductive);
  const reasons = new Map<string, { reason: string; store_name: string; visit_count: number }>();
  for (const { row, outlet } of without) {
    const reason = stopReasonLabel(String(row.unproductive_reason ?? '')) ?? 'No reason given';
    // Grouped by the label and not by the stored reason, so reasons that share a label are counted
    // together within an outlet.
    const known = reasons.get(`${outlet.id}:${reason}`);
    const counted = { reason, store_name: nameOfOutlet(outlet), visit_count: (known?.visit_count ?? 0) + 1 };
    reasons.set(`${outlet.id}:${reason}`, counted);
  }
  const rows = [...reasons.values()].sort((a, b) => b.visit_count - a.visit_count);
  // The share is of all no-sale visits in the report, not of the outlet's own: 3 visits out of 12
  // over two outlets are measured against 12.
  return { rows: rows.map((row) => ({ ...row, share_pct: productivePct(row.visit_count, without.length) })) };
};

/**
 * Anything but a number means no goal is set, numbers stored as text included. A goal of 0 is
 * kept.
 */
const goal = (value: unknown) => (typeof value === 'number' ? value : null);

/** Also the reps who visited nobody: they are furthest from their goals. */
function everyRep(
  { store, outlets, query }: ReportScope,
  visits: readonly Visit[],
  duty: readonly Dated[],
): RepVisits[] {
  const reps = byRep(visits);
  // For each outlet, joins its active agents with whoever was on duty there in the period, then
  // takes out those who already have visits at that outlet. Someone who is no longer an active
  // member still appears if they were on duty.
  const idle = outlets.flatMap((outlet) => {
    const team = store
      .ofOutlet('store_members', outlet.id)
      .filter((member) => member.is_active && member.role === 'agent');
    const out = duty.filter((day) => day.outlet.id === outlet.id).map(({ row }) => row.agent_user_id);
    // Ids become strings before they enter the set, so that duplicates fall together and the
    // delete below finds them.
    const ids = new Set([...team.map((member) => member.user_id), ...out].map(String));
    for (const { agentId, outlet: at } of reps) if (at.id === outlet.id) ids.delete(agentId);
    return [...ids].map((agentId) => ({ agentId, outlet, visits: [] }));
  });
  // The visits and duty rows were already narrowed to the chosen rep, but the team was read whole,
  // so the idle reps are filtered here.
  return [...reps, ...idle.filter(({ agentId }) => !query.agent_id || agentId === query.agent_id)];
}

export const fieldTargetAttainment: ReportBuilder = async (scope) => {
  const { store } = scope;
  const visits = await readVisits(scope);
  const duty = await datedRows(scope, 'agent_duty_sessions', 'checkin_at', 'agent_user_id');
  // Where the report has no period, the earliest and latest day of any visit or duty session stand
  // in for its ends.
  const dates = [...visits, ...duty].map(({ date }) => date).sort();
  const to = scope.to ?? dates.at(-1) ?? '';
  const from = scope.from ?? dates[0] ?? to;
  const workdays = countStoreWorkdays(from, to);
  // Targets belong to a month, and the month of the period's last day is used: a period from 20
  // April to 10 May is measured against May's goals.
  const month = to.slice(0, 7);
  // Naming all seven weekdays counts calendar days. These scale the monthly visits goal, while
  // attendance is measured against `workdays`.
  const days = countStoreWorkdays(from, to, [1, 2, 3, 4, 5, 6, 7]);
  const rows = everyRep(scope, visits, duty).map(({ agentId, outlet, visits: own }): Row => {
    // A target row without a rep keeps null as its agentUserId, and resolveTargetGoals gets it
    // together with the reps' own targets to settle the goals of this one.
    const targets = store
      .ofOutlet('agent_targets', outlet.id)
      .filter((row) => !row.deleted_at && String(row.month_start).startsWith(month))
      .map((row) => ({
        agentUserId: row.agent_user_id ? String(row.agent_user_id) : null,
        ...{ salesCents: goal(row.sales_cents), visits: goal(row.visits), newCustomers: goal(row.new_customers) },
        ...{ attendancePct: goal(row.attendance_pct), visitsPct: goal(row.visits_pct) },
        productivePct: goal(row.productive_pct),
      }));
    const goals = resolveTargetGoals(targets, agentId);
    // Duty is matched by outlet as well as rep, so a rep with rows at two outlets has attendance
    // worked out for each.
    const started = duty.filter(({ row, outlet: of }) => row.agent_user_id === agentId && of.id === outlet.id);
    const ended = own.filter(({ isEnded }) => isEnded);
    const planned = countPlannedRouteStops(from, to, plannedRoutes(store, outlet, agentId));
    // Scales the monthly goal to the period: 120 visits over 10 days of a 30-day month make 40. A
    // goal of null or 0 passes through as it is.
    const share = goals.visits && Math.round((goals.visits * days) / daysInMonthKey(month));
    return {
      agent_id: agentId,
      agent_name: personName(store, agentId),
      store_name: nameOfOutlet(outlet),
      attendance_pct: attendancePct(
        countDutyDays(
          started.map(({ date }) => date),
          from,
          to,
        ),
        workdays,
      ),
      attendance_goal_pct: goals.attendancePct,
      visits_pct: visitsPct(ended.length, planned, share),
      visits_goal_pct: goals.visitsPct,
      productive_pct: productivePct(ended.filter(({ isProductive }) => isProductive).length, ended.length),
      productive_goal_pct: goals.productivePct,
    };
  });
  return { rows };
};

/**
 * Counts the undeleted stops of the rep's routes at one outlet, for countPlannedRouteStops. A
 * route with a date goes in by that date only, even if it also has a weekday; one with neither
 * adds nothing. Where two routes share a key, the one read later replaces the count.
 */
function plannedRoutes(store: Store, outlet: StoreRow, agentId: string) {
  const [dateOverrideStopCounts, weekdayStopCounts] = [new Map<string, number>(), new Map<number, number>()];
  for (const route of store.ofOutlet('agent_routes', outlet.id)) {
    if (route.deleted_at || route.agent_user_id !== agentId) continue;
    const stops = store.having('agent_route_stops', 'route_id', route.id).filter((stop) => !stop.deleted_at).length;
    if (route.route_date) dateOverrideStopCounts.set(String(route.route_date).slice(0, 10), stops);
    else if (route.weekday) weekdayStopCounts.set(Number(route.weekday), stops);
  }
  return { dateOverrideStopCounts, weekdayStopCounts };
}

async function activities(scope: ReportScope, type: string): Promise<FieldActivitySource[]> {
  const { store, query } = scope;
  const rows = await datedRows(scope, 'agent_visit_activities', 'created_at', 'agent_user_id');
  return rows.flatMap(({ row, outlet, date, at }): FieldActivitySource[] => {
    // The customer is taken from the visit, not from the activity, so an activity whose visit is
    // missing or deleted can't be placed and is dropped. The rep filter was already applied to the
    // activity's own rep in datedRows.
    const visit = store.get('agent_visits', String(row.visit_id));
    if (row.activity_type !== type || !visit || visit.deleted_at) return [];
    if (query.customer_id && visit.customer_id !== query.customer_id) return [];
    return [
      {
        id: String(row.id),
        agentUserId: String(row.agent_user_id),
        agentName: personName(store, String(row.agent_user_id)),
        customerId: visit.customer_id ? String(visit.customer_id) : null,
        customerName: String(store.get('customers', String(visit.customer_id))?.name ?? ''),
        storeId: outlet.id,
        storeName: nameOfOutlet(outlet),
        recordedAt: at,
        businessDate: date,
        activityType: type,
        payload: row.payload,
      },
    ];
  });
}

export const fieldMerchandising: ReportBuilder = async (scope) => ({
  rows: (await activities(scope, 'merchandising')).map((source): Row => {
    // Product names are looked up beforehand and handed to expandMerchandisingRow. A product that
    // isn't found shows its id.
    const ids = merchandisingProductIds(source.payload);
    const names = new Map(ids.map((id) => [id, String(scope.store.get('products', id)?.name ?? id)]));
    const row = expandMerchandisingRow(source, names);
    return {
      date: row.businessDate,
      agent_name: row.agentName,
      customer_name: row.customerName,
      store_name: row.storeName,
      activity: row.products || 'Photos only',
      product_count: row.productCount,
      photo_count: row.photoCount,
    };
  }),
});

/**
 * Each tile is one photo, so a photo_count of 1 adds up to the number of photos. No names are
 * passed, as the tiles' rows show no products. The day is given both as business_date and as date.
 */
export const fieldMerchandisingGallery: ReportBuilder = async (scope) => ({
  rows: tilesFromMerchandisingRows(
    (await activities(scope, 'merchandising')).map((source) => expandMerchandisingRow(source)),
  ).map(
    (tile): Row => ({
      photo_id: tile.photoId,
      activity_id: tile.activityId,
      photo_url: tile.photoUrl,
      photo_index: tile.photoIndex,
      photo_count: 1,
      store_id: tile.storeId,
      store_name: tile.storeName,
      agent_id: tile.agentId,
      agent_name: tile.agentName,
      customer_id: tile.customerId,
      customer_name: tile.customerName,
      recorded_at: tile.recordedAt,
      business_date: tile.businessDate,
      date: tile.businessDate,
    }),
  ),
});

/**
 * One count can cover several products, so each activity may expand into several rows, or none.
 */
export const fieldStockCount: ReportBuilder = async (scope) => ({
  rows: (await activities(scope, 'stock_count')).flatMap(expandStockCountRows).map(
    (row): Row => ({
      date: row.businessDate,
      agent_name: row.agentName,
      customer_name: row.customerName,
      product: row.product,
      store_name: row.storeName,
      qty: row.qty,
      uom: row.uom,
    }),
  ),
});

export const fieldVisitCollections: ReportBuilder = async (scope) => {
  const { store, query } = scope;
  // No rep column is given to datedRows here, because the rep is read from the visit behind each
  // collection. So `found` holds everybody's collections, and the chosen rep is filtered in the
  // next step.
  const found = (await datedRows(scope, 'credit_transactions', 'created_at'))
    .filter(({ row }) => isVisitStampedCollection(row) && !isCalledOff(row))
    .map((one) => ({ ...one, agentId: String(store.get('agent_visits', String(one.row.visit_id))?.agent_user_id) }));
  const rows = found
    .filter(({ agentId }) => !query.agent_id || agentId === query.agent_id)
    .map(
      ({ row, outlet, date, at, agentId }): Row => ({
        collection_id: row.id,
        visit_id: row.visit_id,
        customer_name: String(store.get('customers', String(row.customer_id))?.name ?? ''),
        agent_name: personName(store, agentId),
        amount_cents: Math.abs(Number(row.amount_cents ?? 0)),
        tender: collectionTender(row.type),
        cheque_status: row.type === 'cheque' ? (chequeStatusFromDetails(row.cheque_details) ?? 'pending') : null,
        recorded_at: at,
        store_id: outlet.id,
        store_name: nameOfOutlet(outlet),
        business_date: date,
        date,
      }),
    );
  // The screen gets no more than the newest rows.
  const all = rows.map(toPatternRow);
  // The totals are worked out from the rows of the chosen rep, while the agents come from `found`
  // and so list everyone who collected in the period.
  const summary = { collected_cents: visitCollectionsSumCents(all), ...visitCollectionsKpiCounts(all) };
  return { rows, summary, agents: peopleOf(store, found) };
};

/** A cheque that was handed back, as its sale was undone. */
const isCalledOff = (row: Row): boolean => row.type === 'cheque' && asInput(row.cheque_details).status === 'cancelled';
