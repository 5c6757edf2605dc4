/*
 * Runs the working days of sales reps in the local agent_duty_sessions table and queues each
 * change made here for the server. A start first closes a day forgotten earlier, then refuses if
 * one is still open. The rep's own end, the inferred one at midnight and the manager's forced one
 * all go through checkoutDutySession, which ends the running visit in the same write. Ends and
 * undos are stored by saveDay, which raises the version. Checks that decide a write are made
 * inside it, on freshly read rows, because state may change while a position is being read. Rows
 * from the server take a separate way in and leave unsent local changes alone.
 */
import { type ReadDb, type SqlRow, withLocalDb } from '@/db';
import { insertOneRow, updateOneRow } from '@/db/one-row';
import { onServerClock } from '@/lib/api/server-clock';
import { nowIso } from '@/lib/dates/time';
import {
  canUndoSelfCheckout,
  nextStoreLocalMidnightIso,
  shouldInferForgottenCheckout,
  storeLocalCalendarDate,
} from '@/lib/field/duty-day';
import { DUTY_DAY_COPY } from '@/lib/field/duty-day-texts';
import type { DutySession } from '@/lib/field/visit';
import { FORCE_CHECKOUT_VISIT_NOTE, VisitRefusal } from '@/lib/field/visit-end';
import { newId } from '@/lib/ids';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import { assertCanMutateOffline, isOfflineMutationBlocked } from '@/services/access/offline-policy';
import { hasPending, type LocalWrite, writeLocally } from '@/services/local-write';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { type GpsInput, requireBeginCoords, takeFix } from './position';
import { assertMayForceEnd } from './rights';
import { applyFieldRows } from './server-rows';
import { AGENT_NAME_SQL, endVisitRow, readActiveVisit } from './visit-rows';
import { persistEndedVisitToServer, refreshVisitStatusFromServer } from './visit-status';

// A sales rep starts the day and ends it. An open visit ends with the day.

const SELECT_DAYS = `SELECT d.*, ${AGENT_NAME_SQL} AS agent_name FROM agent_duty_sessions d
  LEFT JOIN users u ON u.id = d.agent_user_id`;

/**
 * One list serves both the type and the check at run time: toSession gives null for a stored kind
 * that isn't in it.
 */
const KINDS = ['self', 'inferred', 'manager_force'] as const;
type CheckoutKind = (typeof KINDS)[number];

/**
 * Tests the type and not truthiness, because 0 is a valid latitude or longitude.
 */
const numberOrNull = (value: unknown) => (typeof value === 'number' ? value : null);
const textOrNull = (value: unknown) => (value ? String(value) : null);

/**
 * A status other than 'checked_out' reads as open, and a missing or zero version reads as 1. The
 * agent's name is null unless the query joined users.
 */
function toSession(row: SqlRow): DutySession {
  return {
    id: String(row.id),
    store_id: String(row.store_id ?? ''),
    merchant_id: textOrNull(row.merchant_id),
    agent_user_id: String(row.agent_user_id ?? ''),
    status: row.status === 'checked_out' ? 'checked_out' : 'open',
    checkin_at: String(row.checkin_at ?? ''),
    checkout_at: textOrNull(row.checkout_at),
    checkin_latitude: numberOrNull(row.checkin_latitude),
    checkin_longitude: numberOrNull(row.checkin_longitude),
    checkout_latitude: numberOrNull(row.checkout_latitude),
    checkout_longitude: numberOrNull(row.checkout_longitude),
    checkout_kind: KINDS.find((kind) => kind === row.checkout_kind) ?? null,
    undo_used: Number(row.undo_used) === 1,
    version: Number(row.version) || 1,
    agent_name: textOrNull(row.agent_name),
  };
}

/**
 * Takes the database handle so that it can also run inside a write. If several days are open, the
 * one begun last is given.
 */
export async function readOpenDuty(db: ReadDb, storeId: string, agentUserId: string): Promise<DutySession | null> {
  const row = await db.getFirstAsync<SqlRow>(
    `${SELECT_DAYS} WHERE d.store_id = ? AND d.agent_user_id = ? AND d.status = 'open' AND d.deleted_at IS NULL
     ORDER BY d.checkin_at DESC LIMIT 1`,
    [storeId, agentUserId],
  );
  return row && toSession(row);
}

