/*
 * Reads where a rep is to go: the route of one day with its stops, the book of shops when there is
 * no route, and the number of stops planned by date and weekday. Route and book share their
 * customer columns and the mapping to candidates, so the same shop looks alike from both. Those
 * shared pieces of SQL expect the customers table under the alias c. Today's visit facts are
 * passed in and laid over the stops by customer.
 */
import type { ReadDb, SqlRow } from '@/db';
import { salesRepBookSql } from '@/db/owner-book-sql';
import {
  formatPlannedTime,
  placeHintFromAddress,
  type RouteStopRow,
  type ShopCandidateRow,
} from '@/lib/field/home/stops';
import type { PlannedRouteInventory } from '@/lib/field/workdays';
import type { Pin } from '@/lib/location/places';
import { numberOr } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';
import { type FieldScope, LIVE_SALE_PRED, visitScope } from '../sale-scope';
import type { TodayFacts } from './sales';

// The rep's route of the day, and their whole book for days without one.

const BOOK_LIMIT = 60;

/**
 * Worked out once for each shop in the result. A shop without live sales gives null, not 0.
 */
const AVERAGE_ORDER_SQL = `(SELECT AVG(s.total_cents) FROM sales s
  WHERE s.customer_id = c.id AND s.store_id = c.store_id AND ${LIVE_SALE_PRED})`;
/**
 * The plus signs keep SQLite from searching by store or rep, so that it goes by the customer, who
 * has far fewer visits. The caller's condition is put in as text, and its parameters must be bound
 * at that place.
 */
const lastVisitSql = (repSql: string) => `(SELECT MAX(v.started_at) FROM agent_visits v
  WHERE v.customer_id = c.id AND +v.store_id = c.store_id${repSql} AND v.deleted_at IS NULL AND v.status IS NOT 'cancelled')`;
const CANDIDATE_COLUMNS = `c.name, c.address, c.latitude, c.longitude, c.credit_balance_cents, c.phone, c.party_type`;

/**
 * Number(null) is 0, which would put a shop without a pin on the equator and give it an average
 * order of nothing.
 */
const asNumber = (value: unknown) => (value == null ? null : Number(value));

const candidateOf = (row: SqlRow, customerId: string): ShopCandidateRow => ({
  customerId,
  name: trimmedText(row.name) ?? 'Customer',
  address: trimmedText(row.address),
  latitude: asNumber(row.latitude),
  longitude: asNumber(row.longitude),
  avgOrderCents: asNumber(row.average),
  balanceCents: numberOr(row.credit_balance_cents, 0),
  phone: trimmedText(row.phone),
  partyType: trimmedText(row.party_type),
  lastVisitAt: trimmedText(row.last_visit_at),
});

export interface DayRoute {
  zoneName: string | null;
  stops: RouteStopRow[];
  byCustomer: Map<string, { sequence: number; timeLabel: string | null }>;
  candidates: ShopCandidateRow[];
}

/** A route for this very date replaces the weekday's. */
export async function readRoute(
  db: ReadDb,
  { storeId, agentUserId }: FieldScope,
  day: { routeDate: string; dayIndex: number },
  today: TodayFacts,
): Promise<DayRoute> {
  // Of several routes one is taken: dated before weekly, then the one changed last, with the id to
  // settle a tie. The weekday is stored from 1 and dayIndex starts at 0, hence the 1 added.
  const route = await db.getFirstAsync<{ id: string; zone_name: string | null }>(
    `SELECT id, zone_name FROM agent_routes WHERE store_id = ? AND agent_user_id = ? AND deleted_at IS NULL
       AND (substr(route_date, 1, 10) = ? OR route_date IS NULL AND weekday = ?)
     ORDER BY route_date IS NULL, updated_at DESC, id DESC LIMIT 1`,
    [storeId, agentUserId, day.routeDate, day.dayIndex + 1],
  );
  if (!route) return { zoneName: null, stops: [], byCustomer: new Map(), candidates: [] };
  // The customer's id is taken from c and not from the stop, so it is null when the shop is
  // deleted or absent, and the stop still comes back. The rep is bound before the route because
  // the last visit stands in the column list, ahead of WHERE.
  const rows = await db.getAllAsync<SqlRow>(
    `SELECT stop.id AS stop_id, stop.sequence, stop.planned_time, c.id AS customer_id, ${CANDIDATE_COLUMNS},
       ${AVERAGE_ORDER_SQL} AS average, ${lastVisitSql(' AND +v.agent_user_id = ?')} AS last_visit_at
     FROM agent_route_stops stop LEFT JOIN customers c ON c.id = stop.customer_id AND c.deleted_at IS NULL
     WHERE stop.route_id = ? AND stop.deleted_at IS NULL ORDER BY stop.sequence`,
    [agentUserId, route.id],
  );
  const found = rows.map((row) => {
    const customerId = trimmedText(row.customer_id);
    const [sequence, plannedTime] = [numberOr(row.sequence, 0), trimmedText(row.planned_time)];
    // Facts are kept by customer, so a shop that is on the route twice shows the same figures at
    // both stops.
    const visit = customerId ? today.get(customerId) : undefined;
    const stop: RouteStopRow = {
      id: String(row.stop_id),
      customerId,
      sequence,
      name: customerId ? (trimmedText(row.name) ?? 'Customer') : 'Shop not on this device',
      placeHint: placeHintFromAddress(trimmedText(row.address)),
      plannedTime,
      visitedToday: visit?.endedToday ?? false,
      soldCents: visit?.soldCents ?? null,
      collectedCents: visit?.collectedCents ?? 0,
    };
    return { stop, candidate: customerId ? candidateOf(row, customerId) : null };
  });
  // Stops keep their full number, while the map and the candidates leave out those without a
  // customer. If a shop occurs twice, the later stop gives its place and time in the map.
  return {
    zoneName: trimmedText(route.zone_name),
    stops: found.map(({ stop }) => stop),
    byCustomer: new Map(
      found.flatMap(({ stop: { customerId, sequence, plannedTime } }) =>
        customerId ? [[customerId, { sequence, timeLabel: formatPlannedTime(plannedTime) }] as const] : [],
      ),
    ),
    candidates: found.flatMap(({ candidate }) => candidate ?? []),
  };
}

