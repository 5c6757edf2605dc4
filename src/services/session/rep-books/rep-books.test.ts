/*
 * Checks covers, transfers and the manager's book together, with a test server behind the local
 * database. Before each test the store gets a second rep and five shops that belong to the first
 * one, and is then downloaded. The tests change shops in batches or insert rows themselves, then
 * compare what the different lists say about the same customers.
 */
import { beforeEach, expect, it } from 'vitest';
import { newId } from '@/lib/ids';
import { destinationOptions, routesLeftLine } from '@/lib/rep-books/assignment';
import { customerService } from '@/services/customers';
import { listOpenCoversForCustomer } from '@/services/customers/book';
import { giveJob } from '@/services/receivables/testing';
import { staffService } from '@/services/session/staff';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { localDataEvents } from '@/stores/local-data-events';
import { joinTeam } from '../../../../server/books/outlets';
import { addUser } from '../../../../server/demo/people';
import { Random } from '../../../../server/demo/random';
import { TINY } from '../../../../server/testing';
import {
  applyAssignmentCovers,
  applyAssignmentTransfers,
  endAssignmentCover,
  listAssignmentCovers,
  listAssignmentCustomers,
  listAssignmentHistory,
  listAssignmentReps,
  listRoutesLeft,
  NO_LIMIT,
} from './assignment';
import { listManagerRepBook } from './manager-book';

const { storeId, rep } = TINY;
/**
 * In alphabetical order, so that lists sorted by name match the positions: `slice(0, 3)` is Adom,
 * Blessed and Corner.
 */
const SHOPS = ['Adom', 'Blessed', 'Corner', 'Diamond', 'Evergreen'];
const server = withSignedInCashier();
/**
 * Filled anew before each test, so read it inside a test and not while the file loads.
 */
let otherRepId = '';
let shopIds: string[] = [];

beforeEach(async () => {
  giveJob(server(), 'manager');
  shopIds = SHOPS.map(newId);
  server().store.change({}, (write) => {
    const random = new Random(1);
    otherRepId = addUser(
      write,
      random,
      { name: 'Mansa Appiah', phone: '+233240000044', passcode: '223606' },
      'agent',
    ).id;
    joinTeam(write, { storeId, userId: otherRepId, role: 'agent', invitedBy: TINY.owner.id }, random.id);
    // None is the default customer, which `IN_BOOKS` would leave out, and none has an institution,
    // so each is listed under its own name.
    SHOPS.forEach((name, at) => {
      const of = { store_id: storeId, is_active: true, is_default: false, party_type: 'business' };
      write.put('customers', { id: shopIds[at], ...of, name, town: 'Osu', primary_owner_id: rep.id });
    });
  });
  // Has to follow the change on the server, since the lists read the local database and would
  // otherwise lack the new rep and the shops.
  await storeService.downloadAndBootstrapStore(storeId);
});

/** What each screen shows of the five shops. */
async function readDesk() {
  const namesOf = async (viewerUserId: string) =>
    (await customerService.getCustomersByStore({ store_id: storeId, ownerBook: 'book', viewerUserId })).customers.map(
      ({ name }) => name,
    );
  // The store also has a customer of its own, so rows outside `shopIds` are dropped below. A shop
  // without a cover prints the word null for its cover rep.
  const { rows } = await listManagerRepBook({ storeId });
  // Customers and reps are read ahead of the history because it takes both as input.
  const customers = await listAssignmentCustomers({ storeId, source: { kind: 'all' }, limit: NO_LIMIT });
  const reps = await listAssignmentReps(storeId);
  const history = await listAssignmentHistory({ storeId, customers, reps });
  return {
    esi: await namesOf(rep.id),
    mansa: await namesOf(otherRepId),
    book: rows.flatMap(({ id, name, ownerName, coverRepName }) =>
      shopIds.includes(id) ? `${name}: ${ownerName}, ${coverRepName}` : [],
    ),
    reps: reps.map(({ displayName, bookCount, coveringCount, onLeave }) => [
      displayName,
      bookCount,
      coveringCount,
      onLeave,
    ]),
    history: history
      .map(({ customerName, fromName, toName, reason }) => [customerName, fromName, toName, reason])
      .sort(),
    covers: (await Promise.all(shopIds.map((id) => listOpenCoversForCustomer(storeId, id)))).flat().length,
  };
}

