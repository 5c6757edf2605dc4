/*
 * Drives the reconciliation routes through signed-in clients and checks what the report and its
 * reviews show to different people. A new server starts before each test and stops after it, so no
 * test sees another's records. Tests write rows straight into the server's store and then read the
 * report over HTTP, which is how one record can be made to disagree with another. The last test
 * calls the report function directly, because it has to act between its steps.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { daysAsked, reconcile } from '../../books/money/reconciliation';
import { moveStock } from '../../books/stock/stock';
import { signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, rep, cashier } = TINY;
const path = `/stores/${storeId}/reconciliation`;

let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
});
afterEach(() => server.stop());

/**
 * Expected cash is 5000 on both sides, so the variance passed in is the one thing left to explain.
 * Calling it again with the same id changes that count instead of adding a second one.
 */
const count = (id: string, seller_user_id: string, cash_variance_cents: number) =>
  server.store.change({}, (write) =>
    write.put('cash_ups', {
      ...{ id, store_id: storeId, seller_user_id, cash_variance_cents, cash_expected_cents: 5000 },
      ...{ server_expected_cents: 5000, period_end: new Date().toISOString() },
    }),
  );
/**
 * Asks as the owner unless told otherwise, and drops issues of other areas, so that stock or
 * customer findings cannot upset the numbers compared below.
 */
const money = async (client = owner, query = '') =>
  (await client.get(`${path}${query}`)).issues.filter((issue: { area: string }) => issue.area === 'money');

it('writes a review once however often it is sent, and says when its own records moved on', async () => {
  count('a', cashier.id, -2000);
  const { revision, canReview } = await owner.get(path);
  expect(canReview).toBe(true);
  const [issue] = await money();
  // Arrives after the revision was read. The review of the first count must still be accepted, and
  // must not be marked as changed by a record that is not its own.
  count('b', cashier.id, -100);
  expect(issue).toMatchObject({ kind: 'difference', difference: -2000 });
  const review = { issueKey: issue.key, status: 'explained', reason: 'Change for the market woman', references: [] };
  // Both rounds send the request id "one", as a client does when the first answer got lost. The
  // second has to find the stored review and write nothing.
  for (let tries = 0; tries < 2; tries++)
    await owner.post(`${path}/reviews`, { requestId: 'one', revision, ...review });
  expect(server.store.all('reconciliation_reviews')).toHaveLength(1);
  expect((await money())[0].review).toMatchObject({ status: 'explained', changed: false });

  // Now the reviewed count itself moves from -2000 to -3000. The review keeps its status and is
  // flagged, since the evidence stored with it no longer matches.
  count('a', cashier.id, -3000);
  expect((await money())[0].review).toMatchObject({ status: 'explained', changed: true });
  expect((await owner.get(path)).changedSinceReview).toBe(true);
});

it('tells a sales rep only of their own work, whoever they ask for', async () => {
  count('theirs', cashier.id, -2000);
  count('own', rep.id, -500);
  const asRep = await signIn(server, rep, { storeId });
  // The second query names the cashier. The rep still gets -500 and not -2000, because the route
  // puts the rep's own id in place of the one asked for.
  for (const query of ['', `?repId=${cashier.id}`])
    expect((await money(asRep, query)).map((issue: { difference: number }) => issue.difference)).toEqual([-500]);
  expect(await money(owner, `?repId=${rep.id}`)).toHaveLength(1);
  expect(await money()).toHaveLength(2);
  const asCashier = await signIn(server, cashier, { storeId });
  await expect(asCashier.get(path)).rejects.toMatchObject({ status: 403 });
  // The body is empty, yet the answer is 403 and not a complaint about missing fields: the right
  // is checked before the body is read.
  await expect(asRep.post(`${path}/reviews`, {})).rejects.toMatchObject({ status: 403 });
});

it('finds stock without a history, payments without a date, sales that never came and cash that nobody counted', async () => {
  const at = new Date().toISOString();
  const [product] = TINY.products;
  const place = server.store.all('inventory_locations').find(({ code }) => code === 'floor')?.id;
  const ledger = { store_id: storeId, customer_id: TINY.customerId, recorded_by: cashier.id, type: 'payment' };
  server.store.change({}, (write) => {
    const stock = { store_id: storeId, product_id: product.id, location_id: place };
    // A product without a balance row on the floor counts as zero, so the rise below is 3 in
    // either case.
    const before = Number(
      server.store.get('inventory_balances', `${storeId}:${product.id}:${place}`)?.quantity_base ?? 0,
    );
    // Raises the balance without writing a movement for it. The history then explains 3 less than
    // what is held, and that is the difference expected below.
    write.put('inventory_balances', { ...stock, quantity_base: before + 3 });
    write.put('credit_transactions', { ...ledger, id: 'undated', amount_cents: -500, created_at: null });
    write.put('credit_transactions', {
      ...ledger,
      id: 'lost',
      amount_cents: -700,
      created_at: at,
      transaction_id: 'gone',
    });
  });
  // Reduces issues to pairs of title and difference, which arrayContaining can match whatever else
  // the report holds.
  const found = async (client = owner) =>
    (await client.get(path)).issues.map(({ title, difference }: Record<string, unknown>) => [title, difference]);
  // The difference is null where a finding is about a gap in the records and not about an amount.
  const missing = ['A saved reference has no matching sale', null];
  const custody = ['Cash custody is not fully documented', null];
  const issues = await found();
  expect(issues).toEqual(
    expect.arrayContaining([
      ['Stock movement history is incomplete', 3],
      ['Payment timing is incomplete', null],
      missing,
      custody,
    ]),
  );

  count('a', cashier.id, -2000);
  const { revision } = await owner.get(path);
  const review = { issueKey: 'cash:a', status: 'explained', reason: 'Paid out', references: ['#ABC123'] };
  await owner.post(`${path}/reviews`, { requestId: 'one', revision, ...review });
  // One comes from the payment that points to the sale "gone", the other from the review's
  // reference, which matches no sale either.
  expect((await found()).filter(([title]: [string]) => title === missing[0])).toHaveLength(2);
  // The later review of the same issue takes the place of the first one. It has no references, so
  // the payment's finding is the one that remains.
  await owner.post(`${path}/reviews`, { requestId: 'two', revision, ...review, references: [] });
  expect((await found()).filter(([title]: [string]) => title === missing[0])).toHaveLength(1);
});

