import { CAME_SHORT_SQL, FIRST_MOMENT, type FieldScope, LIVE_SALE_PRED, type SqlFragment } from '../sale-scope';

const DAY_MS = 86_400_000;

/**
 * The sales of `attributedSale` in a period, found by the rep's visits and name: however long an outlet's history is,
 * nobody else's sales are read. The end is exclusive.
 */
export function ownSalesSql(scope: FieldScope, sinceIso: string = FIRST_MOMENT, untilIso?: string): SqlFragment {
  const { storeId, agentUserId, readAll } = scope;
  const [repSql, rep] = readAll === true ? ['', []] : [' AND v.agent_user_id = ?', [agentUserId]];
  const columns = `s.id, s.customer_id, s.total_cents, s.fulfillment_status, s.placed_at, ${CAME_SHORT_SQL} AS came_short`;
  // With a plus sign SQLite doesn't look by that column: it would go through all sales of the period for each visit.
  const counts = (sign: '+' | '') =>
    `${sign}s.store_id = ? AND ${sign}s.placed_at >= ?${untilIso ? ` AND ${sign}s.placed_at < ?` : ''} AND ${LIVE_SALE_PRED}`;
  const period = [storeId, sinceIso, ...(untilIso ? [untilIso] : [])];
  // A visit ends with its day, so what was sold on one began a day earlier at most.
  const visitsSince = sinceIso === FIRST_MOMENT ? sinceIso : new Date(Date.parse(sinceIso) - DAY_MS).toISOString();
  const onVisit = (link: string) => `SELECT ${columns} FROM agent_visits v CROSS JOIN sales s ON s.${link} = v.id
    WHERE v.store_id = ?${repSql} AND v.started_at >= ? AND v.deleted_at IS NULL AND ${counts('+')}`;
  const visitParams = [storeId, ...rep, visitsSince, ...period];
  const visits = `${onVisit('visit_id')} UNION ${onVisit('fulfillment_visit_id')}`;
  if (readAll === true) return { sql: visits, params: [...visitParams, ...visitParams] };
  const atTheTill = `SELECT ${columns} FROM sales s WHERE s.cashier_id = ? AND s.visit_id IS NULL
    AND s.fulfillment_visit_id IS NULL AND ${counts('')}`;
  return {
    sql: `${visits} UNION ${atTheTill}`,
    params: [...visitParams, ...visitParams, agentUserId, ...period],
  };
}
