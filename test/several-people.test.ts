/*
 * Lets different people work on one device in turn and checks what becomes of their unsent changes
 * when somebody else syncs, loses a role, gains one or edits the same record. Changes are made
 * through the ordinary services and wait in the local sync_queue; a sync cycle then sends them to
 * the test server. The usual path is takeOver, some work, perhaps a change at the server or
 * through an office client, and then expectAllSent. Results are read from the server's store with
 * stored, or from the device with readRow. Each test starts from a newly downloaded outlet.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { newId } from '@/lib/ids';
import { verifyOfflinePasscode } from '@/services/access/offline-passcode';
import { setOutletBasePrice } from '@/services/catalog/outlet-price';
import { productService } from '@/services/catalog/product-service';
import { createCategory, updateCategory } from '@/services/catalog/shelf-labels';
import { saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { createCustomer } from '@/services/customers/create';
import { updateCustomer } from '@/services/customers/update';
import { beginVisit, checkoutDutySession, getActiveVisit, startDutySession } from '@/services/field';
import { writeLocally } from '@/services/local-write';
import { recordCreditTransaction } from '@/services/receivables/ledger';
import { settleOutstandingSalePayment } from '@/services/sales/collect';
import { cocoaFor, sell } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale, verifyUndoApprovalPin } from '@/services/sales/undo';
import { createProduct } from '@/services/stock/new-product';
import '@/services/session';
import { saveOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import { followPasscodes } from '@/services/session/staff/follow-passcodes';
import { withSignedInCashier } from '@/services/session/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { flushOutboundBeforeBootstrap } from '@/services/sync/background-sync/recovery/flush';
import { syncService } from '@/services/sync/outbox';
import { refreshCreditFromServer } from '@/services/sync/server-refresh';
import { storeService } from '@/services/sync/store';
import { postCredit } from '../server/books/money/credit';
import { signIn, type TestClient } from '../server/test-client';
import { TINY } from '../server/testing';
import { goOffline, goOnline } from './offline';
import { type Person, takeOver as takeOverTill } from './take-over';
import { touched } from './touched';

const { storeId, customerId, cashier, owner, rep, products } = TINY;
const PRODUCT = products[0].id;
const server = withSignedInCashier();
const stored = (table: string, id: string) => server().store.get(table, id);

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // The downloaded outlet gives the device its products, customers and staff, which the tests then
  // edit and sell from.
  await storeService.downloadAndBootstrapStore(storeId);
});

/**
 * The token is what the person's queued changes are sent with. Tests hand in one such as 'lost' to
 * keep that person's changes waiting while others go on working.
 */
const takeOver = (person: Person, authorToken?: string) => takeOverTill(server(), person, authorToken);

/**
 * Goes online by itself, so callers may still be offline. The second cycle gives rows that the
 * first one left another go. Whatever remains fails the expectation, and tests that want something
 * to stay waiting expect this function to reject.
 */
async function expectAllSent() {
  goOnline(server().url);
  for (let cycle = 0; cycle < 2; cycle += 1) await runSyncCycle('manual');
  expect(await readRows("SELECT entity_type, last_error FROM sync_queue WHERE sync_status <> 'synced'")).toEqual([]);
}

it('a manager’s new passcode approves at the till after its next sync, and the old one no more', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: rep.memberId, role: 'manager' }));
  // Brings the new role to the till before the passcode changes, so that what follows depends on
  // the passcode alone.
  await runSyncCycle('manual');
  // Following has to start before the change is synced, as it is what fetches the new passcode. It
  // works beside the sync cycle, so the test waits for version 2 and does not count on it being
  // there when the cycle returns.
  const stop = followPasscodes();
  const office = await signIn(server(), rep);
  await office.patch('/auth/change-passcode', { currentPasscode: rep.passcode, newPasscode: '862413' });
  await runSyncCycle('manual');
  await vi.waitFor(async () =>
    expect(await readRow('user_passcodes', `user_id = '${rep.id}'`)).toMatchObject({ version: 2 }),
  );
  stop();
  const esi = { memberId: rep.memberId, userId: rep.id, role: 'manager', label: 'Esi' };
  const approve = (passcode: string) => verifyUndoApprovalPin(storeId, esi, passcode, 'manager');
  expect(await approve('862413')).toMatchObject({ userId: rep.id });
  await expect(approve(rep.passcode)).rejects.toThrow('Incorrect passcode.');
});

