/*
 * Plays through a rep's field day with the real services and a local database, from starting the
 * day to ending it, and checks both the stored rows and the order of the sync queue. The tests of
 * days and visits run offline and build on startDay, which leaves one open day and one customer.
 * The last test needs no day: it drives the position reading with stubbed services and fake
 * timers.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow, readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../server/testing';
import { goOffline } from '../../../test/offline';
import {
  beginVisit,
  checkoutDutySession,
  discardBlankVisit,
  endThenBeginVisit,
  endVisit,
  findUndoableDutySession,
  forceCheckoutDutySession,
  getActiveVisit,
  getVisitCommercialBreakdown,
  getVisitMetrics,
  inferForgottenDuty,
  recordVisitActivity,
  startDutySession,
  undoDutyCheckout,
} from '.';
import { captureCoords, forgetPositionForTests } from './position';
import { upsertLocalVisitsFromServer } from './visit-status';

const { storeId, cashier, rep, customerId } = TINY;
withSignedInCashier();
// Runs after a failed test too, so the fake timers of the last one can't leak into another.
afterEach(() => vi.useRealTimers());

const coords = { latitude: 5.6, longitude: -0.2 };
/**
 * Spread into most calls as the rep's identity and place. A later coords: null stands for a
 * missing position.
 */
const me = { storeId, agentUserId: rep.id, coords };

/**
 * The customer is inserted without coordinates, which lets the first visit pin the shop.
 */
async function startDay() {
  goOffline();
  await insertRow('customers', { id: customerId, store_id: storeId, name: 'Adjoa', is_active: 1 });
  // However often it is tapped, one day begins.
  const [first, second] = [startDutySession(me), startDutySession(me)];
  await expect(second).rejects.toMatchObject({ code: 'OPEN_DUTY_EXISTS' });
  return first;
}

/**
 * Ordered by rowid, so the list shows the order in which the changes were queued.
 */
const queued = () =>
  readRows('SELECT entity_type, operation FROM sync_queue ORDER BY rowid').then((rows) =>
    rows.map((row) => `${row.operation} ${row.entity_type}`),
  );

/**
 * The overrides are spread last, so a test can replace even the id and visit_id. By default it is
 * a sale of 6000 cents that needs no delivery.
 */
const sellOn = (visitId: string, row = {}) =>
  insertRow('sales', {
    ...{ id: `sale-${visitId}`, store_id: storeId, visit_id: visitId, cashier_id: rep.id, total_cents: 6000 },
    ...{ fulfillment_status: 'not_required', placed_at: new Date().toISOString(), ...row },
  });