/**
 * Finds ended days too, which the undo and a repeated checkout depend on.
 */
async function readDay(db: ReadDb, storeId: string, sessionId: string): Promise<DutySession | null> {
  const row = await db.getFirstAsync<SqlRow>(
    'SELECT * FROM agent_duty_sessions WHERE id = ? AND store_id = ? AND deleted_at IS NULL',
    [sessionId, storeId],
  );
  return row && toSession(row);
}

export const findOpenDutySession = (storeId: string, agentUserId: string): Promise<DutySession | null> =>
  withLocalDb((db) => readOpenDuty(db, storeId, agentUserId));

export const getDutySession = (storeId: string, sessionId: string): Promise<DutySession | null> =>
  withLocalDb((db) => readDay(db, storeId, sessionId));

/**
 * Carries the day that stood in the way, so whoever catches it needn't look it up again.
 */
export class OpenDutyExists extends VisitRefusal {
  constructor(readonly session: DutySession) {
    super('OPEN_DUTY_EXISTS', 'You already have an open duty session.');
  }
}

export interface StartDutyInput extends GpsInput {
  storeId: string;
  agentUserId: string;
  merchantId?: string | null;
  timezone?: string | null;
  /**
   * Also serves as "now" when a forgotten day is looked for, so both steps judge by the same
   * moment.
   */
  checkinAt?: string;
}

export async function startDutySession(input: StartDutyInput): Promise<DutySession> {
  const { storeId, agentUserId, merchantId = null, timezone, checkinAt } = input;
  await assertCanMutateOffline();
  // Has to come before the look for an open day, or yesterday's forgotten one would block today's
  // start.
  await inferForgottenDuty({ storeId, agentUserId, timezone, now: checkinAt });
  // An early look, so that a rep with an open day is refused without waiting for a position.
  const open = await findOpenDutySession(storeId, agentUserId);
  if (open) throw new OpenDutyExists(open);
  const fix = requireBeginCoords(await takeFix(storeId, input), DUTY_DAY_COPY.gpsRequiredStartDay);
  return writeLocally({ reason: 'day-started', tables: ['agent_duty_sessions'] }, async (write) => {
    // A second tap, or another tab, may have been quicker than the reading.
    const started = await readOpenDuty(write.db, storeId, agentUserId);
    if (started) throw new OpenDutyExists(started);
    const at = checkinAt ?? nowIso();
    const session = {
      id: newId(),
      store_id: storeId,
      merchant_id: merchantId,
      agent_user_id: agentUserId,
      status: 'open',
      checkin_at: at,
      checkout_at: null,
      checkin_latitude: fix.latitude,
      checkin_longitude: fix.longitude,
      checkout_latitude: null,
      checkout_longitude: null,
      checkout_kind: null,
      version: 1,
    } as const;
    // These columns are for the local table. The queued payload leaves them out, except undo_used,
    // which it carries as a boolean where the table holds 0 or 1.
    const marks = { undo_used: 0, deleted_at: null, created_at: at, updated_at: at, synced: 0 };
    await insertOneRow(write.db, 'agent_duty_sessions', { ...session, ...marks });
    const payload = { ...session, undo_used: false };
    await write.enqueue({ entityType: 'agent_duty_sessions', entityId: session.id, operation: 'create', payload });
    return { ...payload, agent_name: null };
  });
}

/** Writes and queues a change of a day. */
async function saveDay(
  write: LocalWrite,
  session: DutySession,
  changes: Partial<DutySession>,
  at: string,
): Promise<DutySession> {
  // Each change adds one to the version: a day starts at 1, is 2 once ended and 3 after an undo.
  // The name comes from the join with users and isn't part of the day, so it is cleared before the
  // payload is queued.
  const saved: DutySession = { ...session, ...changes, version: session.version + 1, agent_name: null };
  // Only these columns reach the table. Another field passed in changes would be in the payload
  // but not in the local row, so a new one has to be added here as well.
  await updateOneRow(write.db, 'agent_duty_sessions', session.id, {
    status: saved.status,
    checkout_at: saved.checkout_at,
    checkout_latitude: saved.checkout_latitude,
    checkout_longitude: saved.checkout_longitude,
    checkout_kind: saved.checkout_kind,
    undo_used: Number(saved.undo_used),
    version: saved.version,
    updated_at: at,
    synced: 0,
  });
  await write.enqueue({ entityType: 'agent_duty_sessions', entityId: saved.id, operation: 'update', payload: saved });
  // The callers open their write with an empty table list. Naming the table here marks it as
  // changed only when a day really was.
  write.touch(['agent_duty_sessions']);
  return saved;
}