it('the old passcode of somebody who leads another organisation too opens no till, though the new one stays away', async () => {
  const office = await signIn(server(), rep);
  // Creates a second organisation led by the same person, which is what sets this case apart from
  // the one before.
  await office.post('/settings/stores', { name: 'Esi Fabrics', store_code: '111-111-GH' });
  await runSyncCycle('manual');
  const stop = followPasscodes();
  const signInOffline = (passcode: string) => verifyOfflinePasscode({ phone: rep.phone, passcode });
  // Shows that the old passcode did work offline here. Without it, the rejection below would also
  // pass on a till that never had a passcode for this person.
  await signInOffline(rep.passcode);
  await office.patch('/auth/change-passcode', { currentPasscode: rep.passcode, newPasscode: '862413' });
  await runSyncCycle('manual');
  await vi.waitFor(() =>
    expect(signInOffline(rep.passcode)).rejects.toThrow('Connect to the internet and sign in once.'),
  );
  // The till has dropped the old passcode without getting the new one, so the person has to sign
  // in online first.
  await expect(signInOffline('862413')).rejects.toThrow();
  stop();
});

/**
 * Writes a payment of 500 to the customer's ledger. It is negative because payments lower what is
 * owed, and it touches the customer's balance without being an edit of the customer.
 */
const takePayment = (by: Person) =>
  writeLocally({ reason: 'test', tables: [] }, (write) =>
    recordCreditTransaction(write, customerId, storeId, -500, 'payment', { recordedBy: by.id }),
  );

it('what the owner set for a customer holds, whoever edits them or takes their payment afterwards', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'supervisor' }));
  await takeOver(owner);
  await updateCustomer(customerId, touched({ name: 'Adjoa M.', credit_limit_cents: 90_000 }));
  await takeOver(cashier);
  // Only the name is changed here. If the supervisor's edit carried the whole customer, it would
  // bring along a limit that this person may not set, or an old one.
  await updateCustomer(customerId, touched({ name: 'Adjoa Mensah' }));
  await takePayment(cashier);
  await expectAllSent();
  // The limit is kept in the profile and not in the customer's own row, so the profile is found
  // through the customer first.
  const customer = stored('customers', customerId);
  expect(customer).toMatchObject({ name: 'Adjoa Mensah' });
  expect(stored('customer_profiles', String(customer?.profile_id))).toMatchObject({ credit_limit_cents: 90_000 });

  // The second round uses the lowest role: a cashier's payment must not switch a customer back on
  // whom the owner has switched off.
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
  await takeOver(owner);
  await updateCustomer(customerId, touched({ is_active: false }));
  await takeOver(cashier);
  await takePayment(cashier);
  await expectAllSent();
  expect(stored('customers', customerId)).toMatchObject({ is_active: 0 });
});

// Each case does something more to the first customer after their old number has gone to Yaw. All
// of it is queued before expectAllSent, so the server has to get the changes in an order that
// never mixes the two people up.
it.each([
  ['paid', () => takePayment(owner)],
  ['been edited', () => updateCustomer(customerId, touched({ name: 'Adjoa Mensah' }))],
  ['got a third one', () => updateCustomer(customerId, touched({ phone: '+233248888888' }))],
])('whoever gets the old number of a customer stays apart from them, who has %s since', async (_what, afterwards) => {
  const phone = String((await readRow('customers', `id = '${customerId}'`))?.phone);
  await takeOver(owner);
  await updateCustomer(customerId, touched({ phone: '+233249999999' }));
  // Yaw gets the number that the first customer gave up just before. Matched by phone against a
  // server that still has the old number, the two would become one customer.
  const { id } = await createCustomer({ store_id: storeId, name: 'Yaw', phone });
  await afterwards();
  // Read from the device because the cases differ: the third one ends in 248888888, the other two
  // keep 249999999.
  const { phone: latest } = (await readRow('customers', `id = '${customerId}'`)) ?? {};
  await expectAllSent();
  expect([stored('customers', id), stored('customers', customerId)]).toMatchObject([
    { name: 'Yaw', phone },
    { phone: latest },
  ]);
});

