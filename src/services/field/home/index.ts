/*
 * Puts together a sales rep's home from the local database, and serves its slower or optional
 * parts on their own: nearest shops, top accounts of another period, and the device's position.
 * The time windows are worked out once from `now` and handed to each read that needs a period.
 * Takings are read once as well and summed again for the sparkline and the sales goals. Today's
 * visit facts must be there before the route, and the route before the book, because the later
 * step depends on the earlier one.
 */
import { type ReadDb, withLocalDb } from '@/db';
import {
  bucketMixSlices,
  deriveFocusProducts,
  deriveTargets,
  resolveTargetGoals,
  visitCountTargetForWindow,
} from '@/lib/field/home/goals';
import { buildCandidatePool, resolveRouteStops, selectCarouselMembers } from '@/lib/field/home/stops';
import { buildSparkline, type FieldHomeWindows, fieldHomeWindows, sumTakingsSince } from '@/lib/field/home/windows';
import {
  EMPTY_FIELD_HOME,
  EMPTY_TOP_ACCOUNTS_BY_PRESET,
  type FieldDatePreset,
  type FieldHomeModel,
  type FieldTopAccount,
  type NextStopShop,
} from '@/lib/field/home-model';
import {
  attendancePct,
  countDutyDays,
  countPlannedRouteStops,
  countStoreWorkdays,
  localDateKeyFromIso,
  productivePct,
  visitsPct,
} from '@/lib/field/workdays';
import type { Pin } from '@/lib/location/places';
import { readStoreTimezone } from '@/services/settings/store-timezone';
import { type Coords, captureCoords } from '../position';
import { type FieldScope, readTakings, type Taking } from '../sale-scope';
import { getVisitMetrics } from '../visit-reads';
import { readActiveVisit } from '../visit-rows';
import {
  type EndedVisit,
  readDutyDays,
  readEndedVisits,
  readFocusTargets,
  readMonthCounts,
  readTargets,
} from './goals';
import { readBook, readPlannedRoutes, readRoute } from './route';
import { hasHistoryBefore, readFocusActuals, readMixRows, readTodayVisitFacts, readTopAccounts } from './sales';

/** A change of one of these may change the home. */
export const FIELD_HOME_TABLES = [
  ...['agent_visits', 'agent_duty_sessions', 'agent_visit_activities', 'agent_routes', 'agent_route_stops'],
  ...['agent_targets', 'outlet_product_sales_targets', 'sales', 'sale_items', 'credit_transactions', 'customers'],
  ...['customer_service_covers', 'products', 'product_uom_stacks', 'product_categories'],
];

export interface FieldHomeQuery extends FieldScope {
  /**
   * Left out, the current time is used. A fixed moment makes the whole home reproducible.
   */
  now?: Date;
}

/**
 * Compares as text, which gives the order in time as long as both moments are written in the same
 * ISO form.
 */
const earlier = (a: string, b: string) => (a < b ? a : b);

/** All that a sales rep's home shows, from this device alone. */
export async function buildFieldHome({ now = new Date(), ...scope }: FieldHomeQuery): Promise<FieldHomeModel> {
  const windows = fieldHomeWindows(now);
  const visits = { storeId: scope.storeId, currentUserId: scope.agentUserId, readAll: scope.readAll };
  // This read takes no database handle, so it is done before the local one is opened.
  const today = await getVisitMetrics({ ...visits, sinceIso: windows.dayStartIso });
  return withLocalDb(async (db) => {
    // One read has to reach back far enough for each later sum. On the 3rd of a month the prior
    // week starts first, on the 25th the month does. With a later start the sums would come out
    // too low without an error.
    const takings = await readTakings(db, scope, earlier(windows.priorWeekStartIso, windows.monthStartIso));
    const facts = await readTodayVisitFacts(db, scope, windows.dayStartIso);
    const route = await readRoute(db, scope, windows, facts);
    const active = await readActiveVisit(db, scope.storeId, scope.agentUserId);
    // What matters is the shops and not the stops: a route whose customers are all missing on this
    // device has stops but no candidates, and then the book is offered too.
    const book = route.candidates.length > 0 ? [] : await readBook(db, scope);
    const { source, members } = selectCarouselMembers({ today: route.candidates, book });
    // With the book as source, byCustomer may be empty, and the shops then go without a place or
    // time on the route.
    const shops = buildCandidatePool({ rows: members, routeByCustomerId: route.byCustomer, nowMs: windows.nowMs });
    const focus = await readFocusTargets(db, scope.storeId);
    // The top accounts follow the outlet's calendar, which may be on another day than the device.
    const timezone = await readStoreTimezone(db, scope.storeId);
    // The other periods are read when somebody asks for them.
    const topAccounts = await readTopAccounts(db, scope, { preset: 'thisWeek', timezone, now });
    return {
      ...EMPTY_FIELD_HOME,
      today,
      sparkline: buildSparkline({
        rows: takings,
        windows,
        hasPriorWeekHistory: await hasHistoryBefore(db, scope, windows.weekStartIso),
        priorDayMoneyCents: takingsBetween(takings, windows.priorDayStartIso, windows.priorDayEndIso),
      }),
      route: { stops: resolveRouteStops(route.stops, active?.customer_id ?? null), zoneName: route.zoneName },
      nextStop: { mode: 'carousel', source, shops },
      targets: await readGoals(db, scope, windows, takings),
      focusProducts: deriveFocusProducts({
        windows,
        targets: focus,
        actuals: await readFocusActuals(db, scope, windows.monthStartIso, focus),
      }),
      salesMix: bucketMixSlices(await readMixRows(db, scope, windows.weekStartIso)),
      topAccounts,
      topAccountsByPreset: { ...EMPTY_TOP_ACCOUNTS_BY_PRESET, thisWeek: topAccounts },
    };
  });
}

