/*
 * These tests drive the fiscal routes over HTTP as an owner or a cashier and read the result back
 * from the event list of a sale, the inbox and the store. Before each test a new server is started
 * and e-VAT is switched on, so the sales made after that get documents. Stamping runs apart from
 * the request, which is why a test awaits allAnswered before it expects a stamp. Where an answer
 * has to go wrong, the test queues that outcome with the fiscal service before it sells.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { allAnswered, sell, switchEvatOn } from '../../fiscal/testing';
import { type Answer, signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const FISCAL = `/stores/${TINY.storeId}/fiscal`;
let server: TestServer;
let owner: TestClient;

beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner);
  switchEvatOn(server);
});
afterEach(() => server.stop());

const eventsOf = async (saleId: string): Promise<Answer[]> => (await owner.get(`${FISCAL}/sales/${saleId}`)).events;
const inbox = (query = '') => owner.get(`${FISCAL}/inbox${query}`);

it('stamps a sale, its return, a credit note and its void once each, and the books end at nothing', async () => {
  const saleId = sell(server);
  sell(server, { metadata: { type: 'account_collect' } });
  const note = (amount_cents: number) => owner.post(`${FISCAL}/credit-notes`, { sale_id: saleId, amount_cents });
  // The invoice is still waiting for its stamp here, and a credit note needs a stamped one, hence
  // the 409.
  await expect(note(500)).rejects.toMatchObject({ status: 409 });
  sell(server, { total_cents: -1500, metadata: { type: 'return', originalTransactionId: saleId } });
  await allAnswered(server);
  // Of 4500 the return took 1500, so 3000 is left. A note for exactly that would cover the whole
  // rest and is refused, while 500 passes.
  await expect(note(3000)).rejects.toMatchObject({ body: { code: 'VOID_WHOLE_SALE_FORBIDDEN' } });
  await expect(note(-1)).rejects.toMatchObject({ status: 400 });
  await note(500);
  // The void stands between two edits of the notes. A document made for every change of the row,
  // instead of for the void alone, would show up as an extra line below.
  for (const change of [{ notes: 'Changed' }, { payment_status: 'voided' }, { notes: 'Changed again' }]) {
    server.store.change({}, (write) => write.put('transactions', { id: saleId, ...change }));
  }
  await allAnswered(server);

  // The route answers newest first. The void refunds what was left: 4500 - 1500 - 500 = 2500,
  // which brings the stamped total to nothing.
  expect((await eventsOf(saleId)).map((event) => `${event.doc_type} ${event.amount_cents} ${event.status}`)).toEqual([
    'refund 2500 stamped',
    'credit_note 500 stamped',
    'refund 1500 stamped',
    'sale 4500 stamped',
  ]);
  expect(await inbox()).toMatchObject({
    needs_you: [],
    tax_picture: { collected_cents: 4500, net_collected_cents: 0, stamped_cents: 0, unstamped_cents: 0 },
  });
});

it('lists what was refused, lost or is slow, until somebody has seen to it', async () => {
  // The sales use up these outcomes in order: the first is refused, the second loses its answer,
  // the third stays under way.
  server.services.fiscal.next({ kind: 'refuse' }, { kind: 'answer-lost' }, { kind: 'delay', ms: 60_000 });
  const sales = [sell(server), sell(server), sell(server)];
  await vi.waitFor(async () => expect((await inbox()).in_flight).toMatchObject([{ status: 'sent' }]));
  // With zero hours the document still under way counts as stale at once, so all three ask for
  // attention.
  const stuck = await inbox('?sinceHours=0');
  expect(stuck.needs_you.map((event: Answer) => event.needs_you_reason).sort()).toEqual([
    'callback_needed',
    'failed',
    'stale',
  ]);
  // Three sales of 4500 each, none of them stamped.
  expect(stuck.tax_picture.unstamped_cents).toBe(13_500);
  const off = owner.put(`${FISCAL}/credentials`, { enabled: false, mode: 'simulator' });
  await expect(off).rejects.toMatchObject({ body: { code: 'FISCAL_PENDING_EVENTS', pending: 3 } });

  const ids = await Promise.all(sales.map(async (saleId) => (await eventsOf(saleId))[0].id));
  // The index pairs each step with its sale: the refused one is queued again, the lost and the
  // slow one take the callback.
  for (const [at, step] of ['retry', 'callback', 'callback'].entries()) {
    await owner.post(`${FISCAL}/events/${ids[at]}/${step}`);
  }
  await allAnswered(server);
  await owner.post(`${FISCAL}/events/${ids[0]}/reprint-done`);
  // A retry of a stamped event answers with the event unchanged, so it is not queued a second
  // time.
  expect((await owner.post(`${FISCAL}/events/${ids[0]}/retry`)).event.status).toBe('stamped');
  expect(await inbox()).toMatchObject({
    needs_you: [{ id: ids[1], needs_you_reason: 'reprint_needed' }],
    tax_picture: { unstamped_cents: 0 },
  });
});

it('keeps the key to itself, and tells the devices the mode', async () => {
  const save = (fields: object) => owner.put(`${FISCAL}/credentials`, { enabled: true, mode: 'sandbox', ...fields });
  const settings = () => server.store.get('store_settings', TINY.storeId)?.tax_configuration;
  const sample = await owner.get(`${FISCAL}/credentials/sandbox-sample?mode=sandbox`);
  await expect(save({})).rejects.toThrow('Sandbox and live need');
  await expect(save({ ...sample, mode: 'live' })).rejects.toMatchObject({ status: 400 });
  // A wrong key can be saved; it is the test call that reports it.
  await save({ ...sample, security_key: 'wrong' });
  expect((await owner.post(`${FISCAL}/credentials/test`)).test.status).toBe('failed');

  const answers = [await save(sample), await owner.post(`${FISCAL}/credentials/test`)];
  expect(answers[1]).toMatchObject({ test: { ok: true }, credentials: { has_key: true } });
  expect(settings()).toMatchObject({ fiscal_mode: 'sandbox', fiscal_seller: { tin: sample.tin } });
  // The whole feed is turned into one text, so the key would be found in any row and at any depth.
  const feed = server.store.changesAfter(server.store.feedStart, TINY.storeId, 1000).map(({ row }) => row);
  expect(JSON.stringify([answers, feed])).not.toContain(sample.security_key);

  // No key is sent with this save: the stored one is kept, so the settings still validate.
  await save({ enabled: false });
  expect(settings()).not.toHaveProperty('fiscal_mode');
  expect(await eventsOf(sell(server))).toEqual([]);
});

it('lets a cashier read the stamp of a sale, and nothing more', async () => {
  const saleId = sell(server);
  const cashier = await signIn(server, TINY.cashier);
  const [{ id }] = (await cashier.get(`${FISCAL}/sales/${saleId}`)).events;
  // The calls are wrapped in functions so that each request starts when the loop reaches it, with
  // its rejection already awaited.
  const calls = [
    () => cashier.get(`${FISCAL}/inbox`),
    () => cashier.get(`${FISCAL}/credentials/sandbox-sample?mode=sandbox`),
    () => cashier.put(`${FISCAL}/credentials`, { enabled: false, mode: 'simulator', confirm_disable: true }),
    () => cashier.post(`${FISCAL}/credit-notes`, { sale_id: saleId, amount_cents: 1 }),
    ...['retry', 'callback', 'reprint-done'].map((step) => () => cashier.post(`${FISCAL}/events/${id}/${step}`)),
  ];
  for (const call of calls) await expect(call()).rejects.toMatchObject({ status: 403 });
});

it('gives an order that stands again a new invoice, once its first was refunded', async () => {
  const saleId = sell(server);
  // Waiting before each change lets the earlier document be stamped first. Cancelling adds the
  // refund, the first 'completed' a second invoice, and the repeated 'completed' adds nothing.
  for (const payment_status of ['cancelled', 'completed', 'completed']) {
    await allAnswered(server);
    server.store.change({}, (write) => write.put('transactions', { id: saleId, payment_status }));
  }
  await allAnswered(server);
  const events = (await eventsOf(saleId)).map((event) => `${event.doc_type} ${event.amount_cents} ${event.status}`);
  expect(events.sort()).toEqual(['refund 4500 stamped', 'sale 4500 stamped', 'sale 4500 stamped']);
});