const path = `/stores/${storeId}/staff/${rep.memberId}/role`;

const coords = { latitude: 5.6, longitude: -0.2 };
const repHere = { storeId, agentUserId: rep.id, coords };

it('a visit to a new customer goes on, when the outlet knew them already', async () => {
  const [id, phone] = ['90000000-0000-4000-8000-000000000077', '+233241112223'];
  const known = { store_id: storeId, name: 'Known', phone, is_active: true, is_default: false };
  // The customer exists at the server alone, so the till creates a second one with the same phone
  // and an id of its own. Syncing must join the two and move the visit over to the server's id and
  // name.
  server().store.change({}, (write) => write.put('customers', { ...known, id }));
  await takeOver(rep);
  const added = await createCustomer({ store_id: storeId, name: 'Known as well', phone });
  await startDutySession(repHere);
  await beginVisit({ ...repHere, customerId: added.id });
  await expectAllSent();
  expect(await getActiveVisit(storeId, rep.id)).toMatchObject({ customer_id: id, customer_name: 'Known' });
});

it('what somebody did before a till had their token goes out with the next one’s sync', async () => {
  await takeOver(rep, '');
  await startDutySession(repHere);
  // The token arrives after the work was queued. It must be found when the row is sent, not when
  // it was written, since the cashier is at the till by then.
  await saveOutboxAuthorToken(storeId, rep.id, server().services.tokens.outboxAuthor(storeId, rep.id));
  await takeOver(cashier);
  await expectAllSent();
});

it('a sales rep who gets another job keeps the visits from before', async () => {
  await takeOver(rep);
  await startDutySession(repHere);
  const visit = await beginVisit({ ...repHere, customerId });
  const office = await signIn(server(), owner);
  // The job changes while the visit is still unsent. The visit has to be judged by what the rep
  // was when it began, or it would be refused.
  await office.patch(`/stores/${storeId}/staff/${rep.memberId}/role`, { role: 'cashier', pack_ids: [] });
  await expectAllSent();
  expect(stored('agent_visits', visit.id)).toMatchObject({ status: 'active' });
});

/**
 * Forgets when rows last failed, so that the next cycle tries them at once instead of holding them
 * back for a while.
 */
const endWaits = async () => (await getLocalDb()).runAsync('UPDATE sync_queue SET last_conflict_at = NULL');

/**
 * Lists the amounts of the outlet's transactions at the server. A sale and its partial return
 * appear as two entries, such as 1000 and -500, so a return applied twice or dropped shows in the
 * list.
 */
const soldCents = () =>
  server()
    .store.ofOutlet('transactions', storeId)
    .map(({ total_cents }) => total_cents);

/**
 * Gives back one piece of every line, in cash. A cocoa sale of 1000 holds two pieces at 500, so
 * this posts -500. The sale is read from the device, so it works before the server has it. A
 * manager approves their own return; for a cashier the rep is named as approver.
 */
async function returnOne(saleId: string, role: 'manager' | 'cashier') {
  const actor = { role, userId: cashier.id, name: 'Kofi' };
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('no sale');
  const picks = sale.lines.map(
    (line) => ({ lineId: line.id, quantity: 1, condition: 'sellable', staffPlaceId: null }) as const,
  );
  await postUndoSale(storeId, {
    undoId: newId(),
    sale,
    answers: { option: 'return_some', picks, refundMethod: 'cash', reasonCode: 'wrong_item' },
    approval: { userId: role === 'manager' ? cashier.id : rep.id, role: 'manager', label: 'manager' },
  });
}

