/*
 * Records what a rep did during a visit in the local database, queues it for the server, and reads
 * it back by visit. Recording checks the type, the visit, its owner and its status before it
 * writes, so a refused activity leaves neither a row nor a queue entry. The readers leave out
 * deleted rows. A separate helper loads the units in which products can be counted.
 */
import { type SqlRow, withLocalDb } from '@/db';
import { insertOneRow } from '@/db/one-row';
import { nowIso } from '@/lib/dates/time';
import {
  type CountUom,
  countUomsFromStack,
  readActivityPayload,
  VISIT_ACTIVITY_TYPES,
  type VisitActivity,
  type VisitActivityType,
} from '@/lib/field/activities';
import { VisitRefusal } from '@/lib/field/visit-end';
import { newId } from '@/lib/ids';
import { trimmedText } from '@/lib/values/words';
import { getProductUomStacksLocal } from '@/services/catalog/units/unit-stacks';
import { writeLocally } from '@/services/local-write';
import { readVisit } from './visit-rows';

/** What a rep did at the shop besides selling. The payload comes from its builder in `lib/field/activities`. */
export async function recordVisitActivity(input: {
  storeId: string;
  visitId: string;
  agentUserId: string;
  activityType: VisitActivityType;
  payload: object;
}): Promise<VisitActivity> {
  const { storeId, visitId, agentUserId, activityType, payload } = input;
  // The type is checked at run time too, before the database is touched.
  if (!VISIT_ACTIVITY_TYPES.includes(activityType))
    throw new VisitRefusal('INVALID_ACTIVITY_TYPE', 'Invalid activity type');
  const change = { reason: 'visit-activity-recorded', tables: ['agent_visit_activities'] };
  return writeLocally(change, async ({ db, enqueue }) => {
    // Read inside the write, through the same database handle, so the checks below judge the visit
    // as this write finds it.
    const visit = await readVisit(db, storeId, visitId);
    if (!visit) throw new VisitRefusal('NOT_FOUND', 'Visit not found');
    if (visit.agent_user_id !== agentUserId)
      throw new VisitRefusal('FORBIDDEN', 'You can only record activities on your own visits');
    if (visit.status !== 'active')
      throw new VisitRefusal('ENDED_VISIT_ACTIVITY', 'Activities can only be recorded on an active visit');
    // Taken once, so that a new activity has equal creation and update times.
    const now = nowIso();
    const activity: VisitActivity = {
      id: newId(),
      store_id: storeId,
      visit_id: visitId,
      agent_user_id: agentUserId,
      activity_type: activityType,
      payload,
      version: 1,
      created_at: now,
      updated_at: now,
    };
    // The table holds the payload as text, along with two columns the activity itself lacks. The
    // queue entry below carries the activity with its payload still an object.
    const row = { ...activity, payload: JSON.stringify(payload), deleted_at: null, synced: 0 };
    await insertOneRow(db, 'agent_visit_activities', row);
    await enqueue({
      ...{ entityType: 'agent_visit_activities', entityId: activity.id },
      ...{ operation: 'create', payload: activity },
    });
    return activity;
  });
}

export async function listVisitActivities(visitId: string): Promise<VisitActivity[]> {
  // Activities with the same creation time come in the order they were inserted, thanks to rowid.
  const rows = await withLocalDb((db) =>
    db.getAllAsync<SqlRow>(
      'SELECT * FROM agent_visit_activities WHERE visit_id = ? AND deleted_at IS NULL ORDER BY created_at, rowid',
      [visitId],
    ),
  );
  // Gaps in a row are filled rather than refused: an unknown type reads as 'shelf_audit', a null
  // text column as an empty string, and a version that is missing, zero or not a number as 1.
  return rows.map((row) => ({
    id: String(row.id),
    store_id: String(row.store_id ?? ''),
    visit_id: String(row.visit_id ?? ''),
    agent_user_id: String(row.agent_user_id ?? ''),
    activity_type: VISIT_ACTIVITY_TYPES.find((type) => type === row.activity_type) ?? 'shelf_audit',
    payload: readActivityPayload(row.payload),
    version: Number(row.version) || 1,
    created_at: String(row.created_at ?? ''),
    updated_at: String(row.updated_at ?? ''),
  }));
}

export async function countVisitActivities(visitId: string): Promise<number> {
  // The same conditions as in the list above, so that the count agrees with its length.
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ count: number }>(
      'SELECT COUNT(*) AS count FROM agent_visit_activities WHERE visit_id = ? AND deleted_at IS NULL',
      [visitId],
    ),
  );
  return row?.count ?? 0;
}

export async function loadCountUomsForProducts(productIds: readonly string[]): Promise<Map<string, CountUom[]>> {
  // An id for which trimmedText gives nothing becomes an empty list, which flatMap drops. The set
  // then removes repeats: ['a', 'a'] looks up one product.
  const ids = [...new Set(productIds.flatMap((id) => trimmedText(id) ?? []))];
  if (ids.length === 0) return new Map();
  const stacks = await getProductUomStacksLocal(ids);
  // Every id asked for gets an entry, worked out from an empty stack where none was found. The
  // keys are the trimmed ids, so a lookup with an untrimmed one finds nothing.
  return new Map(ids.map((id) => [id, countUomsFromStack(stacks.get(id) ?? [])]));
}
