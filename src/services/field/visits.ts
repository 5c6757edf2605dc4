/*
 * Begins, ends and discards a rep's visits in the device's own database and queues what the server
 * has to hear. Beginning and ending check first, take the position, which can last seconds, and
 * then read the state again inside writeLocally, because only that second look decides. Row and
 * outbox entry of a new visit are written in the same writeLocally call. Broken rules surface as
 * VisitRefusal, whose code tells callers which one it was. An end is also posted directly once it
 * is stored, without being waited for.
 */
import type { ReadDb } from '@/db';
import { withLocalDb } from '@/db';
import { insertOneRow } from '@/db/one-row';
import { nowIso } from '@/lib/dates/time';
import { DUTY_DAY_COPY } from '@/lib/field/duty-day-texts';
import { checkinDistanceMeters, customerNeedsGpsSeed } from '@/lib/field/geofence';
import type { AgentVisit } from '@/lib/field/visit';
import {
  assertCanEndVisit,
  FORCE_END_VISIT_NOTE,
  isBlankVisitBreakdown,
  NEXT_VISIT_NOTE,
  OWN_VISITS_ONLY,
  type UnproductiveReason,
  VisitRefusal,
} from '@/lib/field/visit-end';
import { newId } from '@/lib/ids';
import type { Pin } from '@/lib/location/places';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { readCustomer } from '@/services/customers/read';
import { type LocalWrite, OPEN_ROW_SQL, writeLocally } from '@/services/local-write';
import { queueCustomerBalance } from '@/services/receivables/ledger';
import { findOpenDutySession, inferForgottenDuty, readOpenDuty } from './duty-days';
import { type GpsInput, requireBeginCoords, takeFix } from './position';
import { assertMayForceEnd } from './rights';
import { getActiveVisit } from './visit-reads';
import { endVisitRow, readActiveVisit, readVisit, readVisitBreakdown } from './visit-rows';
import { persistEndedVisitToServer } from './visit-status';

// A sales rep is with one customer at a time, on a day that they started.

const NO_OPEN_DUTY_CODE = 'NO_OPEN_DUTY';
const NOT_FOUND = 'Visit not found';

/**
 * Carries the visit that is running, so that whoever catches it can show or end that visit without
 * another read.
 */
export class ActiveVisitConflict extends VisitRefusal {
  constructor(readonly visit: AgentVisit) {
    super('ACTIVE_VISIT_EXISTS', 'You already have an active visit. End it before starting another.');
  }
}

export const isActiveVisitConflict = (error: unknown): error is ActiveVisitConflict =>
  error instanceof ActiveVisitConflict;

/**
 * Goes by the code, since this refusal has no class of its own as ActiveVisitConflict does.
 */
export const isNoOpenDuty = (error: unknown): boolean =>
  error instanceof VisitRefusal && error.code === NO_OPEN_DUTY_CODE;

const noOpenDuty = () => new VisitRefusal(NO_OPEN_DUTY_CODE, DUTY_DAY_COPY.startDayFirstBody);

export interface BeginVisitInput extends GpsInput {
  storeId: string;
  agentUserId: string;
  customerId: string;
  merchantId?: string | null;
  notes?: string | null;
  timezone?: string | null;
}

/**
 * Refuses without an open duty day or while another visit runs. Both are checked before the
 * position is taken, so that nobody waits for a reading that can't be used, and again inside the
 * write.
 */
export async function beginVisit(input: BeginVisitInput): Promise<AgentVisit> {
  const { storeId, agentUserId, timezone } = input;
  await assertCanMutateOffline();
  // Has to come before the search for an open day, which must see whatever this settles about an
  // earlier one.
  await inferForgottenDuty({ storeId, agentUserId, timezone });
  if (!(await findOpenDutySession(storeId, agentUserId))) throw noOpenDuty();
  const active = await getActiveVisit(storeId, agentUserId, { timezone });
  if (active) throw new ActiveVisitConflict(active);
  // Taken outside writeLocally, so the write isn't held open while the device looks for its
  // position.
  const fix = requireBeginCoords(await takeFix(storeId, input));
  // A reading takes seconds, in which a second tap or another tab may have been quicker.
  return writeLocally({ reason: 'visit-begun', tables: ['agent_visits'] }, async (write) => {
    // Reads through write.db, as the row is written, so check and insert see the same state.
    if (!(await readOpenDuty(write.db, storeId, agentUserId))) throw noOpenDuty();
    const running = await readActiveVisit(write.db, storeId, agentUserId);
    if (running) throw new ActiveVisitConflict(running);
    return insertVisit(write, input, fix);
  });
}