/** By name, or the nearest first. Degrees of longitude are shorter than those of latitude. */
function bookOrder(near?: Pin): { sql: string; params: number[] } {
  if (!near) return { sql: 'c.name COLLATE NOCASE', params: [] };
  // Squared, because it weighs a squared difference. At 60 degrees the cosine is 0.5 and the width
  // 0.25, so 0.2 degrees of longitude count as 0.04 × 0.25 = 0.01, the same as 0.1 degrees of
  // latitude. No root is needed just to sort.
  const width = Math.cos((near.latitude * Math.PI) / 180) ** 2;
  const sql =
    'c.latitude IS NULL OR c.longitude IS NULL, (c.latitude - ?) * (c.latitude - ?) + (c.longitude - ?) * (c.longitude - ?) * ?';
  // Five values for five placeholders, in the order of the text. Shops without a pin sort last,
  // since the null test gives 1 for them.
  return { sql, params: [near.latitude, near.latitude, near.longitude, near.longitude, width] };
}

/**
 * The inner query picks at most 60 active shops, and the averages and last visits are then looked
 * up for those alone. Its result is named c again so that the shared columns fit. A shop with no
 * is_active value counts as active.
 */
export async function readBook(db: ReadDb, scope: FieldScope, near?: Pin): Promise<ShopCandidateRow[]> {
  const book = salesRepBookSql(scope.agentUserId);
  const order = bookOrder(near);
  const rep = visitScope('+v', scope);
  // The rep's parameters come first although the store looks like the first condition: the last
  // visit is in the outer column list, before the inner query.
  const rows = await db.getAllAsync<SqlRow>(
    `SELECT c.id, ${CANDIDATE_COLUMNS}, ${AVERAGE_ORDER_SQL} AS average, ${lastVisitSql(rep.sql)} AS last_visit_at
     FROM (SELECT c.* FROM customers c WHERE c.store_id = ? AND c.deleted_at IS NULL AND COALESCE(c.is_active, 1) = 1
       ${book.listSql} ORDER BY ${order.sql} LIMIT ${BOOK_LIMIT}) c`,
    [...rep.params, scope.storeId, ...book.params, ...order.params],
  );
  return rows.map((row) => candidateOf(row, String(row.id)));
}

/**
 * Sorted with the latest change last, because a Map keeps the last value for a key. Of two routes
 * for one date the newer counts, the same one that readRoute would choose.
 */
export async function readPlannedRoutes(
  db: ReadDb,
  { storeId, agentUserId }: FieldScope,
): Promise<PlannedRouteInventory> {
  const rows = await db.getAllAsync<{ route_date: string | null; weekday: number | null; stops: number }>(
    `SELECT route_date, weekday, (SELECT COUNT(*) FROM agent_route_stops stop
       WHERE stop.route_id = agent_routes.id AND stop.deleted_at IS NULL) AS stops
     FROM agent_routes WHERE store_id = ? AND agent_user_id = ? AND deleted_at IS NULL ORDER BY updated_at, id`,
    [storeId, agentUserId],
  );
  // Just the date part is the key, so a stored time of day does no harm. A route without stops
  // stays in with 0 and is not the same as no route.
  const dated = rows.flatMap((row) => (row.route_date ? [[row.route_date.slice(0, 10), row.stops] as const] : []));
  // A route with a date is left out here even if it has a weekday too, or it would count for that
  // weekday in other weeks.
  const weekly = rows.flatMap((row) => (!row.route_date && row.weekday ? [[row.weekday, row.stops] as const] : []));
  return { dateOverrideStopCounts: new Map(dated), weekdayStopCounts: new Map(weekly) };
}