it('asks for a count only of what lies here for 30 days, and was neither opened nor counted since', async () => {
  const [cocoa] = TINY.products;
  // Sets the floor balance outright and writes no movement, so the quantity can be switched
  // between nothing and something on its own.
  const hold = (quantity_base: number) =>
    server.store.change({}, (write) =>
      write.put('inventory_balances', {
        ...{ store_id: storeId, product_id: cocoa.id, location_id: TINY.floorId, quantity_base },
      }),
    );
  const opening = server.store.get('inventory_adjustments', cocoa.openingId);
  // Copies the opening under another id, dated back by so many days of 86,400,000 milliseconds
  // each.
  const openedAgo = (id: string, days: number) => {
    const created_at = new Date(Date.now() - days * 86_400_000).toISOString();
    server.store.change({}, (write) => write.put('inventory_adjustments', { ...opening, id, created_at }));
  };
  // Gives the link to the count screen, or undefined when no count is asked for.
  const asked = async () =>
    (await owner.get(path)).issues.find(({ title }: { title: string }) => title === 'Physical stock not checked')?.href;
  server.store.change({}, (write) => {
    write.put('sales', { id: 'sale', store_id: storeId, placed_at: new Date().toISOString() });
    write.put('sale_items', { id: 'line', sale_id: 'sale', product_id: cocoa.id });
  });
  expect(await asked()).toBeUndefined();
  // Turns the existing opening into a delivery, so that it no longer stands for stock that was
  // looked at. The copies made below are then the openings that matter.
  const delivery = { id: cocoa.openingId, reference_type: 'consignment', reason: 'Delivery' };
  server.store.change({}, (write) => write.put('inventory_adjustments', delivery));
  openedAgo('first', 40);
  // The opening is 40 days old by now, but with a balance of zero there is nothing to count.
  hold(0);
  expect(await asked()).toBeUndefined();
  hold(24);
  expect(await asked()).toContain(`/count?productId=${cocoa.id}&`);
  // An opening of yesterday outweighs the one of 40 days ago, although the 24 still lie there.
  openedAgo('again', 1);
  expect(await asked()).toBeUndefined();
});

it('shows no kind of evidence to whoever may not see it elsewhere', async () => {
  // Gives the report some cash evidence to hide. Without it the empty list at the end would prove
  // nothing.
  count('a', cashier.id, -2000);
  server.store.change({}, (write) =>
    write.put('store_members', { id: cashier.memberId, role: 'storekeeper', pack_rights: ['agents:manage'] }),
  );
  // The right to manage agents lets this member ask for somebody else's work, but it does not open
  // the money evidence, which needs rights of its own.
  const report = await (await signIn(server, cashier, { storeId })).get(`${path}?repId=${rep.id}`);
  expect(report.scope).toMatch(/^Stock, sales and phones of /);
  expect(report.records).not.toHaveProperty('money');
  const whole = await (await signIn(server, cashier, { storeId })).get(path);
  expect(whole.issues.filter(({ area }: { area: string }) => ['money', 'customers'].includes(area))).toEqual([]);
});

it('misses nothing in the stock’s history because of what is sold while it looks', async () => {
  const { store } = server;
  const outlet = store.get('stores', storeId);
  if (!outlet) throw new Error('There is no outlet.');
  const productId = TINY.products[0].id;
  // A fresh id per call makes each sale a movement of its own.
  const sell = async () => {
    const sale = { id: randomUUID(), storeId, productId, type: 'sale', change: -1, at: new Date().toISOString() };
    store.change({}, (write) => moveStock(write, store, sale));
  };
  // The sale takes the place of the pause that the route passes in, so stock moves whenever the
  // report lets others have a turn. Balances and movements read on different sides of a pause
  // would disagree and raise the finding.
  const { issues } = await reconcile(store, outlet, daysAsked(store, outlet, null), sell);
  expect(issues.map(({ title }) => title)).not.toContain('Stock movement history is incomplete');
});