async function insertVisit(write: LocalWrite, input: BeginVisitInput, fix: Pin): Promise<AgentVisit> {
  // Must come before the distance is worked out: a customer without a pin gets this fix as one,
  // and the distance is then measured from the fix to itself.
  const pin = await seedCustomerGpsIfEmpty(write, input.customerId, fix);
  const startedAt = nowIso();
  const visit: AgentVisit = {
    id: newId(),
    store_id: input.storeId,
    merchant_id: input.merchantId ?? null,
    agent_user_id: input.agentUserId,
    customer_id: input.customerId,
    status: 'active',
    started_at: startedAt,
    ended_at: null,
    start_latitude: fix.latitude,
    start_longitude: fix.longitude,
    end_latitude: null,
    end_longitude: null,
    notes: input.notes || null,
    unproductive_reason: null,
    checkin_distance_meters: checkinDistanceMeters(fix, pin),
    version: 1,
  };
  // All three times are the same. upsertLocalVisitsFromServer compares updated_at with the
  // server's, or with started_at where the server sends none, so an untouched visit isn't taken
  // for news.
  const row = { ...visit, created_at: startedAt, updated_at: startedAt };
  // These two columns belong to the local row and are left out of the queued payload. With synced
  // at 0 the visit doesn't count as known to the server, so a server list that lacks it can't end
  // it.
  await insertOneRow(write.db, 'agent_visits', { ...row, deleted_at: null, synced: 0 });
  await write.enqueue({ entityType: 'agent_visits', entityId: visit.id, operation: 'create', payload: row });
  return visit;
}

/** A shop without a pin gets one from its first visit. */
async function seedCustomerGpsIfEmpty(write: LocalWrite, customerId: string, fix: Pin) {
  // Gives back what the distance is measured against: the customer as stored, the fix where it has
  // just become the pin, or nothing where the customer isn't on this device.
  const customer = await readCustomer(write.db, customerId);
  if (!customer || !customerNeedsGpsSeed(customer.latitude, customer.longitude)) return customer;
  await write.db.runAsync('UPDATE customers SET latitude = ?, longitude = ?, updated_at = ? WHERE id = ?', [
    ...[fix.latitude, fix.longitude, nowIso(), customerId],
  ]);
  // Like the record beside a payment this is nobody's edit: where another till has changed the customer, that stays.
  await queueCustomerBalance(write, customerId);
  // The write that beginVisit opens names agent_visits alone; customers is added only when a pin
  // was really written.
  write.touch(['customers']);
  return fix;
}

export interface EndVisitInput extends GpsInput {
  visitId: string;
  storeId: string;
  /** Whoever ends it. */
  agentUserId: string;
  /**
   * Used as given for one's own visit. On somebody else's, an empty note gives way to
   * FORCE_END_VISIT_NOTE.
   */
  notes?: string | null;
  /** Kept only where the visit brought nothing. */
  unproductiveReason?: UnproductiveReason | null;
  /** For somebody else's visit, which needs the right to. */
  allowManage?: boolean;
}

/** A visit that has ended already is given back as it is. */
export async function endVisit(input: EndVisitInput): Promise<AgentVisit> {
  const { visitId, storeId, agentUserId, notes, unproductiveReason, allowManage } = input;
  await assertCanMutateOffline();
  // Not passed through requireBeginCoords as in beginVisit: this function doesn't itself insist on
  // a position for an end.
  const point = await takeFix(storeId, input);
  const stored = await requireVisit(visitId, storeId);
  // Judged on the stored owner, not on what the caller claims. Ending another rep's visit has to
  // pass this check with allowManage and then assertMayForceEnd as well.
  assertCanEndVisit({ actorUserId: agentUserId, visitAgentUserId: stored.agent_user_id, allowManage });
  const isOwn = stored.agent_user_id === agentUserId;
  if (!isOwn) await assertMayForceEnd(storeId, agentUserId, OWN_VISITS_ONLY);
  const note = isOwn ? notes : notes || FORCE_END_VISIT_NOTE;
  const ended = await writeLocally(
    { reason: 'visit-ended', tables: [], label: `endVisit:${visitId}` },
    async (write) => {
      // Read afresh, because the visit may have been ended or discarded since requireVisit saw it.
      // If it has ended, its first end time and notes stay.
      const visit = await readVisit(write.db, storeId, visitId);
      if (!visit) throw new VisitRefusal('NOT_FOUND', NOT_FOUND);
      if (visit.status !== 'active') return visit;
      return endVisitRow(write, visit, { at: nowIso(), point, note, reason: unproductiveReason });
    },
  );
  // Nobody waits for a slow network: the outbox carries the end too.
  void persistEndedVisitToServer(ended);
  return ended;
}

