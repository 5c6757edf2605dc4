/*
 * Turns locally stored visit activities, duty days, visits, routes, targets and sales into report
 * rows, photo tiles and a rep's summary. A period first becomes a time window by the store's
 * timezone; activity rows are read within it, shaped by toSource and expanded by the functions of
 * the activity-reports library. The loaders for a rep's own work check the user id before they
 * read, because the activity query treats an empty agent as no restriction. The summary takes its
 * own path: it gathers its figures in one withLocalDb call and hands them to
 * assembleFieldOwnReport.
 */
import { type SqlRow, type SqlValue, withLocalDb } from '@/db';
import { calendarYmd, utcMidnight } from '@/lib/dates/calendar-date';
import { clockTime } from '@/lib/dates/clock-time';
import { parseStoreInstant } from '@/lib/dates/store-instant';
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import type { VisitActivityType } from '@/lib/field/activities';
import {
  expandMerchandisingPhotos,
  expandMerchandisingRow,
  expandStockCountRows,
  type FieldActivitySource,
  filterMerchandisingPhotos,
  type MerchandisingPhotoTile,
  type MerchandisingReportRow,
  merchandisingProductIds,
  type PhotoFilters,
  type StockCountReportRow,
} from '@/lib/field/activity-reports';
import { daysInMonthKey } from '@/lib/field/goal-inputs';
import { resolveTargetGoals } from '@/lib/field/home/goals';
import { assembleFieldOwnReport, type FieldOwnReport, requireReportAgent } from '@/lib/field/own-report';
import { countPlannedRouteStops, localDateKeyFromIso } from '@/lib/field/workdays';
import { formatCurrency } from '@/lib/money';
import { trimmedText } from '@/lib/values/words';
import { readDutyDays, readEndedVisits, readTargets } from './home/goals';
import { readPlannedRoutes } from './home/route';
import { readFieldTakings } from './ledger';
import { FIRST_MOMENT } from './sale-scope';
import { AGENT_NAME_SQL } from './visit-rows';

// The reports of the field, from this device alone: a rep reads their own without a network.

export const FIELD_REPORT_TABLES = [
  ...['agent_visits', 'agent_visit_activities', 'agent_duty_sessions', 'agent_routes', 'agent_route_stops'],
  ...['agent_targets', 'sales', 'credit_transactions', 'customers'],
];

export interface FieldReportPeriod {
  storeId: string;
  /** Business dates, both included. Without one there is no bound. */
  fromDate?: string | null;
  toDate?: string | null;
  timezone?: string | null;
}

type OwnPeriod = FieldReportPeriod & { userId: string };

/**
 * FIRST_MOMENT sorts before stored ISO times, so an open start needs no query of its own.
 */
const sinceOf = ({ fromDate, timezone }: FieldReportPeriod): string =>
  fromDate ? storeLocalDayBounds(fromDate, timezone).startIso : FIRST_MOMENT;
/**
 * The end is exclusive: for 2024-05-31 in Accra it is 2024-06-01T00:00Z, which keeps an activity
 * of 23:59 and drops one of midnight. Null means no upper bound.
 */
const untilOf = ({ toDate, timezone }: FieldReportPeriod): string | null =>
  toDate ? storeLocalDayBounds(toDate, timezone).endExclusiveIso : null;

/**
 * Missing texts become fixed words or empty strings here, so a visit whose customer isn't stored
 * still gets a row, named 'Stop'. The fallback date serves where created_at gives no date.
 */
function toSource(
  row: SqlRow,
  activityType: VisitActivityType,
  fallbackDate: string,
  agentName = 'You',
): FieldActivitySource {
  const createdAt = trimmedText(row.created_at) ?? '';
  const at = parseStoreInstant(createdAt);
  // A time that can't be parsed is shown by its first 16 characters, with a space in place of the
  // T.
  return {
    id: trimmedText(row.id) ?? '',
    agentUserId: trimmedText(row.agent_user_id) ?? '',
    agentName,
    customerId: trimmedText(row.customer_id),
    customerName: trimmedText(row.customer_name) ?? 'Stop',
    storeId: trimmedText(row.store_id) ?? '',
    storeName: trimmedText(row.store_name) ?? '',
    recordedAt: at ? `${calendarYmd(at)} ${clockTime(at)}` : createdAt.slice(0, 16).replace('T', ' '),
    businessDate: localDateKeyFromIso(createdAt) ?? fallbackDate,
    activityType,
    payload: row.payload,
  };
}

