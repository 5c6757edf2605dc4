/*
 * Holds the SQL pieces and row steps from which visits are read and ended. Reads select the
 * columns of `SELECT_NAMED_VISITS` and pass each row through `toVisit`, which fills gaps and turns
 * empty text into null. `readVisitBreakdown` adds up what a visit brought, and `endVisitRow` uses
 * that to decide whether a no-sale reason is stored. The functions take the database or the write
 * from their caller, so they can run inside a larger operation.
 */
import type { ReadDb } from '@/db';
import type { AgentVisitRow } from '@/db/schema/rows';
import type { AgentVisit } from '@/lib/field/visit';
import { isVisitProductive, type VisitBreakdown } from '@/lib/field/visit-end';
import type { LocalWrite } from '@/services/local-write';
import {
  CLEARED_COLLECTION_PRED,
  LIVE_SALE_PRED,
  OPEN_TICKET_STATUSES,
  readSoldCents,
  SETTLED_SALE_STATUSES,
} from './sale-scope';

// The steps of reading and ending a visit that visits and duty days share.

export interface NamedVisitRow extends AgentVisitRow {
  /**
   * These four are optional because not every query selects them. `toVisit` treats undefined as
   * not asked for, and null as asked for but empty.
   */
  customer_name?: string | null;
  agent_name?: string | null;
  sale_count?: number | null;
  sale_total_cents?: number | null;
}

/**
 * Needs `users` under the alias `u`. A missing user or name gives an empty string, which `toVisit`
 * turns into null.
 */
export const AGENT_NAME_SQL = "TRIM(COALESCE(u.first_name, '') || ' ' || COALESCE(u.last_name, ''))";

/**
 * LEFT JOIN keeps a visit whose customer or rep isn't stored on this device; it just has no name.
 */
export const SELECT_NAMED_VISITS = `SELECT v.*, c.name AS customer_name, ${AGENT_NAME_SQL} AS agent_name
  FROM agent_visits v LEFT JOIN customers c ON c.id = v.customer_id LEFT JOIN users u ON u.id = v.agent_user_id`;

export const ACTIVE_VISIT_SQL = "v.status = 'active' AND v.deleted_at IS NULL";
/** Should there be more than one, the newest holds. */
export const NEWEST_VISIT_SQL = 'ORDER BY v.started_at DESC, v.id DESC';

const STATUSES = ['active', 'ended', 'cancelled'] as const;

export function toVisit(row: NamedVisitRow): AgentVisit {
  const { customer_name, agent_name, sale_count, sale_total_cents } = row;
  // Spreading `false` adds nothing, so a field that wasn't selected is absent from the result
  // instead of being null or 0.
  return {
    id: row.id,
    store_id: row.store_id ?? '',
    merchant_id: row.merchant_id || null,
    agent_user_id: row.agent_user_id ?? '',
    customer_id: row.customer_id ?? '',
    status: STATUSES.find((status) => status === row.status) ?? 'active',
    started_at: row.started_at ?? '',
    ended_at: row.ended_at || null,
    start_latitude: row.start_latitude,
    start_longitude: row.start_longitude,
    end_latitude: row.end_latitude,
    end_longitude: row.end_longitude,
    notes: row.notes || null,
    unproductive_reason: row.unproductive_reason || null,
    checkin_distance_meters: row.checkin_distance_meters,
    version: row.version || 1,
    created_at: row.created_at || null,
    updated_at: row.updated_at || null,
    ...(customer_name !== undefined && { customer_name: customer_name || null }),
    ...(agent_name !== undefined && { agent_name: agent_name || null }),
    ...(sale_count !== undefined && { sale_count: Number(sale_count ?? 0) }),
    ...(sale_total_cents !== undefined && { sale_total_cents: Number(sale_total_cents ?? 0) }),
  };
}

/**
 * Finds a visit whatever its status. One that is deleted or belongs to another store gives null.
 */
export async function readVisit(db: ReadDb, storeId: string, visitId: string): Promise<AgentVisit | null> {
  const row = await db.getFirstAsync<NamedVisitRow>(
    `${SELECT_NAMED_VISITS} WHERE v.id = ? AND v.store_id = ? AND v.deleted_at IS NULL`,
    [visitId, storeId],
  );
  return row && toVisit(row);
}

/**
 * Reads and changes nothing, so a visit left open since an earlier day is still returned here.
 * `getActiveVisit` closes those first.
 */
export async function readActiveVisit(db: ReadDb, storeId: string, agentUserId: string): Promise<AgentVisit | null> {
  const row = await db.getFirstAsync<NamedVisitRow>(
    `${SELECT_NAMED_VISITS} WHERE v.store_id = ? AND v.agent_user_id = ? AND ${ACTIVE_VISIT_SQL} ${NEWEST_VISIT_SQL} LIMIT 1`,
    [storeId, agentUserId],
  );
  return row && toVisit(row);
}