it('covers three customers and gives two away, and every list agrees, on a new device too', async () => {
  const events: string[] = [];
  // Collects the reason of each event to show that a batch announces itself once, however many
  // customers it touches.
  const stop = localDataEvents.subscribe(({ reason }) => events.push(String(reason)));
  const covered = {
    storeId,
    customerIds: shopIds.slice(0, 3),
    repUserId: otherRepId,
    reason: 'Annual Leave · 2 Weeks',
  };
  expect(await applyAssignmentCovers(covered)).toEqual({ ok: 3, failed: 0, lastError: null });
  const given = { storeId, customerIds: shopIds.slice(3), toOwnerId: otherRepId, reason: 'Territory Rebalance' };
  expect(await applyAssignmentTransfers(given)).toEqual({ ok: 2, failed: 0, lastError: null });
  // Unsubscribed before the desk is read and the store downloaded again, so only the two batches
  // are compared.
  stop();
  expect(events).toEqual(['cover-create', 'transfer-ownership']);

  const here = await readDesk();
  // A cover leaves ownership alone. Esi starts with five shops and gives away two, so she keeps
  // three; Mansa sees those three as cover and owns two, which makes all five. The history holds
  // just the two transfers.
  expect(here).toEqual({
    esi: ['Adom', 'Blessed', 'Corner'],
    mansa: SHOPS,
    book: [
      'Adom: Esi Quaye, Mansa Appiah',
      'Blessed: Esi Quaye, Mansa Appiah',
      'Corner: Esi Quaye, Mansa Appiah',
      'Diamond: Mansa Appiah, null',
      'Evergreen: Mansa Appiah, null',
    ],
    reps: [
      ['Esi Quaye', 3, 0, true],
      ['Mansa Appiah', 2, 3, false],
    ],
    history: [
      ['Diamond', 'Esi Quaye', 'Mansa Appiah', 'Territory Rebalance'],
      ['Evergreen', 'Esi Quaye', 'Mansa Appiah', 'Territory Rebalance'],
    ],
    covers: 3,
  });
  // Downloads the store once more and expects the same desk, so the result must not depend on what
  // only this device knew.
  await storeService.downloadAndBootstrapStore(storeId);
  expect(await readDesk()).toEqual(here);
});

it('hands on the customers of a rep who was suspended, and gives that rep none', async () => {
  const { store } = server();
  // Suspending takes the id of the membership row, not of the user, so the row is looked up first.
  const [member] = store.having('store_members', 'user_id', rep.id);
  await staffService.suspendMember(storeId, String(member?.id));
  const reps = await listAssignmentReps(storeId);
  // Esi is no longer among the sales reps and is listed solely because she still owns five
  // customers.
  expect(reps).toMatchObject([
    { displayName: 'Mansa Appiah', bookCount: 0 },
    { displayName: 'Esi Quaye', bookCount: 5, hasLeft: true },
  ]);
  // Two people are listed but one may receive customers, since Esi has left.
  expect(destinationOptions({ source: { kind: 'all' }, reps, mode: 'temp' })).toHaveLength(1);
  expect((await listManagerRepBook({ storeId })).chips.map(({ label }) => label)).toContain('Esi');
  const given = { storeId, customerIds: shopIds, toOwnerId: otherRepId };
  // Puts the first shop on a Monday route of Esi's, yet no day is expected back, as she is
  // suspended by now.
  await insertRow('agent_routes', { id: 'mon', store_id: storeId, agent_user_id: rep.id, weekday: 1 });
  await insertRow('agent_route_stops', { id: 'mon', route_id: 'mon', customer_id: shopIds[0] ?? '' });
  expect(await listRoutesLeft({ ...given, today: '2026-03-02' })).toEqual([]);
  expect(await applyAssignmentTransfers(given)).toMatchObject({ ok: 5 });
  // With her last customer gone, Esi drops out of the list altogether.
  const left = await listAssignmentReps(storeId);
  expect(left).toMatchObject([{ displayName: 'Mansa Appiah', bookCount: 5 }]);
  const customers = await listAssignmentCustomers({ storeId, source: { kind: 'all' }, limit: NO_LIMIT });
  // `left` holds only Mansa, so the history must find Esi's name without the help of the reps it
  // is given.
  const [move] = await listAssignmentHistory({ storeId, customers, reps: left });
  expect(move).toMatchObject({ fromName: 'Esi Quaye', toName: 'Mansa Appiah' });
});

