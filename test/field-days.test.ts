import { expect, it, vi } from 'vitest';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { nextStoreLocalMidnightIso } from '@/lib/field/duty-day';
import { newId } from '@/lib/ids';
import {
  beginVisit,
  checkoutDutySession,
  discardBlankVisit,
  endVisit,
  forceCheckoutDutySession,
  getVisitCommercialBreakdown,
  getVisitMetrics,
  inferForgottenDutyForStore,
  listVisits,
  startDutySession,
} from '@/services/field';
import { loadStopHubCustomerBrief } from '@/services/field/customer-brief';
import { loadFieldTopAccounts } from '@/services/field/home';
import { readFieldLedger } from '@/services/field/ledger';
import { commitShortPick } from '@/services/orders/short-pick';
import { writeSaleTransition } from '@/services/orders/stages';
import { confirmPosCodPaymentLocally } from '@/services/sales/collect';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { useAuthStore } from '@/stores/auth-store';
import { signIn } from '../server/test-client';
import { TINY } from '../server/testing';
import { goOffline, goOnline } from './offline';
import { openTill, type Till } from './tills';

const { storeId, customerId, rep, owner } = TINY;
const server = withOpenTill();
const me = { storeId, agentUserId: rep.id, coords: { latitude: 5.6, longitude: -0.2 } };

/** A device of that person, who also stands behind what is written there. */
async function openPhone(name: string, person: typeof rep | typeof owner): Promise<Till> {
  const at = await openTill(server(), name, person);
  return (work) =>
    at(() => {
      useAuthStore.setState(({ user }) => ({ user: user && { ...user, id: person.id } }));
      return work();
    });
}

const sync = () => runSyncCycle('manual');
const visits = () => readRows('SELECT id, status, notes FROM agent_visits');
const unsent = () => readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'");

it('names one strike rate on the phone and in the office, whatever was called off since', async () => {
  const phone = await openPhone('phone', rep);
  const onPhone = await phone(async () => {
    await startDutySession(me);
    for (const isVoided of [false, true]) {
      const visit = await beginVisit({ ...me, customerId });
      const sold = await sell(cocoaFor(6000, 'cash', 6000, { visit_id: visit.id, cashier_id: rep.id }));
      if (isVoided) await voidTransaction(sold);
      await endVisit({ ...me, visitId: visit.id });
    }
    await sync();
    return getVisitMetrics({ storeId, currentUserId: rep.id });
  });
  expect(onPhone).toMatchObject({ productiveCount: 1, strikeRate: 50 });
  const office = await signIn(server(), owner);
  const { rows } = await office.get(`/merchants/${TINY.merchantId}/reports/agent_visits/data`);
  expect(rows).toMatchObject([{ productive_count: 1, strike_rate: 50 }]);
});

