import { nextStoreLocalMidnightIso } from '../../../src/lib/field/duty-day';
import { canForceEndVisits } from '../../../src/lib/field/visit-end';
import { isEndedVisitStatus } from '../../../src/lib/field/visit-status';
import { parseStage } from '../../../src/lib/orders/fulfillment-stages';
import { isPaymentRow } from '../../../src/lib/receivables/credit-balance';
import { may } from '../../auth/roles';
import type { MemberRow, Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';

/** They need no visits of their own to end those of other people. */
export const FORCE_END_RIGHTS = ['visits:read_all', 'agents:manage'];

/** Whoever may end the visits and days of other people. */
export const mayForceEnd = (member: MemberRow): boolean =>
  canForceEndVisits((resource, action) => may(member, `${resource}:${action}`));

/** Devices go by the settings. */
const midnightAfter = (store: Store, outlet: StoreRow, at: unknown): string | null =>
  nextStoreLocalMidnightIso(String(at), String(store.get('store_settings', outlet.id)?.timezone ?? outlet.timezone));

/** A forgotten visit or day ends at the outlet's midnight, whoever's device notices. */
export const isMidnightEnd = (store: Store, outlet: StoreRow, begunAt: unknown, endedAt: unknown): boolean =>
  typeof endedAt === 'string' && endedAt === midnightAfter(store, outlet, begunAt);

/**
 * Somebody else's device took a running visit or day for a forgotten one, by a wrong date there or on the rep's phone. The
 * server goes by its own clock, by which `created_at` says when the rep began the day.
 */
export function isStillRunning(
  store: Store,
  outlet: StoreRow,
  { repId, begunAt, endedAt }: { repId: unknown; begunAt: unknown; endedAt: unknown },
): boolean {
  const now = store.now().toISOString();
  const isToday = (day: Row) => String(midnightAfter(store, outlet, day.created_at)) > now;
  const isOnDuty = () =>
    store
      .ofOutlet('agent_duty_sessions', outlet.id)
      .some((day) => day.agent_user_id === repId && day.status === 'open' && !day.deleted_at && isToday(day));
  return isMidnightEnd(store, outlet, begunAt, endedAt) && (String(endedAt) > now || isOnDuty());
}

export const isVisitOver = (visit: Row): boolean => Boolean(visit.deleted_at) || isEndedVisitStatus(visit.status);

/** Midnight ended the visit, and the rep had done so before. */
export const isGuessedEnd = (store: Store, outlet: StoreRow, known: Row, said: Row): boolean =>
  !known.deleted_at &&
  known.status === 'ended' &&
  isMidnightEnd(store, outlet, known.started_at, known.ended_at) &&
  String(said.ended_at) < String(known.ended_at);

const STAMPED = [
  ['sales', 'visit_id'],
  ['sales', 'fulfillment_visit_id'],
  ['credit_transactions', 'visit_id'],
  ['agent_visit_activities', 'visit_id'],
] as const;

/** A sale, a payment or an activity stands on the visit. */
export const hasRecords = (store: Store, visitId: string): boolean =>
  STAMPED.some(([table, column]) => store.having(table, column, visitId).some((row) => !row.deleted_at));

const isLive = (row: Row) => !row.deleted_at && !['cancelled', 'voided'].includes(String(row.lifecycle_status));

/** As the rep's own phone counts it: an order that was called off brought nothing, nor one that is only packed. */
export function isVisitProductive(store: Store, visitId: string): boolean {
  const on = (table: string, column = 'visit_id') => store.having(table, column, visitId).filter(isLive);
  return (
    on('sales').length > 0 ||
    on('sales', 'fulfillment_visit_id').some((sale) => parseStage(String(sale.fulfillment_status)) === 'delivered') ||
    on('credit_transactions').some(isPaymentRow) ||
    on('agent_visit_activities').length > 0
  );
}

/** What a day that has ended still takes: a truer end than midnight's guess, and the rep's one undo. */
export function takesDay(known: Row, said: Row): boolean {
  if (known.deleted_at) return false;
  if (known.status === 'open') return true;
  if (said.status === 'open') return known.checkout_kind === 'self' && !known.undo_used;
  return known.checkout_kind === 'inferred'
    ? said.checkout_kind !== 'inferred'
    : said.checkout_kind === 'self' && known.checkout_kind === 'self';
}

/** Whoever leaves the team is no longer at work. */
export function endWorkOf(write: Writer, store: Store, { store_id, user_id }: MemberRow): void {
  const now = store.now().toISOString();
  const isTheirs = (row: Row) => row.agent_user_id === user_id && !row.deleted_at;
  for (const { id, status, ...row } of store.ofOutlet('agent_visits', store_id))
    if (isTheirs(row) && status === 'active') write.put('agent_visits', { id, status: 'ended', ended_at: now });
  for (const { id, status, ...row } of store.ofOutlet('agent_duty_sessions', store_id)) {
    if (!isTheirs(row) || status !== 'open') continue;
    const checkout = { checkout_at: now, checkout_kind: 'manager_force' };
    write.put('agent_duty_sessions', { id, status: 'checked_out', ...checkout });
  }
}

/** A rep has one open day: the one begun last. Gives those that end for it. */
export function closeOtherDays(write: Writer, store: Store, outlet: StoreRow, agentUserId: string): Row[] {
  const open = store
    .ofOutlet('agent_duty_sessions', outlet.id)
    .filter((day) => day.agent_user_id === agentUserId && day.status === 'open' && !day.deleted_at)
    .sort((a, b) => String(b.checkin_at).localeCompare(String(a.checkin_at)));
  const [newest, ...others] = open;
  return others.map((day) =>
    write.put('agent_duty_sessions', {
      id: String(day.id),
      status: 'checked_out',
      checkout_at: newest?.checkin_at,
      checkout_latitude: day.checkin_latitude,
      checkout_longitude: day.checkin_longitude,
      checkout_kind: 'inferred',
    }),
  );
}
