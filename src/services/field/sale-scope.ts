import type { ReadDb, SqlValue } from '@/db';
import { LIVE_SALE_PRED, SOLD_COLUMNS } from '@/db/sale-sql';
import { OPEN_TICKET_STATUSES as OPEN_STATUSES } from '@/lib/field/ledger';
import { sumCents } from '@/lib/sales/cents';
import { type SoldRow, soldCentsOf } from '@/lib/sales/unpaid-goods';

export { CAME_SHORT_SQL, LIVE_SALE_PRED, SOLD_COLUMNS } from '@/db/sale-sql';

// Which sales and collections count as a rep's work. The conditions read `sales s` and `credit_transactions ct`.

export interface FieldScope {
  storeId: string;
  agentUserId: string;
  /** A manager's view of every rep. */
  readAll?: boolean;
}

/** Before every stored time. */
export const FIRST_MOMENT = '0000';

export interface SqlFragment {
  sql: string;
  params: SqlValue[];
}

export const SETTLED_SALE_STATUSES = "('not_required', 'delivered', 'fulfilled')";
export const OPEN_TICKET_STATUSES = `(${OPEN_STATUSES.map((status) => `'${status}'`).join(', ')})`;

/** The worth of the `sales s` that are named. */
export async function readSoldCents(db: ReadDb, { sql, params }: SqlFragment): Promise<number> {
  const sales = await db.getAllAsync<SoldRow>(`SELECT ${SOLD_COLUMNS} FROM ${sql}`, params);
  return sumCents(sales, soldCentsOf);
}

const CHEQUE_STATUS_SQL =
  "(CASE WHEN json_valid(ct.cheque_details) THEN json_extract(ct.cheque_details, '$.status') END)";
export const CLEARED_COLLECTION_PRED = `ct.deleted_at IS NULL AND (ct.type IN ('payment', 'mobile_money')
  OR ct.type = 'cheque' AND ${CHEQUE_STATUS_SQL} = 'cleared')`;

export const visitScope = (alias: string, { agentUserId, readAll }: FieldScope): SqlFragment =>
  readAll === true ? { sql: '', params: [] } : { sql: ` AND ${alias}.agent_user_id = ?`, params: [agentUserId] };

/** A rep's sales outside visits are theirs too; those on another rep's visit aren't. */
export function attributedSale({ storeId, agentUserId, readAll }: FieldScope): SqlFragment {
  const onVisitOf = (column: string) => `EXISTS (SELECT 1 FROM agent_visits own
    WHERE own.${column} = ? AND own.deleted_at IS NULL AND own.id IN (s.visit_id, s.fulfillment_visit_id))`;
  if (readAll === true) return { sql: onVisitOf('store_id'), params: [storeId] };
  const sql = `(${onVisitOf('agent_user_id')}
    OR s.visit_id IS NULL AND s.fulfillment_visit_id IS NULL AND s.cashier_id = ?)`;
  return { sql, params: [agentUserId, agentUserId] };
}

export interface Taking {
  atIso: string;
  cents: number;
}

/**
 * Money taken from settled sales, each at the instant for which it counts: an order that was handed over on a visit
 * counts from that visit's start, and what came back comes off where the sale counts. The window's end is exclusive.
 */
export async function readTakings(
  db: ReadDb,
  scope: FieldScope,
  sinceIso: string,
  untilIso?: string | null,
): Promise<Taking[]> {
  const owned = attributedSale(scope);
  const window = (column: string): SqlFragment => ({
    sql: `${column} >= ?${untilIso ? ` AND ${column} < ?` : ''}`,
    params: untilIso ? [sinceIso, untilIso] : [sinceIso],
  });
  const [placed, begun] = [window('s.placed_at'), window('v.started_at')];
  const counts = `${LIVE_SALE_PRED} AND s.fulfillment_status IN ${SETTLED_SALE_STATUSES} AND ${owned.sql}`;
  const notHandedOver =
    'NOT EXISTS (SELECT 1 FROM agent_visits handed WHERE handed.id = s.fulfillment_visit_id AND handed.deleted_at IS NULL)';
  // Few orders are handed over on a visit, and little comes back, so those begin at the window's visits.
  const fromVisits = (link: string, isCounted: string) => `SELECT v.started_at, ${SOLD_COLUMNS}
     FROM agent_visits v CROSS JOIN sales s ON s.${link} = v.id
     WHERE v.store_id = ? AND ${begun.sql} AND v.deleted_at IS NULL AND s.store_id = ? AND ${isCounted} AND ${counts}`;
  const visitParams = [scope.storeId, ...begun.params, scope.storeId, ...owned.params];
  const rows = await db.getAllAsync<SoldRow & { at: string | null }>(
    `SELECT s.placed_at AS at, ${SOLD_COLUMNS} FROM sales s
     WHERE s.store_id = ? AND ${placed.sql} AND ${counts} AND (s.total_cents >= 0 OR s.visit_id IS NULL)
       AND ${notHandedOver}
     UNION ALL ${fromVisits('fulfillment_visit_id', '1')}
     UNION ALL ${fromVisits('visit_id', `s.total_cents < 0 AND ${notHandedOver}`)}`,
    [scope.storeId, ...placed.params, ...owned.params, ...visitParams, ...visitParams],
  );
  return rows.flatMap((sale) => {
    const cents = soldCentsOf(sale);
    return sale.at && cents !== 0 ? { atIso: sale.at, cents } : [];
  });
}