export interface CheckoutDutyInput extends GpsInput {
  sessionId: string;
  storeId: string;
  /** Whoever ends it. */
  agentUserId: string;
  kind?: CheckoutKind;
  checkoutAt?: string;
  /**
   * Lifts the check that the day is the caller's own and checks no right itself, so a caller
   * acting for a person must do that first, as forceCheckoutDutySession does.
   */
  allowManage?: boolean;
}

/**
 * Keyed by every kind, so a new kind won't compile until it has a note for the visit that it ends.
 */
const VISIT_NOTES: Readonly<Record<CheckoutKind, string>> = {
  self: DUTY_DAY_COPY.endedWithTheDay,
  inferred: DUTY_DAY_COPY.inferredMidnightNote,
  manager_force: FORCE_CHECKOUT_VISIT_NOTE,
};

/** The day and its open visit end together, or not at all. A day that has ended already is given back as it is. */
export async function checkoutDutySession(input: CheckoutDutyInput): Promise<DutySession> {
  const { sessionId, storeId, agentUserId, kind = 'self', checkoutAt, allowManage = false } = input;
  await assertCanMutateOffline();
  // Taken before the write begins, so a slow reading doesn't hold the write open.
  const point = await takeFix(storeId, input);
  const change = { reason: 'day-ended', tables: [], label: `endDay:${sessionId}` };
  const { session, visit } = await writeLocally(change, async (write) => {
    const session = await readDay(write.db, storeId, sessionId);
    if (!session) throw new VisitRefusal('NOT_FOUND', 'Duty session not found');
    if (session.agent_user_id !== agentUserId && !allowManage)
      throw new VisitRefusal('FORBIDDEN', DUTY_DAY_COPY.ownEndDayOnly);
    // A second checkout keeps the first one's time, place and kind, raises no version and queues
    // nothing.
    if (session.status !== 'open') return { session, visit: null };
    const at = checkoutAt ?? nowIso();
    // Looks for the visit of the day's owner, not of the caller, who may be a manager.
    const running = await readActiveVisit(write.db, storeId, session.agent_user_id);
    // The visit gets the same time and point as the day, and a note that says why it ended.
    const visit = running && (await endVisitRow(write, running, { at, point, note: VISIT_NOTES[kind] }));
    // Without a reading the day ends where it began: checked in at latitude 5.6, it is checked out
    // at 5.6.
    const place = {
      checkout_latitude: point?.latitude ?? session.checkin_latitude,
      checkout_longitude: point?.longitude ?? session.checkin_longitude,
    };
    const ended = { status: 'checked_out', checkout_at: at, checkout_kind: kind, ...place } as const;
    return { session: await saveDay(write, session, ended, at), visit };
  });
  // Runs after the local write and isn't awaited, so the caller gets the ended day without waiting
  // for the server.
  if (visit) void persistEndedVisitToServer(visit);
  return session;
}

interface OfRep {
  storeId: string;
  agentUserId: string;
  timezone?: string | null;
  now?: Date | string;
}

/** Ends a day of before at its midnight. Where nothing may be written now, it waits. */
export async function inferForgottenDuty({
  storeId,
  agentUserId,
  timezone,
  now = new Date(),
}: OfRep): Promise<{ session: DutySession | null; inferred: boolean }> {
  const session = await findOpenDutySession(storeId, agentUserId);
  // A day that is still running is given back open, which tells the caller that there is one.
  if (!session || !shouldInferForgottenCheckout({ checkinAt: session.checkin_at, now, timezone }))
    return { session, inferred: false };
  // Asked here because checkoutDutySession asserts the offline policy. A refusal thus leaves the
  // day open for a later try instead of failing the call.
  if (await isOfflineMutationBlocked()) return { session, inferred: false };
  // Counted from the check-in, not from now: a day begun on Monday at 09:00 and noticed on
  // Wednesday ends at Tuesday 00:00. Now is used only if no midnight can be worked out.
  const checkoutAt = nextStoreLocalMidnightIso(session.checkin_at, timezone) ?? new Date(now).toISOString();
  // No position is passed, since where the phone is now says nothing about where it was at
  // midnight.
  const ended = await checkoutDutySession({
    ...{ sessionId: session.id, storeId, agentUserId, kind: 'inferred', checkoutAt },
    ...{ coords: null, allowManage: true },
  });
  return { session: ended, inferred: true };
}