it.each([
  ['sold', 'takes it'],
  ['handed over', 'booked it and takes it'],
])('takes what a customer gives back off the visit on which it was %s, whoever %s', async (how) => {
  const isBooked = how === 'handed over';
  const phone = await openPhone('phone', rep);
  const desk = await openPhone('desk', owner);
  const now = { storeId, currentUserId: rep.id };
  const order = { cashier_id: owner.id, fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
  const booked = await desk(async () => {
    const id = isBooked ? await sell(cocoaFor(4000, 'cash', 4000, order)) : '';
    await sync();
    return id;
  });
  const back = await phone(async () => {
    await sync();
    await startDutySession(me);
    const { id } = await beginVisit({ ...me, customerId });
    const sold = { visit_id: id, cashier_id: rep.id };
    await sell(cocoaFor(6000, 'cash', 6000, sold));
    const soldToo = booked || (await sell(cocoaFor(4000, 'cash', 4000, sold)));
    const handOver = { saleId: booked, storeId, stage: 'delivered', push: { kind: 'outbox' } } as const;
    if (isBooked) await writeSaleTransition({ ...handOver, fulfillmentVisitId: id });
    await endVisit({ ...me, visitId: id });
    await sync();
    return soldToo;
  });
  await desk(async () => {
    await sync();
    const actor = { role: 'owner', userId: owner.id, name: 'Kofi' };
    const sale = await loadUndoSaleScreenInput({ storeId, saleId: back, actor });
    if (!sale) throw new Error('no sale');
    const picks = [
      { lineId: sale.lines[0]?.id ?? '', quantity: 2, condition: 'sellable', staffPlaceId: null },
    ] as const;
    const answers = { option: 'return_some', picks, reasonCode: 'wrong_item' } as const;
    const approval = { userId: owner.id, role: 'owner', label: 'Kofi' } as const;
    await postUndoSale(storeId, { undoId: newId(), sale, answers, approval });
    await sync();
  });
  const onPhone = await phone(async () => {
    await sync();
    const [visit] = await listVisits(now);
    return [await getVisitMetrics(now), visit, (await getVisitCommercialBreakdown(visit?.id ?? '')).saleCount];
  });
  const sales = { sale_count: isBooked ? 1 : 2, sale_total_cents: 6000 };
  expect(onPhone).toMatchObject([{ moneyCents: 6000 }, sales, 2]);
  const office = await signIn(server(), owner);
  const { rows } = await office.get(`/merchants/${TINY.merchantId}/reports/agent_visits/data`);
  expect(rows).toMatchObject([{ van_sale_cents: 6000, booked_cents: 0 }]);
});

it('counts of an order that came short only what was handed over, on the phone and in the office', async () => {
  const phone = await openPhone('phone', rep);
  const onPhone = await phone(async () => {
    await startDutySession(me);
    const { id } = await beginVisit({ ...me, customerId });
    const order = {
      visit_id: id,
      cashier_id: rep.id,
      fulfillmentMode: 'deliver_later',
      fulfillment_mode: 'deliver_later',
    };
    const saleId = await sell(cocoaFor(6000, 'cod', 6000, order));
    await sync();
    const [line] = await readRows(`SELECT id FROM sale_items WHERE sale_id = '${saleId}'`);
    const lines = [{ itemId: String(line?.id), fulfilledSelectedQuantity: 1 }];
    await commitShortPick({ saleId, storeId, lines, marketplace: false, online: true });
    const now = { storeId, currentUserId: rep.id };
    const booked = await getVisitMetrics(now);
    const [waiting] = (await loadStopHubCustomerBrief(storeId, customerId)).orders;
    await confirmPosCodPaymentLocally(saleId);
    const handOver = { saleId, storeId, stage: 'delivered', push: { kind: 'outbox' } } as const;
    await writeSaleTransition({ ...handOver, fulfillmentVisitId: id });
    await sync();
    const accounts = await loadFieldTopAccounts({ storeId, agentUserId: rep.id }, 'today');
    return [
      accounts,
      booked,
      waiting,
      await getVisitMetrics(now),
      (await listVisits(now))[0],
      await getVisitCommercialBreakdown(id),
    ];
  });
  expect(onPhone).toMatchObject([
    [{ salesCents: 3000 }],
    { bookedCents: 3000 },
    { totalCents: 3000, moneyLabel: 'Unpaid' },
    { moneyCents: 3000, bookedCents: 0 },
    { sale_total_cents: 3000 },
    { vanSaleCents: 3000 },
  ]);
  const office = await signIn(server(), owner);
  const { summary } = await office.get(`/merchants/${TINY.merchantId}/reports/field_agent_run/data`);
  expect(summary).toMatchObject({ booked_cents: 3000 });
});

it('ends a rep’s day once, though the manager did so while the rep was selling on the road', async () => {
  const phone = await openPhone('phone', rep);
  const office = await openPhone('office', owner);
  const { day, visitId } = await phone(async () => {
    const started = await startDutySession(me);
    const { id } = await beginVisit({ ...me, customerId });
    await sync();
    return { day: started, visitId: id };
  });
  await office(async () => {
    await sync();
    await forceCheckoutDutySession({ storeId, sessionId: day.id, actorUserId: owner.id });
    await sync();
  });
  const ended = { status: 'ended', notes: 'Force-checked out by store manager.' };
  await phone(async () => {
    goOffline();
    await sell(cocoaFor(6000, 'cash', 6000, { visit_id: visitId, cashier_id: rep.id }));
    await checkoutDutySession({ ...me, sessionId: day.id });
    expect(await visits()).toMatchObject([{ notes: 'Ended because the day ended.' }]);
  });
  await phone(async () => {
    await sync();
    expect(await unsent()).toEqual([]);
    expect(await visits()).toMatchObject([ended]);
    expect(await readRows('SELECT checkout_kind FROM agent_duty_sessions')).toEqual([
      { checkout_kind: 'manager_force' },
    ]);
  });
  await office(async () => {
    await sync();
    const [newest] = (await readFieldLedger({ storeId })).days;
    expect(newest?.lines.map(({ kind, amountCents }) => [kind, amountCents]).sort()).toEqual([
      ['stop', 0],
      ['van_sale', 6000],
    ]);
  });
});

it('keeps one open day of a rep with two phones, and forgets a discarded visit', async () => {
  const old = await openPhone('old phone', rep);
  const other = await openPhone('new phone', rep);
  const first = await old(() => startDutySession(me));
  const second = await other(async () => {
    const day = await startDutySession(me);
    await sync();
    return day;
  });
  const days = () => readRows('SELECT id, status FROM agent_duty_sessions ORDER BY checkin_at');
  const standing = [
    { id: first.id, status: 'checked_out' },
    { id: second.id, status: 'open' },
  ];
  await old(async () => {
    await sync();
    await sync();
    expect(await days()).toEqual(standing);
    await beginVisit({ ...me, customerId });
    await sync();
  });
  const visitId = await other(async () => {
    await sync();
    return String((await visits())[0]?.id);
  });
  await old(async () => {
    await discardBlankVisit({ ...me, visitId });
    await sync();
    expect(await visits()).toEqual([]);
  });
  await other(async () => {
    // It hasn't heard of that yet.
    await endVisit({ ...me, visitId, unproductiveReason: 'owner_absent' });
    await sync();
    await sync();
    expect(await days()).toEqual(standing);
    expect(await readRows('SELECT id FROM agent_visits WHERE deleted_at IS NULL')).toEqual([]);
  });
});

it('believes a rep who was offline overnight, not the midnight that the office took for the end', async () => {
  const phone = await openPhone('phone', rep);
  const office = await openPhone('office', owner);
  const yesterday = (time: string) => `${addCalendarDay(new Date().toISOString().slice(0, 10), -1)}T${time}.000Z`;
  const offlineAt = async <Result>(time: string, work: () => Promise<Result>) => {
    goOffline();
    vi.setSystemTime(yesterday(time));
    const result = await work();
    vi.useRealTimers();
    return result;
  };
  const id = await phone(async () => {
    const visit = await offlineAt('16:00:00', async () => {
      await startDutySession(me);
      return beginVisit({ ...me, customerId });
    });
    // Its first signal since comes today.
    goOnline(server().url);
    await sync();
    await offlineAt('17:00:00', () => endVisit({ ...me, visitId: visit.id, unproductiveReason: 'owner_absent' }));
    return visit.id;
  });
  await office(async () => {
    await sync();
    expect(await inferForgottenDutyForStore(storeId)).toBe(1);
    await sync();
    expect(await visits()).toMatchObject([{ status: 'ended', notes: 'Ended by inferred midnight end day.' }]);
  });
  await phone(sync);
  expect(server().store.get('agent_visits', id)).toMatchObject({
    ...{ ended_at: yesterday('17:00:00'), unproductive_reason: 'owner_absent' },
  });
});

it('ends no running day or visit for a look at the roster on a computer whose date is a day ahead', async () => {
  const phone = await openPhone('phone', rep);
  const office = await openPhone('office', owner);
  await phone(async () => {
    await startDutySession(me);
    await beginVisit({ ...me, customerId });
    await sync();
  });
  await office(async () => {
    await sync();
    // The server runs in this process and would go by the same date: nothing is sent meanwhile.
    vi.setSystemTime(Date.now() + 86_400_000);
    await inferForgottenDutyForStore(storeId);
    vi.useRealTimers();
    await sync();
  });
  await phone(async () => {
    await sync();
    expect(await readRows('SELECT checkout_at FROM agent_duty_sessions')).toEqual([{ checkout_at: null }]);
    expect(await visits()).toMatchObject([{ status: 'active' }]);
  });
});

it('lets nobody end or invent a colleague’s visit, and tells shops that they have none', async () => {
  const phone = await openPhone('phone', rep);
  const visit = await phone(async () => {
    await startDutySession(me);
    const begun = await beginVisit({ ...me, customerId });
    await sync();
    return begun;
  });
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'agent' }));
  const colleague = await signIn(server(), TINY.cashier, { deviceId: 'other' });
  const path = `/stores/${storeId}/agent-visits`;
  await expect(colleague.post(`${path}/${visit.id}/end`, {})).rejects.toMatchObject({ status: 403 });
  const push = (payload: object, id = visit.id) =>
    colleague.push({
      id: id + JSON.stringify(payload),
      entity_type: 'agent_visits',
      entity_id: id,
      operation: 'update',
      payload,
    });
  expect(await push({ status: 'ended', ended_at: new Date().toISOString() })).toMatchObject({
    code: 'PERMISSION_DENIED',
  });
  const midnight = nextStoreLocalMidnightIso(visit.started_at) ?? '';
  for (const end of [{ status: 'ended' }, { status: 'active', customer_id: 'other' }]) {
    expect(await push({ ...end, ended_at: midnight })).toMatchObject({ code: 'PERMISSION_DENIED' });
  }
  expect(await push({ agent_user_id: rep.id, status: 'active' }, 'new')).toMatchObject({ code: 'PERMISSION_DENIED' });
  expect(await colleague.get(path)).toMatchObject({ data: [] });
  await phone(() => endVisit({ ...me, visitId: visit.id, unproductiveReason: 'store_closed' }));
  server().store.change({}, (write) => write.put('stores', { id: storeId, target: ['b2c'] }));
  await expect(colleague.get(path)).rejects.toMatchObject({ body: { code: 'SALES_REPS_OUTLET_UNAVAILABLE' } });
});