it('names the days on which the old rep is still sent to a shop that goes to somebody else', async () => {
  // Makes a route whose single stop is the first shop; route and stop can share an id because they
  // live in different tables.
  const route = async (id: string, day: object, agent_user_id = rep.id) => {
    await insertRow('agent_routes', { id, store_id: storeId, agent_user_id, ...day });
    await insertRow('agent_route_stops', { id, route_id: id, customer_id: shopIds[0] ?? '' });
  };
  // With 2 March as today, the weekly Tuesday and 9 March count. The day before today is over, and
  // the Friday route belongs to the rep who receives the shop.
  await route('tue', { weekday: 2 });
  await route('past', { route_date: '2026-03-01' });
  await route('next', { route_date: '2026-03-09' });
  await route('own', { weekday: 5 }, otherRepId);
  const move = { storeId, toOwnerId: otherRepId, today: '2026-03-02' };
  // Leaves out the first shop, the only one on a route, so nothing remains to report.
  expect(await listRoutesLeft({ ...move, customerIds: shopIds.slice(1) })).toEqual([]);
  expect(routesLeftLine(await listRoutesLeft({ ...move, customerIds: shopIds }))).toBe(
    'Still on Esi Quaye’s route (Tue, 09 Mar 2026). Take them off in the field plan.',
  );
});

it('goes on after a refusal, stops when asked to, and ends a cover', async () => {
  const [first = '', second = '', third = ''] = shopIds;
  const cover = { storeId, repUserId: otherRepId };
  // Covers the second shop in advance so that the batch of three meets a refusal in the middle:
  // the first and third succeed, giving two done and one failed.
  await applyAssignmentCovers({ ...cover, customerIds: [second] });
  expect(await applyAssignmentCovers({ ...cover, customerIds: [first, second, third] })).toEqual({
    ok: 2,
    failed: 1,
    lastError: 'That Sales Rep already has an open cover on this customer.',
  });
  const stopping = new AbortController();
  // Aborts at the first report of progress. One transfer is done, and the four that were not tried
  // count neither as done nor as failed.
  const onProgress = () => stopping.abort();
  const away = { storeId, toOwnerId: null, customerIds: shopIds, onProgress, signal: stopping.signal };
  expect(await applyAssignmentTransfers(away)).toMatchObject({ ok: 1, failed: 0 });
  // Adom had a cover as well, but its move to the pool took it off this list.
  const covers = await listAssignmentCovers(storeId);
  expect(covers.map(({ customerName }) => customerName)).toEqual(['Blessed', 'Corner']);
  await endAssignmentCover({ storeId, customerId: second, coverId: covers[0]?.coverId ?? '' });
  expect(await listAssignmentCovers(storeId)).toHaveLength(1);
});

it('pages through the book, and finds customers by whose they are', async () => {
  const more = { store_id: storeId, is_active: 1, is_default: 0 };
  await insertRow('institutions', { id: 'school', store_id: storeId, name: 'Ridge School' });
  // Both customers point to the school, but only the one of type institution takes its name. Zoe
  // is a person and keeps her own.
  await insertRow('customers', { ...more, id: 'i', name: 'Zed', party_type: 'institution', institution_id: 'school' });
  await insertRow('customers', { ...more, id: 'p', name: 'Zoe', party_type: 'person', institution_id: 'school' });
  // Deleted, so it must not add to the total.
  await insertRow('customers', { ...more, id: 'gone', name: 'Abla', deleted_at: '2025-01-01' });
  // Two open covers on one customer: the later start wins, so Mansa is shown and not Esi.
  for (const [id, starts_at, rep_user_id] of [
    ['old', '2025-01-01', rep.id],
    ['new', '2025-02-01', otherRepId],
  ] as const) {
    await insertRow('customer_service_covers', { id, store_id: storeId, customer_id: 'i', rep_user_id, starts_at });
  }

  // The five shops, Zed, Zoe and the store's own customer make 8. Offset 4 with four rows reaches
  // the end.
  const page = await listManagerRepBook({ storeId, limit: 4, offset: 4 });
  expect(page).toMatchObject({ totalCount: 8, hasMore: false });
  expect(page.rows.at(-1)).toMatchObject({ name: 'Zoe', ownerName: 'Store pool', coverRepName: null });
  // The word occurs only in the institution's name. The customer stored as Zed is found through it
  // and listed as Ridge School.
  const found = await listManagerRepBook({ storeId, query: 'ridge', filter: { kind: 'pool' } });
  expect(found.rows).toMatchObject([{ id: 'i', name: 'Ridge School', coverRepName: 'Mansa Appiah' }]);
  // The chips still offer both reps although the search matches a single customer in the pool.
  expect(found.chips.map(({ label }) => label)).toEqual(['All', 'Esi', 'Mansa', 'Store pool']);
  expect((await listManagerRepBook({ storeId, query: '024 000 0099' })).rows).toMatchObject([{ id: TINY.customerId }]);
});
