import { withLocalDb } from '@/db';
import { withinServerWait } from '@/lib/async/server-or-device';
import { nowIso } from '@/lib/dates/time';
import { nextStoreLocalMidnightIso, shouldInferForgottenCheckout } from '@/lib/field/duty-day';
import type { AgentVisit } from '@/lib/field/visit';
import { localActiveIdsMissingFromServer, STALE_VISIT_POLICY_NOTE } from '@/lib/field/visit-end';
import { isOnline } from '@/lib/network';
import { isRecord } from '@/lib/values/guards';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { isOfflineMutationBlocked } from '@/services/access/offline-policy';
import { ApiError, apiClient } from '@/services/api';
import { hasPending, OPEN_ROW_SQL, writeLocally } from '@/services/local-write';
import { existingIds } from '@/services/local-write/unsent-work';
import { applyFieldRows } from './server-rows';
import { ACTIVE_VISIT_SQL, endVisitRow, type NamedVisitRow, readVisit, toVisit } from './visit-rows';

// Brings the visits of this device in line with the server, and ends those that were forgotten overnight.

const REFRESH_INTERVAL_MS = 30_000;
/** A list of this length may have been cut, and says nothing of the visits that it lacks. */
const MOST_VISITS = 200;

interface Refresh {
  finishedAt: number;
  running: Promise<void> | null;
}

const refreshes = new Map<string, Refresh>();
/** Outlets whose server keeps no visits. */
const withoutVisits = new Set<string>();

const visitsPath = (storeId: string) => `/stores/${encodeURIComponent(storeId)}/agent-visits`;

/**
 * Never fails. All who ask meanwhile wait for the same request, and none longer than the device's own list is worth: the
 * screens hear of what the answer changes.
 */
export async function refreshVisitStatusFromServer(storeId: string): Promise<void> {
  if (!storeId || withoutVisits.has(storeId)) return;
  const refresh = refreshes.get(storeId) ?? { finishedAt: 0, running: null };
  refreshes.set(storeId, refresh);
  if (refresh.running) return briefly(refresh.running);
  if (Math.abs(Date.now() - refresh.finishedAt) < REFRESH_INTERVAL_MS) return;
  refresh.running = refreshNow(storeId)
    .then(
      (hasAsked) => {
        if (hasAsked) refresh.finishedAt = Date.now();
      },
      (error) => {
        if (error instanceof ApiError && [403, 404, 501].includes(error.statusCode ?? 0)) {
          // Whoever may not see visits says nothing of the outlet, and of the next person at this device.
          if (error.statusCode !== 403) withoutVisits.add(storeId);
          refresh.finishedAt = Date.now();
          return;
        }
        console.warn('[agent-visits] server status refresh failed', error);
        refresh.finishedAt = 0;
      },
    )
    .finally(() => {
      refresh.running = null;
    });
  return briefly(refresh.running);
}

const briefly = (refresh: Promise<void>) => withinServerWait(refresh).catch(() => {});

async function refreshNow(storeId: string): Promise<boolean> {
  if (!(await isOnline())) return false;
  // One that arrives there while the list is on its way may be missing from it.
  const uploaded = await listUploadedActive(storeId);
  const answer = await apiClient.get(`${visitsPath(storeId)}?status=active&limit=${MOST_VISITS}`, undefined, {
    suppressExpectedNotFoundLog: true,
    suppressPermissionDenied: true,
  });
  const visits = isRecord(answer) && Array.isArray(answer.data) ? answer.data.filter(isRecord) : null;
  if (!visits) return true;
  if (visits.length < MOST_VISITS) {
    const ids = visits.map(({ id }) => String(id));
    const ofRep = isRecord(answer) ? filledText(answer.agent_user_id) : null;
    const listed = uploaded.filter((visit) => !ofRep || visit.agent_user_id === ofRep).map(({ id }) => id);
    await adoptServerClosedVisits(storeId, localActiveIdsMissingFromServer(listed, ids));
  }
  await upsertLocalVisitsFromServer(storeId, visits);
  return true;
}

const UNSENT_SQL = `EXISTS (SELECT 1 FROM sync_queue WHERE entity_type = 'agent_visits' AND entity_id = v.id AND ${OPEN_ROW_SQL})`;

const SETTLED_SQL = `${ACTIVE_VISIT_SQL} AND v.synced <> 0 AND NOT ${UNSENT_SQL}`;

/** The visits that the server knows as they are here. */
const listUploadedActive = (storeId: string) =>
  withLocalDb((db) =>
    db.getAllAsync<{ id: string; agent_user_id: string | null }>(
      `SELECT v.id, v.agent_user_id FROM agent_visits v WHERE v.store_id = ? AND ${SETTLED_SQL}`,
      [storeId],
    ),
  );

/** Ends visits that are over on the server, unless they were changed here meanwhile. */
export async function adoptServerClosedVisits(storeId: string, closedIds: readonly string[]): Promise<void> {
  if (closedIds.length === 0) return;
  const change = { reason: 'visits-ended-elsewhere', tables: ['agent_visits'], assertPolicy: false };
  await writeLocally(change, async ({ db }) => {
    const now = nowIso();
    await db.runAsync(
      `UPDATE agent_visits AS v SET status = 'ended', ended_at = COALESCE(NULLIF(ended_at, ''), ?),
         notes = COALESCE(NULLIF(TRIM(notes), ''), ?), updated_at = ?, synced = 1
       WHERE v.store_id = ? AND v.id IN (SELECT value FROM json_each(?)) AND ${SETTLED_SQL}`,
      [now, STALE_VISIT_POLICY_NOTE, now, storeId, JSON.stringify(closedIds)],
    );
  });
}

