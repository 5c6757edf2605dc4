/*
 * Answers questions about visits from the local database: which one is running, which ones match a
 * filter, and what they add up to. The running visit is read after stale ones are closed and a
 * refresh from the server is started, and the caller chooses whether to wait for that refresh.
 * Lists and metrics build their SQL from fragments with `?` marks, so each fragment and its value
 * must be added in the same order. The fragments expect `agent_visits` under the alias `v` and
 * `sales` under `s`.
 */
import { type SqlValue, withLocalDb } from '@/db';
import type { AgentVisit, VisitMetrics } from '@/lib/field/visit';
import { strikeRatePercent, type VisitBreakdown } from '@/lib/field/visit-end';
import { sumCents } from '@/lib/sales/cents';
import { type SoldRow, soldCentsOf } from '@/lib/sales/unpaid-goods';
import { groupBy } from '@/lib/values/group-by';
import {
  CLEARED_COLLECTION_PRED,
  LIVE_SALE_PRED,
  OPEN_TICKET_STATUSES,
  readSoldCents,
  readTakings,
  SETTLED_SALE_STATUSES,
  SOLD_COLUMNS,
} from './sale-scope';
import {
  ACTIVE_VISIT_SQL,
  type NamedVisitRow,
  NEWEST_VISIT_SQL,
  readActiveVisit,
  readVisitBreakdown,
  SELECT_NAMED_VISITS,
  toVisit,
} from './visit-rows';
import { closeLocalStaleActiveVisits, refreshVisitStatusFromServer } from './visit-status';

export interface ActiveVisitOptions {
  timezone?: string | null;
  /** Waits for what the server knows. */
  syncFromServer?: boolean;
  /** For a manager without a visit: anybody's. */
  readAll?: boolean;
}

/**
 * The rep's own visit wins even with `readAll`; another rep's is returned when there is none.
 */
export async function getActiveVisit(
  storeId: string,
  agentUserId: string,
  { timezone, syncFromServer = false, readAll = false }: ActiveVisitOptions = {},
): Promise<AgentVisit | null> {
  // Must come before the read, or a visit left open on an earlier day could be returned as the
  // running one.
  await closeLocalStaleActiveVisits({ storeId, agentUserId, timezone });
  // Started in either case. Without `syncFromServer` the answer comes from the local rows at once,
  // and what the server reports can show up in a later read.
  const refreshed = refreshVisitStatusFromServer(storeId);
  if (syncFromServer) await refreshed;
  const own = await withLocalDb((db) => readActiveVisit(db, storeId, agentUserId));
  if (own || !readAll) return own;
  return (await readActiveOfOutlet(storeId))[0] ?? null;
}

const readActiveOfOutlet = async (storeId: string): Promise<AgentVisit[]> => {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<NamedVisitRow>(
      `${SELECT_NAMED_VISITS} WHERE v.store_id = ? AND ${ACTIVE_VISIT_SQL} ${NEWEST_VISIT_SQL}`,
      [storeId],
    ),
  );
  return rows.map(toVisit);
};

/** Newest first. */
export async function listActiveStoreVisits(storeId: string): Promise<AgentVisit[]> {
  // Unlike `getActiveVisit` by default, this waits for the refresh before it reads.
  await refreshVisitStatusFromServer(storeId);
  return readActiveOfOutlet(storeId);
}

interface VisitQuery {
  storeId: string;
  currentUserId: string;
  readAll?: boolean;
  /** Only with `readAll`. */
  agentUserId?: string | null;
  /** Both bounds are inclusive. */
  since?: string | null;
  until?: string | null;
  limit?: number;
  allRows?: boolean;
}

const MOST_ROWS = 500;

export async function listVisits(query: VisitQuery): Promise<AgentVisit[]> {
  const { storeId, currentUserId, readAll, agentUserId, since, until, limit = 100, allRows } = query;
  // Without `readAll` a given `agentUserId` is ignored and the user gets their own visits. With
  // it, leaving out `agentUserId` drops the condition and gives the visits of all reps.
  const rep = readAll ? agentUserId : currentUserId;
  const conditions: [sql: string, value: SqlValue | undefined][] = [
    ['v.store_id = ?', storeId],
    ['v.agent_user_id = ?', rep || undefined],
    ['v.started_at >= ?', since || undefined],
    ['v.started_at <= ?', until || undefined],
  ];
  // Each condition travels with its value, so leaving one out can't shift the values of the
  // others.
  const asked = conditions.filter((condition): condition is [string, SqlValue] => condition[1] !== undefined);
  return withLocalDb(async (db) => {
    // A negative LIMIT means no limit in SQLite. Otherwise the limit is cut to a whole number from
    // 1 to 500: 0 becomes 1, 2.9 becomes 2 and 900 becomes 500.
    const visits = await db.getAllAsync<NamedVisitRow>(
      `${SELECT_NAMED_VISITS}
       WHERE v.deleted_at IS NULL AND ${asked.map(([sql]) => sql).join(' AND ')} ${NEWEST_VISIT_SQL} LIMIT ?`,
      [...asked.map(([, value]) => value), allRows ? -1 : Math.min(MOST_ROWS, Math.max(1, Math.trunc(limit)))],
    );
    // The ids go in as one JSON parameter, so their number can't run into SQLite's cap on bound
    // variables. CROSS JOIN makes SQLite start from the ids and look up the sales of each.
    const sales = await db.getAllAsync<SoldRow & { visit_id: string }>(
      `SELECT s.visit_id, ${SOLD_COLUMNS} FROM json_each(?) seen CROSS JOIN sales s ON s.visit_id = seen.value
       WHERE ${LIVE_SALE_PRED}`,
      [JSON.stringify(visits.map(({ id }) => id))],
    );
    const salesOf = groupBy(sales, (sale) => sale.visit_id);
    return visits.map((visit) => {
      const own = salesOf.get(visit.id) ?? [];
      // A sale with a negative total isn't counted, but it still goes into the sum: 4000 and -1000
      // give a count of 1, with both rows passed to `soldCentsOf`.
      const sale_count = own.filter((sale) => Number(sale.total_cents) >= 0).length;
      return toVisit({ ...visit, sale_count, sale_total_cents: sumCents(own, soldCentsOf) });
    });
  });
}