// The second case cuts '/role' off the path to get the address of the member itself.
it.each([
  ['has another job', (office: TestClient) => office.patch(path, { role: 'cashier', pack_ids: [] })],
  ['has left', (office: TestClient) => office.delete(path.replace('/role', ''))],
])('a return holds when the manager who approved it %s since', async (_what, change) => {
  server().store.change({}, (write) => {
    // The right to refund lets the cashier start the return, while the rep has to be a manager for
    // the approval to count.
    write.put('store_members', { id: cashier.memberId, pack_rights: ['orders:refund'] });
    write.put('store_members', { id: rep.memberId, role: 'manager' });
  });
  await takeOver(cashier);
  const saleId = await sell(cocoaFor(1000, 'cash'));
  await expectAllSent();
  // Offline, so that the approver's job changes at the server before the return gets there. The
  // office client talks to the server directly and isn't affected.
  goOffline();
  await returnOne(saleId, 'cashier');
  await change(await signIn(server(), owner));
  await expectAllSent();
  expect(soldCents()).toEqual([1000, -500]);
});

it('a limit that somebody may not set holds up nothing else of the customer', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'supervisor' }));
  await takeOver(cashier);
  await updateCustomer(customerId, touched({ credit_limit_cents: 90_000 }));
  // The limit is refused and stays in the queue, which is why both calls reject. The name that was
  // changed in between must arrive all the same.
  await expect(expectAllSent()).rejects.toThrow();
  await updateCustomer(customerId, touched({ name: 'Adjoa Mensah' }));
  await expect(expectAllSent()).rejects.toThrow();
  expect(stored('customers', customerId)).toMatchObject({ name: 'Adjoa Mensah' });
});

it('goods that come back before the server has their sale stay back', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
  await takeOver(cashier);
  const saleId = await sell(cocoaFor(1000, 'cash'));
  await returnOne(saleId, 'manager');
  // Refuses the next push of a transaction, so the sale and its return don't both get through at
  // the first attempt. When the rest is tried again, the goods must neither be sold twice nor lose
  // their return.
  server().refusals.next('transactions', { code: 'PUSH_ABORTED', error: 'The server failed to save this.' });
  goOnline(server().url);
  await runSyncCycle('manual');
  await endWaits();
  await expectAllSent();
  expect(soldCents()).toEqual([1000, -500]);
});

// Each of the three records is created and then changed before anything is sent. When the first
// attempt fails and is repeated, it must not put back the name or the status from before the
// change.
it('what failed on its way undoes nothing of the same record that went ahead', async () => {
  await takeOver(owner);
  const product = await createProduct({ name: 'Milk', priceCents: 700, stockQuantity: 5, storeId });
  await productService.update(product.id, touched({ name: 'Fresh milk' }));
  const shelf = await createCategory({ storeId, name: 'Cold' });
  await updateCategory(shelf.id, touched({ name: 'Colder' }));
  const day = await startDutySession({ ...repHere, agentUserId: owner.id });
  await checkoutDutySession({ storeId, agentUserId: owner.id, sessionId: day.id, coords });
  const fault = { code: 'PUSH_ABORTED', error: 'The server failed to save this.' };
  // One refusal for each table, so that each kind of record has a push that fails and is repeated.
  for (const table of ['products', 'product_categories', 'agent_duty_sessions']) server().refusals.next(table, fault);
  goOnline(server().url);
  await runSyncCycle('manual');
  await endWaits();
  await expectAllSent();
  expect([stored('products', product.id), stored('product_categories', shelf.id)]).toMatchObject([
    { name: 'Fresh milk' },
    { name: 'Colder' },
  ]);
  expect(stored('agent_duty_sessions', day.id)).toMatchObject({ status: 'checked_out' });
});