/** Discarded visits don't come back: the server may have been asked before it heard of it, and answer afterwards. */
const IS_OURS_SQL = `(${OPEN_ROW_SQL} OR operation = 'delete')`;

/** Writes only what differs. What was changed here and isn't sent yet stays as it is here. */
export async function upsertLocalVisitsFromServer(storeId: string, visits: readonly ServerRow[]): Promise<void> {
  const ids = JSON.stringify(visits.map(({ id }) => id));
  const settled = await withLocalDb((db) =>
    db.getAllAsync<{ id: string; updated_at: string | null; stays: number }>(
      `SELECT v.value AS id, known.updated_at, EXISTS (SELECT 1 FROM sync_queue
         WHERE entity_type = 'agent_visits' AND entity_id = v.value AND ${IS_OURS_SQL}) OR known.deleted_at IS NOT NULL AS stays
       FROM json_each(?) v LEFT JOIN agent_visits known ON known.id = v.value`,
      [ids],
    ),
  );
  const held = new Map(settled.map((row) => [row.id, row]));
  const news = visits.filter((visit) => {
    const known = held.get(String(visit.id));
    return known && !known.stays && (known.updated_at ?? '') !== (filledText(visit.updated_at) ?? visit.started_at);
  });
  if (news.length === 0) return;
  const change = { reason: 'visits-refreshed', tables: ['agent_visits'], assertPolicy: false };
  await writeLocally(change, async ({ db }) => {
    const ours = await db.getAllAsync<{ id: string }>(
      `SELECT entity_id AS id FROM sync_queue WHERE entity_type = 'agent_visits' AND ${IS_OURS_SQL}`,
    );
    const wanted = news.filter((visit) => !ours.some(({ id }) => id === visit.id));
    await applyFieldRows(
      db,
      'agent_visits',
      wanted.map((visit) => ({ store_id: storeId, ...visit })),
      { now: nowIso() },
    );
  });
}

/**
 * What the server made of pushed visits. One that was changed again since stays as it is here; one that another phone had
 * discarded goes, though it was ended here.
 */
export async function adoptPushedVisits(rows: readonly ServerRow[]): Promise<void> {
  const wanted: ServerRow[] = [];
  for (const row of rows) if (row.id && !(await hasPending('agent_visits', String(row.id)))) wanted.push(row);
  if (wanted.length === 0) return;
  const change = { reason: 'visits-adopted', tables: ['agent_visits'], assertPolicy: false };
  await writeLocally(change, async ({ db }) => {
    const ids = wanted.map(({ id }) => String(id));
    const here = await existingIds(db, 'agent_visits', ids);
    const rows = wanted.filter(({ id, deleted_at }) => !deleted_at || here.has(String(id)));
    await applyFieldRows(db, 'agent_visits', rows, { now: nowIso() });
  });
}

/** Tells the manager sooner than the outbox does, which carries the end in any case. Never fails. */
export async function persistEndedVisitToServer(visit: AgentVisit): Promise<void> {
  try {
    if (!(await isOnline())) return;
    const { ended_at, end_latitude, end_longitude, notes, unproductive_reason } = visit;
    const body = { ended_at, end_latitude, end_longitude, notes, unproductive_reason };
    await apiClient.post(`${visitsPath(visit.store_id)}/${encodeURIComponent(visit.id)}/end`, body, undefined, {
      suppressExpectedNotFoundLog: true,
      suppressPermissionDenied: true,
    });
  } catch (error) {
    console.warn('[agent-visits] REST end failed; queue will retry', error);
  }
}

/** Ends the rep's visits of earlier days at their midnight. Where nothing may be written now, they wait. */
export async function closeLocalStaleActiveVisits({
  storeId,
  agentUserId,
  timezone,
  now = new Date(),
}: {
  storeId: string;
  agentUserId: string;
  timezone?: string | null;
  now?: Date;
}): Promise<string[]> {
  const isStale = (visit: AgentVisit) =>
    shouldInferForgottenCheckout({ checkinAt: visit.started_at, now, timezone }) && visit.status === 'active';
  const open = await withLocalDb((db) =>
    db.getAllAsync<NamedVisitRow>(
      `SELECT v.* FROM agent_visits v WHERE v.store_id = ? AND v.agent_user_id = ? AND ${ACTIVE_VISIT_SQL}`,
      [storeId, agentUserId],
    ),
  );
  const stale = open.map(toVisit).filter(isStale);
  if (stale.length === 0 || (await isOfflineMutationBlocked())) return [];
  return writeLocally({ reason: 'visits-ended-at-midnight', tables: [] }, async (write) => {
    const ended: string[] = [];
    for (const { id } of stale) {
      const visit = await readVisit(write.db, storeId, id);
      if (!visit || !isStale(visit)) continue;
      const at = nextStoreLocalMidnightIso(visit.started_at, timezone) ?? now.toISOString();
      await endVisitRow(write, visit, { at, note: STALE_VISIT_POLICY_NOTE, keepNote: true });
      ended.push(id);
    }
    return ended;
  });
}