it('begins one visit on a started day, however often it is tapped, and pins the shop', async () => {
  goOffline();
  await expect(beginVisit({ ...me, customerId })).rejects.toMatchObject({ code: 'NO_OPEN_DUTY' });
  await startDay();
  await expect(beginVisit({ ...me, customerId, coords: null })).rejects.toMatchObject({ code: 'GPS_REQUIRED' });
  // Either tap may win, so the statuses are sorted before they are compared.
  const taps = await Promise.allSettled([beginVisit({ ...me, customerId }), beginVisit({ ...me, customerId })]);
  expect(taps.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  expect(await readRow('customers')).toMatchObject(coords);
  // The distance is 0 because the shop was pinned to the very place of this check-in.
  expect(await readRow('agent_visits')).toMatchObject({ checkin_distance_meters: 0, synced: 0 });
  // One visit is queued despite the attempts, and the customer's new place goes ahead of it.
  expect(await queued()).toEqual(['create agent_duty_sessions', 'update customers', 'create agent_visits']);
});

it('keeps a reason only on a visit that brought nothing', async () => {
  await startDay();
  const first = await beginVisit({ ...me, customerId });
  await sellOn(first.id);
  // No reason is given for the first visit, and none is needed, because the sale made it
  // productive.
  const second = await endThenBeginVisit({ ...me, customerId });
  expect(await readRow('agent_visits', `id = '${first.id}'`)).toMatchObject({
    ...{ status: 'ended', unproductive_reason: null, notes: 'Ended to start another visit.' },
  });
  await endVisit({ ...me, visitId: second.id, unproductiveReason: 'owner_absent' });
  // One productive visit out of two makes a strike rate of 50. The 6000 is the single sale, and
  // nothing was collected on account.
  expect(await getVisitMetrics({ storeId, currentUserId: rep.id })).toMatchObject({
    ...{ visitsToday: 2, productiveCount: 1, strikeRate: 50, moneyCents: 6000, collectedCents: 0, activeCount: 0 },
  });
  expect(await readRow('agent_visits', `id = '${second.id}'`)).toMatchObject({ unproductive_reason: 'owner_absent' });
});

it('tells what a visit brought, without voided sales and pending cheques', async () => {
  await startDay();
  const { id } = await beginVisit({ ...me, customerId });
  await sellOn(id);
  await sellOn(id, { id: 'booked', total_cents: 20000, fulfillment_status: 'placed' });
  await sellOn(id, { id: 'void', lifecycle_status: 'voided' });
  // Sold outside this visit but delivered on it, so it counts as fulfilled and adds nothing to the
  // sales.
  await sellOn(id, { id: 'handed', visit_id: null, fulfillment_visit_id: id, fulfillment_status: 'delivered' });
  const paid = { store_id: storeId, visit_id: id, customer_id: customerId };
  // Payments are stored as negative amounts: -5000 here shows up as 5000 collected.
  await insertRow('credit_transactions', { ...paid, id: 'cash', type: 'payment', amount_cents: -5000 });
  const cheque_details = JSON.stringify({ status: 'pending' });
  // A pending cheque only sets chequeRecorded. Were it counted as money, collectedCents would be
  // 5900.
  await insertRow('credit_transactions', { ...paid, id: 'cq', type: 'cheque', amount_cents: -900, cheque_details });
  const payload = { photo_urls: ['https://a/1'] };
  await recordVisitActivity({ ...me, visitId: id, activityType: 'merchandising', payload });
  // Of the four sales, 6000 was sold on the spot and 20000 booked, which makes a saleCount of 2.
  // The voided one is left out, and the delivered one appears in fulfilledCount.
  expect(await getVisitCommercialBreakdown(id)).toEqual({
    ...{ vanSaleCents: 6000, bookedCents: 20000, collectedCents: 5000, fulfilledCount: 1, saleCount: 2 },
    ...{ activityCount: 1, chequeRecorded: true },
  });
  await expect(discardBlankVisit({ ...me, visitId: id })).rejects.toMatchObject({ code: 'VISIT_NOT_BLANK' });
});

it('throws a blank visit away, and tells the server only what it may know of', async () => {
  await startDay();
  const unsent = await beginVisit({ ...me, customerId });
  await discardBlankVisit({ ...me, visitId: unsent.id });
  // The visit's create was never tried, so it leaves the queue together with the visit and no
  // delete is needed.
  expect(await queued()).toEqual(['create agent_duty_sessions', 'update customers']);
  const tried = await beginVisit({ ...me, customerId });
  // A retry count of 1 stands for a send that was tried, after which the server may already hold
  // the visit.
  await readRows(`UPDATE sync_queue SET retry_count = 1 WHERE entity_id = '${tried.id}' RETURNING id`);
  await discardBlankVisit({ ...me, visitId: tried.id });
  // The create gives way to a delete, as the server might know this visit.
  expect(await queued()).toEqual(['create agent_duty_sessions', 'update customers', 'delete agent_visits']);
  // The server's list was made before it heard of that, and arrives when all is sent.
  await readRows("UPDATE sync_queue SET sync_status = 'synced' RETURNING id");
  await upsertLocalVisitsFromServer(storeId, [{ ...tried }]);
  // A late list from the server must not bring the discarded visit back.
  expect(await readRows('SELECT * FROM agent_visits')).toEqual([]);
});

it('ends the visit with the day, and takes back only the day', async () => {
  const day = await startDay();
  await beginVisit({ ...me, customerId });
  await checkoutDutySession({ ...me, coords: null, sessionId: day.id });
  expect(await readRow('agent_visits')).toMatchObject({ status: 'ended', notes: 'Ended because the day ended.' });
  // No position was given at checkout, so the latitude of the check-in is used.
  expect(await findUndoableDutySession(storeId, rep.id)).toMatchObject({ id: day.id, checkout_latitude: 5.6 });
  await undoDutyCheckout({ ...me, sessionId: day.id });
  // The undo reopens the day only; the rep has to begin a new visit.
  expect(await getActiveVisit(storeId, rep.id)).toBeNull();
  await checkoutDutySession({ ...me, sessionId: day.id });
  // The undo is spent for this day, even though it was ended a second time.
  await expect(undoDutyCheckout({ ...me, sessionId: day.id })).rejects.toMatchObject({ code: 'UNDO_EXPIRED' });
});

it('ends a forgotten day and its visit at the outlet’s midnight', async () => {
  await startDay();
  const { started_at } = await beginVisit({ ...me, customerId });
  const tomorrow = new Date(Date.parse(started_at) + 86_400_000);
  const { session, inferred } = await inferForgottenDuty({ storeId, agentUserId: rep.id, now: tomorrow });
  // No timezone is passed, and midnight is expected in UTC. A visit begun at 15:00 ends nine hours
  // later, not after the 24 hours that have passed.
  const midnight = `${tomorrow.toISOString().slice(0, 10)}T00:00:00.000Z`;
  expect([inferred, session?.checkout_at, session?.checkout_kind]).toEqual([true, midnight, 'inferred']);
  expect(await readRow('agent_visits')).toMatchObject({ status: 'ended', ended_at: midnight });
});

it('lets only a manager end somebody else’s day or visit', async () => {
  const day = await startDay();
  const visit = await beginVisit({ ...me, customerId });
  // A function, so that the same attempt can be made before and after the role changes.
  const force = () => forceCheckoutDutySession({ storeId, sessionId: day.id, actorUserId: cashier.id });
  const end = { storeId, visitId: visit.id, agentUserId: cashier.id, coords, allowManage: true };
  await insertRow('store_members', { id: 'm', store_id: storeId, user_id: cashier.id, role: 'cashier', is_active: 1 });
  await expect(force()).rejects.toMatchObject({ code: 'FORBIDDEN' });
  // Asking with allowManage isn't enough: the cashier's role still decides.
  await expect(endVisit(end)).rejects.toMatchObject({ code: 'FORBIDDEN' });
  // Only the role changes between the refused attempt and the one that succeeds.
  await readRows("UPDATE store_members SET role = 'manager' RETURNING id");
  expect(await force()).toMatchObject({ status: 'checked_out', checkout_kind: 'manager_force' });
  expect(await readRow('agent_visits')).toMatchObject({ status: 'ended' });
});

it('waits eight seconds for a position at most, and takes none that is vague', async () => {
  vi.useFakeTimers();
  // Clears a position remembered from earlier tests, which could otherwise answer in place of the
  // stubs.
  forgetPositionForTests();
  // The last known position is too vague at an accuracy of 900, and the fresh reading never
  // settles, so only the time limit can end the wait.
  const services = {
    mayReadPosition: async () => true,
    lastKnownPosition: async () => ({ ...coords, accuracy: 900 }),
    balancedPosition: () => new Promise<never>(() => {}),
  };
  // Not awaited yet, because the clock has to be moved on first; awaiting here would hang.
  const silent = captureCoords(services);
  await vi.advanceTimersByTimeAsync(8000);
  expect(await silent).toBeNull();
  // A reading with an accuracy of 20 is taken, and the result holds only latitude and longitude.
  expect(await captureCoords({ ...services, balancedPosition: async () => ({ ...coords, accuracy: 20 }) })).toEqual(
    coords,
  );
});