export async function inferForgottenDutyForStore(storeId: string): Promise<number> {
  // A day ends for good: by the outlet's own clock, not by what a screen takes it for until it knows.
  const timezone = await loadStoreTimezone(storeId);
  // The date may be wrong here, or on the phone that began the day: the server's clock says when both were.
  const now = new Date(onServerClock(Date.now()));
  // One row for each agent, with the latest beginning. HAVING MIN(synced) = 1 passes over an agent
  // who has any open day not yet sent.
  const open = await withLocalDb((db) =>
    db.getAllAsync<{ id: string; begunAt: string }>(
      `SELECT agent_user_id AS id, MAX(created_at) AS begunAt FROM agent_duty_sessions
       WHERE store_id = ? AND status = 'open' AND deleted_at IS NULL GROUP BY agent_user_id HAVING MIN(synced) = 1`,
      [storeId],
    ),
  );
  let count = 0;
  // One agent after another. The day must count as forgotten twice: here by created_at, then in
  // inferForgottenDuty by its check-in time. Only days really ended are counted, as an inferred of
  // false adds 0.
  for (const { id, begunAt } of open)
    if (shouldInferForgottenCheckout({ checkinAt: begunAt, now, timezone }))
      count += Number((await inferForgottenDuty({ storeId, timezone, agentUserId: id, now })).inferred);
  return count;
}

/**
 * Without a session the answer is false before the fallbacks below matter; they only satisfy the
 * types.
 */
export const canUndoDuty = (session: DutySession | null | undefined, now: Date | string = new Date()): boolean =>
  Boolean(session) &&
  canUndoSelfCheckout({
    status: session?.status ?? '',
    checkoutKind: session?.checkout_kind ?? null,
    checkoutAt: session?.checkout_at ?? null,
    undoUsed: session?.undo_used ?? true,
    now,
  });

interface OwnDay {
  sessionId: string;
  storeId: string;
  agentUserId: string;
  now?: Date | string;
}

/**
 * Undo and confirm share this, and both use up the day's single undo. Whichever comes first makes
 * the other fail with UNDO_EXPIRED.
 */
function changeUndoableDay(
  { sessionId, storeId, agentUserId, now = new Date() }: OwnDay,
  ownOnly: string,
  changes: Partial<DutySession>,
): Promise<DutySession> {
  const change = { reason: 'end-day-changed', tables: [], label: `undoDay:${sessionId}` };
  return writeLocally(change, async (write) => {
    const session = await readDay(write.db, storeId, sessionId);
    if (!session) throw new VisitRefusal('NOT_FOUND', 'Duty session not found');
    // There is no allowManage here: not even a manager can undo or confirm the end of another's
    // day.
    if (session.agent_user_id !== agentUserId) throw new VisitRefusal('FORBIDDEN', ownOnly);
    // Reopening beside a newer open day would leave the rep with two. Confirming doesn't reopen,
    // so it skips this look.
    const hasNewDay = changes.status === 'open' && (await readOpenDuty(write.db, storeId, agentUserId));
    if (hasNewDay || !canUndoDuty(session, now))
      throw new VisitRefusal('UNDO_EXPIRED', DUTY_DAY_COPY.endDayUndoExpired);
    return saveDay(write, session, { ...changes, undo_used: true }, new Date(now).toISOString());
  });
}

/** Back on the day. Visits that ended with it stay ended. */
export const undoDutyCheckout = (day: OwnDay): Promise<DutySession> =>
  changeUndoableDay(day, DUTY_DAY_COPY.ownUndoEndDayOnly, {
    status: 'open',
    checkout_at: null,
    checkout_latitude: null,
    checkout_longitude: null,
    checkout_kind: null,
  });

/** "End day now": gives up the undo. */
export const confirmDutyCheckout = (day: OwnDay): Promise<DutySession> =>
  changeUndoableDay(day, DUTY_DAY_COPY.ownEndDayNowOnly, {});