/** For a rep without a route. Their home reads the book by name, since nobody waits there for a position. */
export const loadNearestShops = (scope: FieldScope, near: Pin): Promise<NextStopShop[]> =>
  withLocalDb(async (db) => buildCandidatePool({ rows: await readBook(db, scope, near), nowMs: Date.now() }));

/**
 * Reads the time zone anew and takes the current moment, so the period is right even if the home
 * was built before midnight.
 */
export const loadFieldTopAccounts = (scope: FieldScope, preset: FieldDatePreset): Promise<FieldTopAccount[]> =>
  withLocalDb(async (db) => {
    const timezone = await readStoreTimezone(db, scope.storeId);
    return readTopAccounts(db, scope, { preset, timezone, now: new Date() });
  });

/**
 * What lies after `until` is in both sums and falls out: 900 since the start less 600 since the
 * end leaves 300 for the time between. It needs takings that reach back to `since`.
 */
const takingsBetween = (takings: readonly Taking[], since: string, until: string) =>
  sumTakingsSince(takings, since) - sumTakingsSince(takings, until);

/**
 * Measures the rep against their goals for this week and this month. Sales come from the takings
 * already read, the rest from reads of its own.
 */
async function readGoals(
  db: ReadDb,
  scope: FieldScope,
  windows: FieldHomeWindows,
  takings: readonly Taking[],
): Promise<FieldHomeModel['targets']> {
  const goals = resolveTargetGoals(await readTargets(db, scope, windows.monthStartDate), scope.agentUserId);
  // A week can begin in the month before, so check-ins and ended visits are read from the earlier
  // start and then narrowed down for both periods.
  const since = earlier(windows.weekStartIso, windows.monthStartIso);
  const checkins = await readDutyDays(db, scope, since);
  const ended = await readEndedVisits(db, scope, since);
  const planned = await readPlannedRoutes(db, scope);
  const month = await readMonthCounts(db, scope, windows.monthStartIso);
  const until = windows.routeDate;
  // Works out the three rates for the days from `from` up to and including today. Planned stops
  // and workdays are counted over the same days as the visits, so days still to come don't pull a
  // rate down.
  const ratesSince = (from: string, visitGoal: number | null) => {
    const visits = ended.filter(({ day }) => day >= from && day <= until);
    return {
      attendance: attendancePct(countDutyDays(checkins, from, until), countStoreWorkdays(from, until)),
      visits: visitsPct(visits.length, countPlannedRouteStops(from, until, planned), visitGoal),
      productive: productivePct(visits.filter((visit: EndedVisit) => visit.isProductive).length, visits.length),
    };
  };
  // Without a readable day key the week shrinks to today alone.
  const weekStart = localDateKeyFromIso(windows.weekStartIso) ?? until;
  // The visit goal is set for a month, so for the week it is converted with the length of the
  // month, and ofMonth takes it as it is.
  const ofWeek = ratesSince(weekStart, visitCountTargetForWindow(goals.visits, windows.daysInMonth));
  const ofMonth = ratesSince(windows.monthStartDate, goals.visits);
  // The number of visits and the visit rate have different sources: month.visits also counts
  // visits that are still open, while the rates are made from ended ones. The two need not agree
  // during a visit.
  return deriveTargets({
    windows,
    goals,
    actuals: {
      weeklySalesCents: sumTakingsSince(takings, windows.weekStartIso),
      monthlySalesCents: sumTakingsSince(takings, windows.monthStartIso),
      monthlyVisits: month.visits,
      monthlyNewCustomers: month.newCustomers,
      weeklyAttendancePct: ofWeek.attendance,
      monthlyAttendancePct: ofMonth.attendance,
      weeklyVisitsPct: ofWeek.visits,
      monthlyVisitsPct: ofMonth.visits,
      weeklyProductivePct: ofWeek.productive,
      monthlyProductivePct: ofMonth.productive,
    },
  });
}

/**
 * Used when the caller names no limit. A position that can't be had becomes null, so a caller has
 * to manage without one but needs no error handling.
 */
const FIX_TIMEOUT_MS = 6000;

/** Orders the next stops by distance, and is never waited for longer. */
export const captureFieldHomeFix = (timeoutMs = FIX_TIMEOUT_MS): Promise<Coords | null> =>
  captureCoords({ timeoutMs }).catch(() => null);