export async function readVisitBreakdown(db: ReadDb, visitId: string): Promise<VisitBreakdown> {
  // Each subquery is an aggregate without GROUP BY and gives exactly one row, so joining the four
  // gives one row even for a visit with nothing in it. `?1` is used several times but bound once.
  // With 2 settled sales made on the visit and 1 order from an earlier visit handed over,
  // `saleCount` is 3 and `fulfilledCount` is 1.
  const row = await db.getFirstAsync<Record<keyof VisitBreakdown, number | null>>(
    `SELECT made.madeCount + handed.fulfilledCount AS saleCount, handed.fulfilledCount,
       money.collectedCents, money.chequeRecorded, done.activityCount
     FROM
      (SELECT COUNT(CASE WHEN s.fulfillment_status IN ${SETTLED_SALE_STATUSES} AND s.total_cents >= 0 THEN 1 END) AS madeCount
       FROM sales s WHERE s.visit_id = ?1 AND ${LIVE_SALE_PRED}) made,
      (SELECT COUNT(*) AS fulfilledCount FROM sales s WHERE s.fulfillment_visit_id = ?1 AND ${LIVE_SALE_PRED}
         AND s.total_cents >= 0 AND s.fulfillment_status IN ${SETTLED_SALE_STATUSES}) handed,
      (SELECT SUM(CASE WHEN ${CLEARED_COLLECTION_PRED} THEN ABS(ct.amount_cents) END) AS collectedCents,
         MAX(ct.type = 'cheque') AS chequeRecorded
       FROM credit_transactions ct WHERE ct.visit_id = ?1 AND ct.deleted_at IS NULL) money,
      (SELECT COUNT(*) AS activityCount FROM agent_visit_activities WHERE visit_id = ?1 AND deleted_at IS NULL) done`,
    [visitId],
  );
  // Sums and MAX are null when there are no rows; here they become 0, so `chequeRecorded` turns
  // out false.
  const figure = (name: keyof VisitBreakdown) => Number(row?.[name] ?? 0);
  // Goes by the visit on which a sale was made. An order booked earlier and handed over now raises
  // `fulfilledCount`, but not these amounts.
  const soldCents = (statuses: string) =>
    readSoldCents(db, {
      sql: `sales s WHERE s.visit_id = ? AND ${LIVE_SALE_PRED} AND s.fulfillment_status IN ${statuses}`,
      params: [visitId],
    });
  return {
    vanSaleCents: await soldCents(SETTLED_SALE_STATUSES),
    bookedCents: await soldCents(OPEN_TICKET_STATUSES),
    collectedCents: figure('collectedCents'),
    fulfilledCount: figure('fulfilledCount'),
    saleCount: figure('saleCount'),
    activityCount: figure('activityCount'),
    chequeRecorded: figure('chequeRecorded') > 0,
  };
}

export interface VisitEnd {
  at: string;
  /** Without one, where the visit began. */
  point?: { latitude: number; longitude: number } | null;
  /** Takes the place of the rep's own note, unless it says so. */
  note?: string | null;
  /**
   * A note of blanks doesn't count as the rep's own, so `note` replaces it even when this is set.
   */
  keepNote?: boolean;
  reason?: string | null;
}

/** Ends an open visit as part of a larger write. A visit that brought something has no no-sale reason. */
export async function endVisitRow(write: LocalWrite, visit: AgentVisit, end: VisitEnd): Promise<AgentVisit> {
  const { at, point, note, keepNote = false, reason } = end;
  // Read through the write's own database handle, like the update that follows.
  const isProductive = isVisitProductive(await readVisitBreakdown(write.db, visit.id));
  // Builds the finished visit once, for the row, the queue and the caller alike. The version is
  // counted from the visit passed in, so that must be current: 3 becomes 4. An unproductive visit
  // always gets a reason: the given one, else the stored one, else 'other'.
  const ended: AgentVisit = {
    ...visit,
    status: 'ended',
    ended_at: at,
    end_latitude: point?.latitude ?? visit.start_latitude,
    end_longitude: point?.longitude ?? visit.start_longitude,
    notes: (keepNote && visit.notes?.trim() && visit.notes) || note || visit.notes,
    unproductive_reason: isProductive ? null : reason || visit.unproductive_reason || 'other',
    version: visit.version + 1,
    updated_at: at,
  };
  // `synced = 0` marks the row as changed here, and the same values are queued below.
  await write.db.runAsync(
    `UPDATE agent_visits SET status = 'ended', ended_at = ?, end_latitude = ?, end_longitude = ?, notes = ?,
       unproductive_reason = ?, version = ?, updated_at = ?, synced = 0 WHERE id = ?`,
    [
      ...[ended.ended_at, ended.end_latitude, ended.end_longitude, ended.notes, ended.unproductive_reason],
      ...[ended.version, at, ended.id],
    ],
  );
  // Queued through the same `write` as the update, with the whole visit as payload and not just
  // the changed columns.
  await write.enqueue({ entityType: 'agent_visits', entityId: ended.id, operation: 'update', payload: ended });
  write.touch(['agent_visits']);
  return ended;
}
