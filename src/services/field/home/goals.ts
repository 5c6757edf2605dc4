/*
 * Reads the goals set for a rep and counts the work that is measured against them, apart from
 * sales. The home's goal step calls the functions on one database handle: targets first, then duty
 * check-ins, ended visits and month counts from a given moment on. Rows leave here as plain
 * figures or day keys, and the percentages are worked out by the caller. Focus targets go a
 * separate way, to be joined with what was sold of those products.
 */
import type { ReadDb, SqlRow } from '@/db';
import type { FocusTargetRow, TargetRow } from '@/lib/field/home/goals';
import { localDateKeyFromIso } from '@/lib/field/workdays';
import { numberOr } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';
import { type FieldScope, visitScope } from '../sale-scope';
import { PRODUCTIVE_VISIT_SQL } from '../visit-reads';

// Goals, and what a rep did towards them besides selling.

const figure = (value: unknown) => (value == null ? null : numberOr(value, 0));

/**
 * Rows without a rep are goals for the whole outlet and come back beside the rep's own, so the
 * caller has to settle which one counts. A figure that was not set stays null, which keeps "no
 * goal" apart from a goal of 0.
 */
export async function readTargets(
  db: ReadDb,
  { storeId, agentUserId }: FieldScope,
  monthStart: string,
): Promise<TargetRow[]> {
  const rows = await db.getAllAsync<SqlRow>(
    `SELECT * FROM agent_targets WHERE store_id = ? AND substr(month_start, 1, 10) = ? AND deleted_at IS NULL
       AND (agent_user_id IS NULL OR agent_user_id = ?)`,
    [storeId, monthStart, agentUserId],
  );
  return rows.map((row) => ({
    agentUserId: trimmedText(row.agent_user_id),
    salesCents: figure(row.sales_cents),
    visits: figure(row.visits),
    newCustomers: figure(row.new_customers),
    attendancePct: figure(row.attendance_pct),
    visitsPct: figure(row.visits_pct),
    productivePct: figure(row.productive_pct),
  }));
}

/**
 * Gives back check-in moments, not days: two check-ins on one day are two entries, and the caller
 * turns them into days.
 */
export async function readDutyDays(db: ReadDb, scope: FieldScope, since: string): Promise<string[]> {
  const rep = visitScope('d', scope);
  const rows = await db.getAllAsync<{ checkin_at: string }>(
    `SELECT d.checkin_at FROM agent_duty_sessions d
     WHERE d.store_id = ?${rep.sql} AND d.checkin_at >= ? AND d.deleted_at IS NULL`,
    [scope.storeId, ...rep.params, since],
  );
  return rows.map((row) => row.checkin_at);
}

export interface EndedVisit {
  /**
   * A key of the local calendar, made from the end of the visit, so it can be compared as text
   * with other day keys.
   */
  day: string;
  isProductive: boolean;
}

export async function readEndedVisits(db: ReadDb, scope: FieldScope, since: string): Promise<EndedVisit[]> {
  const rep = visitScope('v', scope);
  // A visit may start before the period and end within it. The start is therefore searched from 24
  // hours earlier, while the exact cut is made on ended_at: since 4 March 00:00, a visit from 3
  // March 23:50 to 4 March 00:10 is found.
  const dayBefore = new Date(Date.parse(since) - 86_400_000).toISOString();
  const rows = await db.getAllAsync<{ ended_at: string; productive: number }>(
    `SELECT v.ended_at, ${PRODUCTIVE_VISIT_SQL} AS productive FROM agent_visits v
     WHERE v.store_id = ?${rep.sql} AND v.started_at >= ? AND v.status = 'ended' AND v.ended_at >= ? AND v.deleted_at IS NULL`,
    [scope.storeId, ...rep.params, dayBefore, since],
  );
  // A row whose end gives no day key is dropped, as it could not be placed in a week or month.
  return rows.flatMap((row) => {
    const day = localDateKeyFromIso(row.ended_at);
    return day ? { day, isProductive: row.productive === 1 } : [];
  });
}

export async function readMonthCounts(
  db: ReadDb,
  scope: FieldScope,
  since: string,
): Promise<{ visits: number; newCustomers: number }> {
  const rep = visitScope('v', scope);
  // Both counts come in one row, so the period and the store are bound twice, in the order of the
  // text. Visits count by their start and may still be open; a null status counts too, because of
  // IS NOT. Customers are those the rep created, whoever owns them now.
  const row = await db.getFirstAsync<{ visits: number; customers: number }>(
    `SELECT (SELECT COUNT(*) FROM agent_visits v WHERE v.store_id = ?${rep.sql} AND v.started_at >= ?
         AND v.deleted_at IS NULL AND v.status IS NOT 'cancelled') AS visits,
       (SELECT COUNT(*) FROM customers WHERE store_id = ? AND created_by = ? AND created_at >= ? AND deleted_at IS NULL)
         AS customers`,
    [scope.storeId, ...rep.params, since, scope.storeId, scope.agentUserId, since],
  );
  return { visits: row?.visits ?? 0, newCustomers: row?.customers ?? 0 };
}

export async function readFocusTargets(db: ReadDb, storeId: string): Promise<FocusTargetRow[]> {
  const rows = await db.getAllAsync<SqlRow>(
    // A pack counts as what it holds now, and in stock units once the product has it no more.
    `SELECT t.*, p.name, pack.conversion_factor AS pack_size FROM outlet_product_sales_targets t
     LEFT JOIN products p ON p.id = t.product_id AND p.deleted_at IS NULL
     LEFT JOIN product_uom_stacks pack ON pack.product_id = t.product_id AND pack.uom_id = t.target_uom_id
       AND pack.deleted_at IS NULL
     WHERE t.store_id = ? AND t.deleted_at IS NULL ORDER BY t.sort_order, t.updated_at`,
    [storeId],
  );
  // A pack size that is missing or 0 becomes 1, so the factor can be divided by. The unit's name
  // goes along with the pack: without one, the goal is shown in stock units and uomName is null.
  return rows.map((row) => ({
    productId: String(row.product_id),
    name: trimmedText(row.name) ?? 'Product',
    metricType: row.metric_type === 'revenue' ? 'revenue' : 'units',
    targetValue: numberOr(row.target_value, 0),
    sortOrder: numberOr(row.sort_order, 1),
    conversionFactor: numberOr(row.pack_size, 1) || 1,
    uomName: row.pack_size ? trimmedText(row.target_uom_name) : null,
  }));
}