export interface VisitMetricsQuery {
  storeId: string;
  currentUserId: string;
  readAll?: boolean;
  /** By default this midnight on the device. */
  sinceIso?: string;
  /** Exclusive. */
  untilIso?: string | null;
}

/**
 * Yields 1 or 0 for a visit `v`, so SUM over it counts the productive ones. An order handed over
 * counts once its status is settled, and a logged activity is enough by itself.
 */
export const PRODUCTIVE_VISIT_SQL = `(EXISTS (SELECT 1 FROM sales s WHERE s.visit_id = v.id AND ${LIVE_SALE_PRED})
  OR EXISTS (SELECT 1 FROM sales s WHERE s.fulfillment_visit_id = v.id AND ${LIVE_SALE_PRED}
    AND s.fulfillment_status IN ${SETTLED_SALE_STATUSES})
  OR EXISTS (SELECT 1 FROM credit_transactions ct WHERE ct.visit_id = v.id AND ct.deleted_at IS NULL
    AND ct.type IN ('payment', 'mobile_money', 'cheque'))
  OR EXISTS (SELECT 1 FROM agent_visit_activities a WHERE a.visit_id = v.id AND a.deleted_at IS NULL))`;

/**
 * Midnight is taken in the device's time zone and then written in UTC. Two hours ahead of UTC,
 * that is 22:00 of the day before.
 */
function thisMidnightIso(): string {
  const midnight = new Date();
  midnight.setHours(0, 0, 0, 0);
  return midnight.toISOString();
}

export async function getVisitMetrics(query: VisitMetricsQuery): Promise<VisitMetrics> {
  const { storeId, currentUserId, untilIso } = query;
  const readAll = query.readAll === true;
  const sinceIso = query.sinceIso ?? thisMidnightIso();
  // The SQL and its parameter are chosen together, so the number of `?` marks always fits.
  const [repSql, rep] = readAll ? ['', []] : [' AND v.agent_user_id = ?', [currentUserId]];
  const isInWindow = `v.store_id = ?${repSql} AND v.deleted_at IS NULL AND COALESCE(v.status, '') <> 'cancelled'
    AND v.started_at >= ?${untilIso ? ' AND v.started_at < ?' : ''}`;
  // Same order as the marks in `isInWindow`: store, rep, start, end. The queries that use that
  // condition share this list.
  const window = [storeId, ...rep, sinceIso, ...(untilIso ? [untilIso] : [])];
  return withLocalDb(async (db) => {
    // AVG skips NULL, so a visit without an end time doesn't affect the average. SUM and AVG are
    // null when no visit matches, which is handled below.
    const visits = await db.getFirstAsync<Record<'total' | 'productive' | 'seconds', number | null>>(
      `SELECT COUNT(*) AS total, SUM(${PRODUCTIVE_VISIT_SQL}) AS productive,
         AVG(CASE WHEN v.ended_at <> '' THEN (julianday(v.ended_at) - julianday(v.started_at)) * 86400 END) AS seconds
       FROM agent_visits v WHERE ${isInWindow}`,
      window,
    );
    const booked = `agent_visits v CROSS JOIN sales s ON s.visit_id = v.id
      WHERE ${isInWindow} AND ${LIVE_SALE_PRED} AND s.fulfillment_status IN ${OPEN_TICKET_STATUSES}`;
    // Leaves out the time window on purpose of the count: a visit that is running now counts
    // whenever it began.
    const active = await db.getFirstAsync<{ count: number }>(
      `SELECT COUNT(*) AS count FROM agent_visits v WHERE v.store_id = ?${repSql} AND ${ACTIVE_VISIT_SQL}`,
      [storeId, ...rep],
    );
    // Stays null for a manager's view or a window with an end, so "not worked out" can be told
    // from 0. ABS is needed because payments are stored as negative amounts.
    const collected =
      !readAll && !untilIso
        ? await db.getFirstAsync<{ cents: number | null }>(
            `SELECT SUM(ABS(ct.amount_cents)) AS cents
             FROM agent_visits v CROSS JOIN credit_transactions ct ON ct.visit_id = v.id
             WHERE ${isInWindow} AND ${CLEARED_COLLECTION_PRED}`,
            window,
          )
        : null;
    const takings = await readTakings(db, { storeId, agentUserId: currentUserId, readAll }, sinceIso, untilIso);
    const [total, productive] = [visits?.total ?? 0, visits?.productive ?? 0];
    // The average is rounded to a tenth of a minute: 754 seconds are 12.57 minutes, which gives
    // 12.6.
    return {
      visitsToday: total,
      productiveCount: productive,
      strikeRate: strikeRatePercent(productive, total),
      moneyCents: takings.reduce((sum, { cents }) => sum + cents, 0),
      collectedCents: collected && Number(collected.cents ?? 0),
      bookedCents: await readSoldCents(db, { sql: booked, params: window }),
      avgDurationMinutes: visits?.seconds == null ? null : Math.round((visits.seconds / 60) * 10) / 10,
      activeCount: active?.count ?? 0,
    };
  });
}

export const getVisitCommercialBreakdown = (visitId: string): Promise<VisitBreakdown> =>
  withLocalDb((db) => readVisitBreakdown(db, visitId));