it('a new unit whose first change failed on its way is never without its size at the server', async () => {
  await takeOver(owner);
  const piece = { uom_id: TINY.pieceId, conversion_factor: 1 };
  const box = { uom_id: TINY.boxId, conversion_factor: 12 };
  // Saves the same two units twice, which leaves an earlier and a later version of the box to
  // send, priced 50,000 and 60,000.
  for (const sell_price_cents of [50_000, 60_000])
    await saveProductUomStack(PRODUCT, [piece, { ...box, sell_price_cents }], TINY.pieceId);
  const fault = { code: 'PUSH_ABORTED', error: 'The server failed to save this.' };
  // Two refusals, as many as there are units in the stack. After a single cycle the server must
  // have the box with its size of 12 and the later price; a row with a price but no size would
  // break anything that counts in boxes.
  for (let unit = 0; unit < 2; unit += 1) server().refusals.next('product_uom_stacks', fault);
  goOnline(server().url);
  await runSyncCycle('manual');
  expect(server().store.having('product_uom_stacks', 'product_id', PRODUCT)).toMatchObject([
    { ...box, sell_price_cents: 60_000 },
  ]);
});

it('what somebody has just been allowed holds, by a till whose clock is a little behind', async () => {
  await takeOver(cashier);
  await productService.update(PRODUCT, touched({ name: 'Cocoa' }));
  const office = await signIn(server(), owner);
  // The right is given after the edit was made, so by the till's clock the edit may seem older
  // than the right to make it. It must still be accepted.
  await office.patch(`/stores/${storeId}/staff/${cashier.memberId}/role`, { role: 'manager', pack_ids: [] });
  await expectAllSent();
  expect(stored('products', PRODUCT)).toMatchObject({ name: 'Cocoa' });
});

it('what somebody sold who has left, and never was online here, goes out once the owner signs in, who is asked to', async () => {
  await takeOver(cashier, 'none');
  await sell(cocoaFor(1000, 'cash'));
  const office = await signIn(server(), owner);
  // With the cashier gone from the staff, their sale can no longer go out under their own name and
  // needs somebody else to vouch for it.
  await office.delete(`/stores/${storeId}/staff/${cashier.memberId}`);
  await takeOver(rep);
  await expect(expectAllSent()).rejects.toThrow();
  const [waiting] = await readRows("SELECT last_error FROM sync_queue WHERE sync_status <> 'synced'");
  // The waiting row itself names who has to sign in, so the rep at the till can see whom to fetch.
  expect(waiting).toMatchObject({ last_error: expect.stringContaining(`${owner.first} ${owner.last} has to sign in`) });
  await takeOver(owner);
  await expectAllSent();
  // The owner's sign-in lets the sale through, but it still counts as the cashier's.
  expect(server().store.ofOutlet('transactions', storeId)).toMatchObject([{ cashier_id: cashier.id }]);
});

it('a product change that somebody had no right to goes out once the owner signs in', async () => {
  await takeOver(cashier);
  await productService.update(PRODUCT, touched({ name: 'Cocoa' }));
  await setOutletBasePrice({ storeId, productId: PRODUCT, priceCents: 1000 });
  await expect(expectAllSent()).rejects.toThrow();
  // The order of these fields matters: joined with colons, their values make up the row's id in
  // the store, which is looked up at the end.
  const key = { store_id: storeId, product_id: PRODUCT, uom_id: TINY.pieceId };
  server().store.change({}, (write) => write.put('store_product_sell_options', { ...key, sell_price_cents: 1200 }));
  await takeOver(owner);
  // Still rejects although the owner is there: the name has gone out, but the price of 1000 stays
  // waiting, because the server has had 1200 in the meantime.
  await expect(expectAllSent()).rejects.toThrow();
  expect(stored('products', PRODUCT)).toMatchObject({ name: 'Cocoa' });
  // The office has set another price since.
  expect(stored('store_product_sell_options', Object.values(key).join(':'))).toMatchObject({ sell_price_cents: 1200 });
});