/**
 * Reads one type of activity for a store, newest first, with the id deciding between equal times.
 * An empty agent or customer in `only` leaves its condition out and so widens the result.
 */
async function readActivities(
  period: FieldReportPeriod,
  activityType: VisitActivityType,
  only: { agentId?: string | null; customerId?: string | null },
): Promise<SqlRow[]> {
  const until = untilOf(period);
  // Each condition travels with its value, so the placeholders and the parameters stay in the same
  // order whichever conditions are added.
  const conditions: [sql: string, value: SqlValue][] = [
    ['a.store_id = ?', period.storeId],
    ['a.activity_type = ?', activityType],
    ['a.created_at >= ?', sinceOf(period)],
  ];
  if (until) conditions.push(['a.created_at < ?', until]);
  if (only.agentId) conditions.push(['a.agent_user_id = ?', only.agentId]);
  if (only.customerId) conditions.push(['v.customer_id = ?', only.customerId]);
  // The inner join drops activities whose visit is absent or deleted. The left joins keep those
  // whose customer, store or user isn't stored, with null names.
  return withLocalDb((db) =>
    db.getAllAsync<SqlRow>(
      `SELECT a.id, a.store_id, a.agent_user_id, a.payload, a.created_at, v.customer_id, c.name AS customer_name,
         s.name AS store_name, ${AGENT_NAME_SQL} AS agent_name
       FROM agent_visit_activities a JOIN agent_visits v ON v.id = a.visit_id AND v.deleted_at IS NULL
       LEFT JOIN customers c ON c.id = v.customer_id LEFT JOIN stores s ON s.id = a.store_id
       LEFT JOIN users u ON u.id = a.agent_user_id
       WHERE ${conditions.map(([sql]) => sql).join(' AND ')} AND a.deleted_at IS NULL ORDER BY a.created_at DESC, a.id`,
      conditions.map(([, value]) => value),
    ),
  );
}

async function readOwnSources(period: OwnPeriod, activityType: VisitActivityType): Promise<FieldActivitySource[]> {
  // Must come before the query: with an empty id readActivities would bring the work of all reps.
  const agentId = requireReportAgent(period.userId);
  const rows = await readActivities(period, activityType, { agentId });
  return rows.map((row) => toSource(row, activityType, period.fromDate ?? ''));
}

/** Without their names the products show their ids. */
async function readProductNames(ids: readonly string[]): Promise<ReadonlyMap<string, string>> {
  if (ids.length === 0) return new Map();
  // The ids go in as one JSON parameter, so the statement stays the same for any number of them. A
  // failed read counts as no names, and the report still loads.
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ id: string; name: string | null }>(
      'SELECT id, name FROM products WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(ids)],
    ),
  ).catch(() => []);
  return new Map(rows.map(({ id, name }) => [id.trim(), name?.trim() ?? '']));
}

/** Newest first. */
export async function loadOwnMerchandisingReport(period: OwnPeriod): Promise<MerchandisingReportRow[]> {
  const sources = await readOwnSources(period, 'merchandising');
  // Gathers the ids of all activities without duplicates, so that one query finds the names for
  // the whole report.
  const ids = new Set(sources.flatMap(({ payload }) => merchandisingProductIds(payload)));
  const names = await readProductNames([...ids]);
  return sources.map((source) => expandMerchandisingRow(source, names));
}

export async function loadOwnStockCountReport(period: OwnPeriod): Promise<StockCountReportRow[]> {
  // One count can hold several products, and each line becomes a row of its own.
  return (await readOwnSources(period, 'stock_count')).flatMap(expandStockCountRows);
}