async function requireVisit(visitId: string, storeId: string): Promise<AgentVisit> {
  const visit = await withLocalDb((db) => readVisit(db, storeId, visitId));
  if (!visit) throw new VisitRefusal('NOT_FOUND', NOT_FOUND);
  return visit;
}

/** One position serves both. Where none comes, the running visit stays open. */
export async function endThenBeginVisit(input: BeginVisitInput): Promise<AgentVisit> {
  const { storeId, agentUserId, timezone } = input;
  // With nothing to end this is a plain beginVisit, which takes its own position.
  const active = await getActiveVisit(storeId, agentUserId, { timezone });
  if (!active) return beginVisit(input);
  await assertCanMutateOffline();
  const coords = requireBeginCoords(await takeFix(storeId, input));
  // Stored before the next visit is tried, since beginVisit throws ActiveVisitConflict while one
  // is running. The position found above is handed on as coords.
  await endVisit({ visitId: active.id, storeId, agentUserId, coords, notes: NEXT_VISIT_NOTE });
  return beginVisit({ ...input, coords });
}

const SOMETHING_RECORDED = 'Something was recorded on this visit, so it can’t be thrown away. End it instead.';

/** Throws away a visit on which nothing was recorded. */
export async function discardBlankVisit(input: {
  visitId: string;
  storeId: string;
  agentUserId: string;
}): Promise<{ discarded: true }> {
  const { visitId, storeId, agentUserId } = input;
  const change = { reason: 'visit-discarded', tables: ['agent_visits'], label: `discardVisit:${visitId}` };
  // Check and deletion share one write, so the breakdown that was found blank is the one that gets
  // deleted.
  return writeLocally(change, async (write) => {
    const visit = await readVisit(write.db, storeId, visitId);
    if (!visit) throw new VisitRefusal('NOT_FOUND', NOT_FOUND);
    // No allowManage is passed here, unlike in endVisit.
    assertCanEndVisit({ actorUserId: agentUserId, visitAgentUserId: visit.agent_user_id });
    if (!isBlankVisitBreakdown(await readVisitBreakdown(write.db, visitId)))
      throw new VisitRefusal('VISIT_NOT_BLANK', SOMETHING_RECORDED);
    // Must be asked before the next statement, which deletes the very row it looks for.
    const wasNeverSent = await isNeverSent(write.db, visitId);
    // Rows in any other state, such as one being sent, are left alone.
    await write.db.runAsync(
      "DELETE FROM sync_queue WHERE entity_type = 'agent_visits' AND entity_id = ? AND sync_status IN ('pending', 'failed')",
      [visitId],
    );
    await write.db.runAsync('DELETE FROM agent_visits WHERE id = ?', [visitId]);
    // A create still pending with no retries vanishes without a trace. Had it failed or been
    // retried once, a delete is queued, and that row also keeps upsertLocalVisitsFromServer from
    // bringing the visit back out of a late answer.
    if (!wasNeverSent) {
      const payload = { id: visitId, store_id: storeId, deleted: true, customer_id: visit.customer_id || null };
      await write.enqueue({ entityType: 'agent_visits', entityId: visitId, operation: 'delete', payload });
    }
    return { discarded: true } as const;
  });
}

/** An answer may have got lost, so only a row that never left says that the server knows nothing. */
const isNeverSent = async (db: ReadDb, visitId: string): Promise<boolean> =>
  (await db.getFirstAsync(
    `SELECT 1 FROM sync_queue WHERE entity_type = 'agent_visits' AND entity_id = ? AND operation = 'create'
       AND sync_status = 'pending' AND COALESCE(retry_count, 0) = 0 AND ${OPEN_ROW_SQL}`,
    [visitId],
  )) !== null;