export async function findUndoableDutySession(
  storeId: string,
  agentUserId: string,
  now: Date | string = new Date(),
): Promise<DutySession | null> {
  // The query finds the latest day that could qualify. Whether its time for an undo has run out is
  // left to canUndoDuty.
  const row = await withLocalDb((db) =>
    db.getFirstAsync<SqlRow>(
      `SELECT * FROM agent_duty_sessions WHERE store_id = ? AND agent_user_id = ? AND status = 'checked_out'
         AND checkout_kind = 'self' AND undo_used = 0 AND deleted_at IS NULL ORDER BY checkout_at DESC LIMIT 1`,
      [storeId, agentUserId],
    ),
  );
  const session = row && toSession(row);
  return canUndoDuty(session, now) ? session : null;
}

/** A manager ends somebody's day, for good. */
export async function forceCheckoutDutySession(input: {
  storeId: string;
  sessionId: string;
  actorUserId: string;
}): Promise<DutySession> {
  const { storeId, sessionId, actorUserId } = input;
  // Comes first, so that somebody without the right changes nothing and causes no refresh.
  await assertMayForceEnd(storeId, actorUserId, DUTY_DAY_COPY.forceEndDayNeedsPermission);
  // The checkout ends whichever visit the local table holds as active, so that table is brought up
  // to date beforehand.
  await refreshVisitStatusFromServer(storeId);
  // No reading is asked for, because the device at hand is the manager's and not the rep's.
  return checkoutDutySession({
    ...{ sessionId, storeId, agentUserId: actorUserId },
    ...{ kind: 'manager_force', captureGps: false, allowManage: true },
  });
}

/** Those that began on today's date of the outlet, earliest first. */
export async function listTodayDutySessions({
  storeId,
  currentUserId,
  readAll = false,
  timezone,
  now = new Date(),
}: {
  storeId: string;
  currentUserId: string;
  readAll?: boolean;
  timezone?: string | null;
  now?: Date | string;
}): Promise<DutySession[]> {
  const today = storeLocalCalendarDate(now, timezone);
  // A rough cut of 48 hours, wide enough to hold the whole local day in any timezone. The exact
  // date is compared after the read, as the query doesn't know the outlet's timezone.
  const twoDaysAgo = new Date(new Date(now).getTime() - 2 * 86_400_000).toISOString();
  // The agent condition and its parameter depend on the same flag and must be added or left out
  // together, or the placeholders no longer match.
  const rows = await withLocalDb((db) =>
    db.getAllAsync<SqlRow>(
      `${SELECT_DAYS} WHERE d.store_id = ? AND d.deleted_at IS NULL AND d.checkin_at >= ?
         ${readAll ? '' : 'AND d.agent_user_id = ?'} ORDER BY d.checkin_at`,
      [storeId, twoDaysAgo, ...(readAll ? [] : [currentUserId])],
    ),
  );
  return rows.map(toSession).filter((day) => storeLocalCalendarDate(day.checkin_at, timezone) === today);
}

/** The days that the server's answer to a pushed one brings: that one, and those that it closed for it. */
export function dutyRowsFromPushResult(result: unknown): ServerRow[] {
  if (!isRecord(result)) return [];
  const closed = Array.isArray(result.closed_sessions) ? result.closed_sessions : [];
  // The pushed day comes first, then those closed for it. Entries that aren't records or have no
  // id are dropped.
  return [result.row, ...closed].filter((row): row is Record<string, unknown> => isRecord(row) && Boolean(row.id));
}

/** What was changed here since, and isn't sent yet, stays as it is here. */
export async function adoptServerDutySessions(rows: readonly ServerRow[]): Promise<number> {
  const wanted: ServerRow[] = [];
  for (const row of rows) {
    // A row without one of these can't stand as a day and is skipped, without failing the others.
    const isWhole = row.id && row.store_id && row.agent_user_id && row.checkin_at;
    if (isWhole && !(await hasPending('agent_duty_sessions', String(row.id)))) wanted.push(row);
  }
  if (wanted.length === 0) return 0;
  // The offline policy isn't asserted, since these rows come from the server and are no change
  // made on this device.
  const change = { reason: 'days-adopted', tables: ['agent_duty_sessions'], assertPolicy: false };
  await writeLocally(change, ({ db }) => applyFieldRows(db, 'agent_duty_sessions', wanted, { now: nowIso() }));
  // Counts the rows handed on, after the incomplete and the pending ones were left out.
  return wanted.length;
}