it('a price that waits for its author doesn’t come back over a later one', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
  // The day's purge looks for such changes too.
  await writeAppState(await getLocalDb(), 'sync:queue_purged_at', new Date().toISOString());
  await takeOver(cashier, 'lost');
  await setOutletBasePrice({ storeId, productId: PRODUCT, priceCents: 1000 });
  // Changes two fields, of which the owner later changes one. The older edit has to lose its name
  // to the later one and still deliver its description.
  await productService.update(PRODUCT, touched({ name: 'Cocoa', description: 'Sweet' }));
  await takeOver(owner);
  await setOutletBasePrice({ storeId, productId: PRODUCT, priceCents: 1200 });
  await productService.update(PRODUCT, touched({ name: 'Cocoa drink' }));
  goOnline(server().url);
  await runSyncCycle('manual');
  await takeOver(cashier);
  goOnline(server().url);
  // Lets the cashier's rows go that waited for this person to sign in, and the flush then sends
  // them. This is the moment at which the old price of 1000 could overwrite 1200.
  await syncService.releaseGateBWaitingRows({ kind: 'author_sign_in', userId: cashier.id, forceAllForUser: true });
  await flushOutboundBeforeBootstrap();
  await expectAllSent();
  const [price] = server().store.having('store_product_sell_options', 'product_id', PRODUCT);
  expect(price).toMatchObject({ sell_price_cents: 1200 });
  expect(stored('products', PRODUCT)).toMatchObject({ name: 'Cocoa drink', description: 'Sweet' });
});

it('a new product that waits for its author is still sold after a new download', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
  await takeOver(cashier, 'lost');
  await createProduct({ name: 'Milk', priceCents: 700, stockQuantity: 5, storeId });
  await takeOver(owner);
  goOnline(server().url);
  // The server doesn't know the product yet, so a download that simply replaced the local tables
  // would drop it from the register.
  await storeService.downloadAndBootstrapStore(storeId, { force: true });
  const register = await productService.loadRegisterCatalog(storeId);
  expect(register.map(({ name }) => name)).toContain('Milk');
});

it('what was paid on a sale, or came back of it, is seen here while it waits for its author', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
  await takeOver(cashier);
  const [onAccount, inCash] = [await sell(cocoaFor(1000, 'on_account')), await sell(cocoaFor(1000, 'cash'))];
  await expectAllSent();
  // The sales themselves are already at the server. From here on the cashier's changes can't be
  // sent, so the payment and the return exist on this device alone.
  await takeOver(cashier, 'lost');
  await settleOutstandingSalePayment({ saleId: onAccount, storeId, recordedBy: cashier.id, collectType: 'payment' });
  await returnOne(inCash, 'manager');
  await takeOver(owner);
  goOnline(server().url);
  const states = async () =>
    Promise.all([onAccount, inCash].map(async (id) => (await readRow('sales', `id = '${id}'`))?.buyer_payment_status));
  const seen = ['paid', 'partially_refunded'];
  // A change from another device makes the next cycle fetch both sales again, in the server's
  // version, which knows of neither the payment nor the return. The states seen here must survive
  // that, and the full download after it.
  server().store.change({ deviceId: 'other' }, (write) => {
    for (const id of [onAccount, inCash]) write.put('sales', { id, notes: 'Called' });
  });
  await runSyncCycle('manual');
  expect(await states()).toEqual(seen);
  await storeService.downloadAndBootstrapStore(storeId, { force: true });
  expect(await states()).toEqual(seen);
});

