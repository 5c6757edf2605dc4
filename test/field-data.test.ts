import { expect, it } from 'vitest';
import { FIELD_TABLES } from '@/services/field/server-rows';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { signIn } from '../server/test-client';
import { TINY } from '../server/testing';
import { openTill } from './tills';

const { storeId, customerId, rep, products } = TINY;
const server = withOpenTill();
const TABLES = [...FIELD_TABLES, 'van_settlements', 'van_settlement_lines'];

const readFieldData = async () => {
  const tables = await Promise.all(TABLES.map(async (table) => [table, await readRows(`SELECT * FROM ${table}`)]));
  return Object.fromEntries(tables);
};

it('gives a new device the field work that others heard of by the feed, and a repaired one nothing that is gone', async () => {
  const early = await openTill(server(), 'early');
  const at = { store_id: storeId, agent_user_id: rep.id };
  server().store.change({}, (write) => {
    write.put('customer_service_covers', { id: 'cover', ...at, customer_id: customerId, rep_user_id: rep.id });
    write.put('agent_duty_sessions', { id: 'day', ...at, status: 'active' });
    write.put('agent_visits', { id: 'visit', ...at, customer_id: customerId, status: 'ended' });
    write.put('agent_visit_activities', { id: 'photo', ...at, visit_id: 'visit', payload: { shelf: 2 } });
    write.put('agent_routes', { id: 'route', ...at, weekday: 1 });
    write.put('agent_route_stops', { id: 'stop', route_id: 'route', customer_id: customerId, sequence: 1 });
    write.put('agent_targets', { id: 'goal', ...at, month_start: '2026-03-01', visits: 40 });
    write.put('outlet_product_sales_targets', { id: 'focus', store_id: storeId, product_id: products[0].id });
    write.put('van_settlements', { id: 'count', store_id: storeId, rep_user_id: rep.id, status: 'confirmed' });
    write.put('van_settlement_lines', { id: 'line', store_id: storeId, settlement_id: 'count', counted: 3 });
  });
  const heard = await early(async () => {
    await runSyncCycle('manual');
    return readFieldData();
  });
  expect(Object.values(heard).map((rows) => (rows as object[]).length)).toEqual(TABLES.map(() => 1));

  const late = await openTill(server(), 'late');
  expect(await late(readFieldData)).toEqual(heard);

  await late(async () => {
    const gone = { deleted_at: new Date().toISOString() };
    server().store.change({}, (write) => {
      write.put('agent_routes', { id: 'route', ...gone });
      write.put('agent_route_stops', { id: 'stop', ...gone });
    });
    await storeService.downloadAndBootstrapStore(storeId, { force: true, skipCatchUp: true, skipPreSync: true });
    expect(await readFieldData()).toMatchObject({ agent_routes: [], agent_route_stops: [], agent_visits: [{}] });
  });
});

it('takes a rep’s count of the van, lets a second one replace it, and keeps a closed one', async () => {
  const owner = await signIn(server(), TINY.owner);
  const role = { role: 'agent', pack_ids: [], field_stock: { action: 'create' } };
  await owner.patch(`/stores/${storeId}/staff/${rep.memberId}/role`, role);
  const client = await signIn(server(), rep, { deviceId: 'van' });
  await client.post(`/stores/${storeId}/agent-bags/me/loadout`, {
    items: [{ product_id: products[0].id, quantity: 5 }],
  });
  let sent = 0;
  const count = (counted: Record<string, number>) => {
    sent += 1;
    const figures = { cash_counted_cents: 200, counted_by_product: counted, count_cutoff: new Date().toISOString() };
    const payload = { id: 'count', rep_user_id: rep.id, mode: 'keep', ...figures };
    return { id: `q${sent}`, entity_type: 'van_settlements', entity_id: 'count', operation: 'create', payload };
  };
  const lines = () =>
    server()
      .store.ofOutlet('van_settlement_lines', storeId)
      .filter((line) => !line.deleted_at);

  await client.push(count({ [products[0].id]: 5, [products[1].id]: 1 }));
  const second = await client.push(count({ [products[0].id]: 4 }));
  expect(second).toMatchObject({ success: true, row: { status: 'pending_review', cash_variance_cents: 200 } });
  expect(lines()).toMatchObject([{ product_id: products[0].id, expected: 5, counted: 4, variance: -1 }]);

  const cashier = await signIn(server(), TINY.cashier, { deviceId: 'till' });
  expect(await cashier.push(count({}))).toMatchObject({ code: 'PERMISSION_DENIED' });
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'agent' }));
  const [van] = server().store.having('van_settlements', 'rep_user_id', rep.id);
  const own = count({});
  const ofColleague = { ...own.payload, id: 'other', rep_user_id: TINY.cashier.id, location_id: van?.location_id };
  const foreign = { ...own, entity_id: 'other', payload: ofColleague };
  expect(await cashier.push(foreign)).toMatchObject({ success: true, row: { status: 'superseded' } });

  // The rep has handed in the same cash at the end of the shift: it isn't counted twice.
  const shift = { store_id: storeId, seller_user_id: rep.id, period_end: new Date().toISOString() };
  server().store.change({}, (write) => write.put('cash_ups', { id: 'shift', ...shift, cash_counted_cents: 200 }));
  await owner.post(`/stores/${storeId}/van-counts/count/approve`, {});
  expect(server().store.ofOutlet('cash_ups', storeId)).toHaveLength(1);
  expect(await client.push(count({}))).toMatchObject({ success: true, row: { status: 'confirmed' } });
  expect(lines().filter((line) => line.settlement_id === 'count')).toHaveLength(1);
});