async function loadMerchandisingSources(
  period: FieldReportPeriod,
  only: { agentId?: string | null; customerId?: string | null },
): Promise<FieldActivitySource[]> {
  const rows = await readActivities(period, 'merchandising', only);
  // Unlike in a rep's own report, the agent's name is shown here, or 'Sales Rep' where none is
  // stored.
  return rows.map((row) =>
    toSource(row, 'merchandising', period.fromDate ?? '', trimmedText(row.agent_name) ?? 'Sales Rep'),
  );
}

export async function loadOwnMerchandisingPhotos(
  period: OwnPeriod & { customerId?: string | null },
): Promise<MerchandisingPhotoTile[]> {
  const agentId = requireReportAgent(period.userId);
  const sources = await loadMerchandisingSources(period, { agentId, customerId: period.customerId });
  return sources.flatMap(expandMerchandisingPhotos);
}

export async function loadStoreMerchandisingPhotos({
  filters = {},
  ...period
}: FieldReportPeriod & { filters?: PhotoFilters }): Promise<MerchandisingPhotoTile[]> {
  // A customer in the filters already narrows the query; the filters are then applied once more to
  // the finished tiles.
  const tiles = (await loadMerchandisingSources(period, filters)).flatMap(expandMerchandisingPhotos);
  // The store of the period comes last, so that filters can't replace it.
  return filterMerchandisingPhotos(tiles, { ...filters, storeId: period.storeId });
}

/**
 * Holds for the difference between UTC midnights, which no change of clocks makes longer or
 * shorter.
 */
const DAY_MS = 86_400_000;

/** Without dates it goes back to the rep's first day. */
export function loadFieldOwnReport({
  currencyCode,
  ...period
}: OwnPeriod & { currencyCode?: string | null }): Promise<FieldOwnReport> {
  const agentUserId = requireReportAgent(period.userId);
  const scope = { storeId: period.storeId, agentUserId };
  return withLocalDb(async (db) => {
    // Without a start date the reads go back to the first stored moment; the first day shown is
    // worked out from what they find.
    const since = sinceOf(period);
    const checkins = await readDutyDays(db, scope, since);
    const ended = await readEndedVisits(db, scope, since);
    const toDate = period.toDate || calendarYmd(new Date());
    // Keys of the form YYYY-MM-DD sort by date as plain text, so the first is the earliest day
    // with a check-in or an ended visit. Check-ins that give no date are left out.
    const days = [...checkins.flatMap((at) => localDateKeyFromIso(at) ?? []), ...ended.map(({ day }) => day)].sort();
    // With neither a start date nor any work, the range is the single day toDate.
    const fromDate = period.fromDate || (days[0] ?? toDate);
    // The month in which the range ends decides the goals: a range up to 2024-06-10 uses the
    // targets for 2024-06-01, even if it began in May.
    const month = toDate.slice(0, 7);
    const goals = resolveTargetGoals(await readTargets(db, scope, `${month}-01`), agentUserId);
    // Counts both ends, as it measures up to the midnight after toDate: 2024-05-31 to 2024-05-31
    // gives 1, not 0.
    const dayCount = (utcMidnight(toDate, 1).getTime() - utcMidnight(fromDate).getTime()) / DAY_MS;
    const planned = await readPlannedRoutes(db, scope);
    // Given no end date, the takings stay open-ended, although toDate has become today.
    const takings = await readFieldTakings(db, { ...scope, sinceIso: since, untilIso: untilOf(period) });
    // For a goal of 60 visits in June, a range of 7 days expects 60 * 7 / 30 = 14. A goal that is
    // absent or zero is passed on unchanged.
    const report = {
      ...{ agentUserId, fromDate, toDate, ...takings },
      startDayDateKeys: checkins,
      endedVisits: ended.map(({ day, isProductive }) => ({ endedDate: day, productive: isProductive })),
      plannedStops: countPlannedRouteStops(fromDate, toDate, planned),
      // The goal is a month's: other ranges have their share of it.
      visitCountTarget: goals.visits && Math.round((goals.visits * dayCount) / daysInMonthKey(month)),
      attendanceGoalPct: goals.attendancePct,
      visitsGoalPct: goals.visitsPct,
      productiveGoalPct: goals.productivePct,
    };
    return assembleFieldOwnReport(report, (cents) => formatCurrency(cents, currencyCode));
  });
}