it('of two edits of a customer between which nobody decides, the one online holds after six hours', async () => {
  const { id } = await createCustomer({ store_id: storeId, name: 'Yaw', phone: '+233249999999' });
  await runSyncCycle('manual');
  goOffline();
  await updateCustomer(id, touched({ name: 'Yaw B.' }));
  // Both sides change the same field, so neither edit can simply be added to the other, and the
  // till's one stays in the queue as failed.
  server().store.change({ deviceId: 'other' }, (write) => write.put('customers', { id, name: 'Yaw Boateng' }));
  await expect(expectAllSent()).rejects.toThrow();
  const sixHoursAgo = new Date(Date.now() - 6 * 3_600_000).toISOString();
  // Moves the moment of the conflict back by six hours instead of waiting. The next sync then
  // gives up the local name and takes the server's.
  await (await getLocalDb()).runAsync("UPDATE sync_queue SET last_conflict_at = ? WHERE sync_status = 'failed'", [
    sixHoursAgo,
  ]);
  await expectAllSent();
  expect(await readRow('customers', `id = '${id}'`)).toMatchObject({ name: 'Yaw Boateng' });
});

const balanceHere = async () => (await readRow('customers', `id = '${customerId}'`))?.credit_balance_cents;

/**
 * Posts the debt at the server as another device's, so that this till has to learn of it by
 * syncing or downloading and can't count it from its own books.
 */
function oweElsewhere(amount_cents: number) {
  const debt = { id: newId(), store_id: storeId, customer_id: customerId, type: 'debit', amount_cents };
  server().store.change({ deviceId: 'other' }, (write) => postCredit(write, server().store, debt));
}

it.each([
  ['the outlet', () => storeService.downloadAndBootstrapStore(storeId, { force: true })],
  ['the accounts', () => refreshCreditFromServer(storeId)],
])('a balance is right after %s came anew, while an edit of the customer waits for its author', async (_what, load) => {
  await takeOver(cashier, 'lost');
  await updateCustomer(customerId, touched({ notes: 'Likes tea' }));
  await takeOver(owner);
  await takePayment(owner);
  goOnline(server().url);
  // The owner's payment goes out while the cashier's note stays in the queue. The local customer
  // row is then partly newer than the server's and partly older.
  for (let cycle = 0; cycle < 2; cycle += 1) await runSyncCycle('manual');
  oweElsewhere(700);
  await load();
  // From a balance of 0, the payment of 500 and the debt of 700 come to 200. The waiting note must
  // not hold the old balance in place, nor may the new balance wipe out the note.
  expect(await readRow('customers', `id = '${customerId}'`)).toMatchObject({
    credit_balance_cents: stored('customers', customerId)?.credit_balance_cents,
    notes: 'Likes tea',
  });
});

it('an edit that waits for a person’s choice outlives a new download and the next edit', async () => {
  await runSyncCycle('manual');
  goOffline();
  await updateCustomer(customerId, touched({ name: 'Adwoa Mensah' }));
  // The other device changes the notes and this one the name. Even so the edit is left for a
  // person to decide, as the list read further down shows.
  server().store.change({ deviceId: 'other' }, (write) =>
    write.put('customers', { id: customerId, notes: 'Pays late' }),
  );
  goOnline(server().url);
  await runSyncCycle('manual');
  oweElsewhere(700);
  await storeService.downloadAndBootstrapStore(storeId, { force: true });
  // The balance follows the server although the row has an edit waiting: 700 after the download,
  // and 1000 once the next debt of 300 is synced.
  expect(await balanceHere()).toBe(700);
  oweElsewhere(300);
  await runSyncCycle('manual');
  expect(await balanceHere()).toBe(1000);
  // A second edit on top of the one that waits. Choosing the device's version must send both the
  // name and the town, and leave the balance of 1000 alone.
  await updateCustomer(customerId, touched({ town: 'Tema' }));
  await runSyncCycle('manual');
  const [waiting] = await syncService.listNeedsReview(10);
  await syncService.resolveReviewKeepDevice(String(waiting?.id));
  await runSyncCycle('manual');
  expect(stored('customers', customerId)).toMatchObject({ name: 'Adwoa Mensah', town: 'Tema' });
  expect(await balanceHere()).toBe(1000);
});
