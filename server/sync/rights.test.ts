/*
 * Starts a small test server, signs in a cashier, a sales rep and the owner, and pushes rows as
 * each of them to pin what is kept, what is refused and what the books say afterwards. The helpers
 * below build the rows; the tests send them one after another, because later rows name the ids of
 * earlier ones, and then read balances, stock and stored rows straight from the server's store.
 * State that no push would make, such as a changed role or a foreign merchant's record, is written
 * into that store directly. A success answer does not prove that the sent values were believed, so
 * many tests check the stored figures as well.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { codShortSupplyCreditIdForSale } from '../../src/lib/ids/stable-ids';
import { COD_SHORT_SUPPLY_NOTE } from '../../src/lib/sales/cod';
import { rightsOfMicroRole } from '../auth/micro-roles';
import type { Row } from '../data/rows';
import { signIn, type TestClient } from '../test-client';
import { openSecondOutlet, startTestServer, type TestServer, TINY } from '../testing';

const { storeId, customerId, walkInId } = TINY;
const [COCOA, SUGAR] = TINY.products;
/**
 * Both answers are compared with toMatchObject, so further fields in an answer do not matter.
 */
const OK = { success: true };
const DENIED = { success: false, code: 'PERMISSION_DENIED' };
let server: TestServer;
let cashier: TestClient;
let rep: TestClient;
let owner: TestClient;
// The tests expect absolute balances and stock, so they cannot share a server: what one sold would
// show in the next one's figures.
beforeEach(async () => {
  server = await startTestServer();
  cashier = await signIn(server, TINY.cashier, { deviceId: 'till' });
  rep = await signIn(server, TINY.rep, { deviceId: 'van' });
  owner = await signIn(server, TINY.owner, { deviceId: 'office' });
});
afterEach(() => server.stop());

/**
 * The row's own id is separate from the entity's. Pushing the same object twice is a resend, while
 * a copy with a fresh id is a new operation about the same entity; tests below rely on both.
 */
const row = (entity_type: string, operation: string, entity_id: string, payload: object) => ({
  id: randomUUID(),
  entity_type,
  operation,
  entity_id,
  payload,
});
const stored = (table: string, id: string) => server.store.get(table, id);
/**
 * Goes past the push and its checks of rights, so a test can set up what none of the three clients
 * could send.
 */
const put = (table: string, columns: Row) => server.store.change({}, (write) => write.put(table, columns));
/**
 * Positive is what the customer owes, negative is store credit. The tests' customer starts at 0,
 * so one sale on account gives 9000.
 */
const balance = (id: string = customerId) => stored('customers', id)?.credit_balance_cents;
/**
 * Expected to be 22 after one sale of two tins, which means that the outlet starts with 24.
 */
const stock = () => stored('inventory', `${storeId}:${COCOA.id}`)?.quantity;
/**
 * The quantity is typed unknown so that a test can pass text, null or an object. Each call gets
 * its own adjustment id, so two movements are not mistaken for one sent twice.
 */
const movement = (quantity_change: unknown, product_id: string = COCOA.id) => ({
  adjustment_id: randomUUID(),
  product_id,
  quantity_change,
});

/** Two tins of cocoa. */
function sale(header: object = {}, more: object = {}) {
  // The id stands both in the row and in the transaction. Header fields are merged into the
  // transaction, but a key in `more` replaces the whole list: `adjustments: []` gives a sale that
  // moves no stock. The cashier is named as the seller whoever pushes it, so a rep's own sale has
  // to override cashier_id.
  const id = randomUUID();
  const money = { total_cents: 9000, payment_method: 'cash', payment_status: 'completed' };
  return row('transactions', 'create', id, {
    transaction: { id, cashier_id: TINY.cashier.id, ...money, ...header },
    items: [{ id: randomUUID(), product_id: COCOA.id, quantity: 2 }],
    adjustments: [movement(-2)],
    ...more,
  });
}
const changed = (id: string, header: object, more: object = {}) =>
  row('transactions', 'update', id, { transaction: { id, ...header }, ...more });
/**
 * Amounts are signed: a debit of 9000 raises what the customer owes, a payment of -9000 lowers it.
 * Fields in `more` come last and can replace even the customer.
 */
const ledger = (type: string, amount_cents: unknown, more: object = {}) =>
  row('credit_transactions', 'create', randomUUID(), { customer_id: customerId, type, amount_cents, ...more });
/**
 * Ties part of a ledger entry to the sale that it pays. The ledger entry moves the balance, and
 * the share is what lets a sale count as paid.
 */
const share = (credit_transaction_id: string, sale_id: string, amount_cents: unknown) =>
  row('payment_allocations', 'create', randomUUID(), { credit_transaction_id, sale_id, amount_cents });

async function pushAll(client: TestClient, ...rows: object[]): Promise<void> {
  // Waits for each answer before the next row is sent, so rows arrive in the given order and the
  // test stops at the first one refused.
  for (const one of rows) expect(await client.push(one)).toMatchObject(OK);
}

async function sellOnAccount(payment_method = 'on_account') {
  const sold = sale({ customer_id: customerId, payment_method, payment_status: 'pending' });
  // A sale and its debt are two rows, and the debt names the sale, so it goes second. Without it
  // the balance would stay at 0.
  const debt = ledger('debit', 9000, { transaction_id: sold.entity_id });
  await pushAll(cashier, sold, debt);
  return { saleId: sold.entity_id, debtId: debt.entity_id };
}

it('refuses what is no number, and a kind of record that only an object has', async () => {
  const { saleId } = await sellOnAccount();
  const payment = ledger('payment', -100);
  await pushAll(cashier, payment);
  // 1e300 is a finite value of type number, so a check by type alone would let it through. Null is
  // left out for the product price, where the list adds a row for truthy values alone.
  for (const spoiled of ['abc', {}, null, 1e300]) {
    for (const one of [
      ledger('payment', spoiled),
      share(payment.entity_id, saleId, spoiled),
      sale({ total_cents: spoiled }),
      sale({}, { adjustments: [movement(spoiled)] }),
      row('inventory', 'create', `${storeId}:${COCOA.id}`, movement(spoiled)),
      ...(spoiled ? [row('products', 'update', COCOA.id, { price_cents: spoiled })] : []),
    ]) {
      // The owner sends them, so a missing right cannot be the cause. They must not be marked as
      // retryable, since the same value would fail again.
      expect(await owner.push(one)).toMatchObject({ success: false, retryable: false });
    }
  }
  // 9000 from the sale less the one valid payment of 100 is 8900, and 24 less 2 tins is 22. Any
  // spoiled row that got through, even in part, would shift one of the two.
  expect([balance(), stock()]).toEqual([8900, 22]);
  // Plain objects inherit a property named constructor, so a bare lookup by entity type would find
  // a function instead of nothing.
  expect(await owner.push(row('constructor', 'create', 'x', {}))).toMatchObject({ code: 'UNKNOWN_ENTITY' });
});

it('lets no id inside a change reach another merchant', async () => {
  // One id is used for the foreign rows in all the tables below, so whichever table a reference is
  // looked up in, it finds a record that exists but belongs to others.
  const their = { store: randomUUID(), row: randomUUID() };
  const { row: id } = their;
  put('stores', { id: their.store, merchant_id: 'others' });
  for (const table of ['customers', 'transactions', 'sales', 'transaction_items'])
    put(table, { id, store_id: their.store });
  for (const table of ['products', 'customer_profiles', 'inventory_locations'])
    put(table, { id, merchant_id: 'others' });
  const { saleId } = await sellOnAccount();
  // An empty push goes first, so that whatever a push writes on its own account is not counted
  // among the changes after the head noted below.
  await owner.post('/sync/push', { operations: [] });
  const { head } = server.store;
  // Each row hides the foreign id in another place: the header, a line, a stock movement, a ledger
  // entry, a profile or a store. Some of them also name the tests' own sale or product, so
  // checking the outer entity would not be enough.
  for (const one of [
    sale({ customer_id: id }),
    sale({}, { items: [{ id, product_id: COCOA.id, quantity: 2 }] }),
    sale({}, { items: [{ product_id: id, quantity: 2 }], adjustments: [] }),
    sale({}, { adjustments: [{ ...movement(-2), location_id: id }] }),
    changed(saleId, {}, { items: [{ id, metadata: {} }] }),
    ledger('debit', 100, { transaction_id: id }),
    ledger('debit', 100, { customer_id: id }),
    row('use_credit_allocations', 'create', randomUUID(), { sale_id: id, amount_cents: 1, status: 'reversed' }),
    row('customers', 'create', randomUUID(), { name: 'Yaw', profile_id: id, credit_limit_cents: 1 }),
    row('customers', 'create', randomUUID(), { name: 'Kiosk', party_type: 'business', owner_profile_id: id }),
    row('store_products', 'update', `${storeId}:${id}`, { product_id: id, is_active: true }),
    row('product_categories', 'create', `${storeId}:x`, { store_id: their.store, name: 'Ours' }),
    row('sale_items', 'update', randomUUID(), { sale_id: id }),
  ]) {
    // The row is given as the message, since a failure in the loop would otherwise not tell which
    // one was taken.
    expect(await owner.push(one), JSON.stringify(one)).toMatchObject({ success: false });
  }
  // A row may be refused after some of its writes. An unchanged head shows that nothing of them
  // was kept.
  expect(server.store.head).toBe(head);
});

it('keeps the sale of somebody whose job changed, with its debt and its cash count, and shows it to the owner', async () => {
  // The sale is pushed after the role has changed, as from a till that went on selling under the
  // old job.
  put('store_members', { id: TINY.cashier.memberId, role: 'storekeeper' });
  const { saleId } = await sellOnAccount();
  await pushAll(
    cashier,
    row('cash_ups', 'create', randomUUID(), {
      seller_user_id: TINY.cashier.id,
      cash_counted_cents: 0,
      cash_expected_cents: 0,
    }),
  );
  // The sale counts in full, with 9000 owed and two tins gone, although the role no longer sells.
  expect([balance(), stock()]).toEqual([9000, 22]);
  expect(await owner.get(`/stores/${storeId}/job-exceptions`)).toMatchObject({
    rows: [{ id: saleId, total_cents: 9000, role: 'storekeeper', person_name: 'Kofi Boateng' }],
  });
  // A payment that belongs to no sale gets no such leniency.
  expect(await cashier.push(ledger('payment', -100))).toMatchObject(DENIED);

  // The leniency depends on the role: for a team_member the sale itself is refused.
  put('store_members', { id: TINY.cashier.memberId, role: 'team_member' });
  expect(await cashier.push(sale())).toMatchObject(DENIED);
});

it('keeps a sale at a price that nobody with the right had approved, and shows it to the owner', async () => {
  const agreedBy = (person: { id: string }) => {
    const price = { price_source: 'agreed', agreed_approver_user_id: person.id };
    return sale(
      {},
      { items: [{ id: randomUUID(), product_id: COCOA.id, product_name: 'Cocoa', quantity: 2, ...price }] },
    );
  };
  // The cashier names themself as the approver, without having the right to approve.
  const bySelf = agreedBy(TINY.cashier);
  // Both sales are taken. The difference shows in the owner's list, where the one that the owner
  // approved must not appear.
  await pushAll(cashier, agreedBy(TINY.owner), bySelf);
  const { rows } = (await owner.get(`/stores/${storeId}/job-exceptions`)) as { rows: object[] };
  expect(rows).toMatchObject([{ id: bySelf.entity_id, sells: true, unapproved_prices: ['Cocoa'] }]);
  expect(rows).toHaveLength(1);
});

describe('a cashier', () => {
  it('does all that the till offers', async () => {
    const { saleId } = await sellOnAccount();
    const cash = sale({ customer_id: customerId });
    // The payment names the new cash sale, while its share goes to the older one: money handed
    // over at one checkout settles an earlier debt.
    const payment = ledger('payment', -9000, { transaction_id: cash.entity_id });
    // A whole record comes back, credit limit included, and has to pass as an ordinary edit. Its
    // null deleted_at is no deletion; a real one is denied in the test of what a cashier may not
    // do.
    const wholeCustomer = { ...stored('customers', customerId), deleted_at: null, is_active: 1, town: 'Tema' };
    await pushAll(cashier, cash, payment, share(payment.entity_id, saleId, 9000));
    await pushAll(cashier, row('customers', 'update', customerId, wholeCustomer));
    expect(stored('sales', saleId)).toMatchObject({ buyer_payment_status: 'paid' });

    const { saleId: delivery } = await sellOnAccount('cod');
    const forDelivery = { transaction_id: delivery };
    // Records that one of the two tins, worth 4500, was not supplied. The adjustment of -4500
    // below rests on this; the same kind of adjustment is denied for a sale without it.
    server.store.change({}, (write) => write.put('sales', { id: delivery, short_supply_goods_cents: 4500 }));
    await pushAll(
      cashier,
      row('inventory', 'create', 'x', { ...movement(-1), adjustment_type: 'sale', reference_id: delivery }),
      ledger('adjustment', -4500, { ...forDelivery, notes: 'CoD short supply: not delivered' }),
      ledger('payment', -4500, forDelivery),
      changed(delivery, { payment_status: 'completed' }),
      row('customers', 'create', randomUUID(), { name: 'Yaw', credit_limit_cents: null }),
    );
    // The 4500 taken off for the missing tin and the 4500 paid together cover the total of 9000.
    expect(stored('sales', delivery)).toMatchObject({ buyer_payment_status: 'paid', amount_paid_cents: 9000 });
    // The first debt of 9000 was paid off; the delivery added 9000 again, and the adjustment and
    // the payment took off 4500 each.
    expect(balance()).toBe(0);
  });

  it('takes refused store credit off a sale, which stays paid where somebody has paid it since', async () => {
    const { saleId } = await sellOnAccount();
    put('sales', { id: saleId, source: { creditApplied: 500 } });
    const payment = ledger('payment', -9000);
    await pushAll(cashier, payment, share(payment.entity_id, saleId, 9000));
    // The till still believes that the sale is unpaid. The credit it reports is taken over, but
    // its status is not, because a share of 9000 already covers the sale.
    const owing = { source: { creditApplied: 0 }, buyer_payment_status: 'unpaid' };
    await pushAll(cashier, row('sales', 'update', saleId, owing));
    expect(stored('sales', saleId)).toMatchObject({ source: { creditApplied: 0 }, buyer_payment_status: 'paid' });
  });

  it('spends store credit also when the sale’s debt arrives before it, but no more than there was', async () => {
    // A payment with no debt to meet leaves the balance at -2000, which is the store credit to be
    // spent.
    await pushAll(cashier, ledger('payment', -2000));
    // This debt moves the balance from -2000 to 7000. A check of the current balance alone would
    // then see no credit and wrongly refuse the first spending.
    const { saleId } = await sellOnAccount();
    const spend = () => ledger('debit', 2000, { transaction_id: saleId, notes: 'Store credit applied to sale' });
    await pushAll(cashier, spend());
    // A new entry rather than a resend, for the same 2000. The credit has been used up by then.
    expect(await cashier.push(spend())).toMatchObject({ code: 'STORE_CREDIT_OVERSPEND' });
  });

  it('sells up to the credit limit, counting the cash that the same checkout put on older debts', async () => {
    await sellOnAccount();
    put('store_settings', {
      ...stored('store_settings', storeId),
      default_credit_limit_cents: 9000,
      block_business_credit_limit: 1,
    });
    // The metadata tells that 9000 of cash went to older debts. It arrives with the sale, before
    // the payment itself does.
    const partPaid = sale({ customer_id: customerId, metadata: { amountReceivedCents: 0, debtCleared: 9000 } });
    const ofSale = { transaction_id: partPaid.entity_id };
    // After the debit the customer owes 18000, twice the limit, until the payment that follows
    // brings it back to 9000. Judged by the balance alone, the debit would be refused.
    await pushAll(cashier, partPaid, ledger('debit', 9000, ofSale), ledger('payment', -9000, ofSale));
    // The customer now owes exactly the limit of 9000, which is allowed, so a single cent more is
    // too much.
    expect(await cashier.push(ledger('debit', 1, ofSale))).toMatchObject({ code: 'CREDIT_LIMIT' });
  });

  it('does nothing else', async () => {
    const { saleId, debtId } = await sellOnAccount();
    // Several of these are close to what the till may send: a short-supply note on a sale that was
    // not paid on delivery, a stock movement of type sale that names no sale, and a sale that
    // moves sugar while its line is cocoa.
    for (const one of [
      changed(saleId, { payment_status: 'voided' }),
      row('transactions', 'delete', saleId, {}),
      row('sales', 'update', saleId, { lifecycle_status: 'voided' }),
      row('sales', 'delete', saleId, {}),
      row('credit_transactions', 'delete', debtId, {}),
      row('credit_transactions', 'update', debtId, { amount_cents: 1 }),
      ledger('adjustment', -9000, { transaction_id: saleId }),
      ledger('debit', -9000),
      ledger('adjustment', -9000, { transaction_id: saleId, notes: 'CoD short supply: not delivered' }),
      row('customers', 'delete', customerId, {}),
      row('customers', 'update', customerId, { deleted_at: new Date().toISOString() }),
      row('customers', 'update', customerId, { credit_limit_cents: 9_000_000 }),
      row('customers', 'update', customerId, { name: 'Walk-in Customer' }),
      row('inventory', 'create', 'x', { ...movement(-5), adjustment_type: 'sale' }),
      row('inventory', 'create', 'x', { ...movement(5), adjustment_type: 'void', reference_id: saleId }),
      sale({}, { adjustments: [movement(-5, SUGAR.id)] }),
    ]) {
      expect(await cashier.push(one), JSON.stringify(one)).toMatchObject(DENIED);
    }
    // These are answered with success, so that the note is saved, while the price, the customer
    // and the payment status beside it are passed over.
    const cheaper = { total_cents: 1, customer_id: walkInId, buyer_payment_status: 'paid', notes: 'Gate 2' };
    await pushAll(cashier, changed(saleId, { ...cheaper, payment_status: 'completed' }));
    await pushAll(cashier, row('sales', 'update', saleId, cheaper));
    const kept = { total_cents: 9000, customer_id: customerId, notes: 'Gate 2' };
    // The status stays pending although completed was sent, since no money came in for this sale.
    // The delivery further up did become paid, after its payment had been pushed.
    expect(stored('transactions', saleId)).toMatchObject({ ...kept, payment_status: 'pending' });
    expect(stored('sales', saleId)).toMatchObject({ ...kept, buyer_payment_status: 'unpaid' });
    expect([balance(), stock()]).toEqual([9000, 22]);
  });

  it('who is suspended hands in nothing without a readable time', async () => {
    await owner.post(`/stores/${storeId}/staff/${TINY.cashier.memberId}/suspend`);
    // A missing time and one that cannot be parsed are treated alike: neither shows that the sale
    // was made before the suspension.
    for (const queued_at of [undefined, 'earlier']) {
      expect(await cashier.push({ ...sale(), queued_at })).toMatchObject({ reason: 'after_suspend' });
    }
  });
});

it('judges what was done under a former job by that job, for a week', async () => {
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  const { memberId } = TINY.cashier;
  const limit = (credit_limit_cents: number, queued_at: string) => ({
    ...row('customers', 'update', customerId, { credit_limit_cents }),
    queued_at,
  });
  // The manager's job ended 6 days ago and the change was queued 7 days ago, so it falls under
  // that job, which is still within the week.
  put('earlier_jobs', { id: 'j', member_id: memberId, until: daysAgo(6), job: { role: 'manager' } });
  await pushAll(cashier, limit(100, daysAgo(7)));
  // The same id replaces the earlier entry. This change was also queued before the job ended, by a
  // day, so what differs is that 8 days have passed since the end.
  put('earlier_jobs', { id: 'j', member_id: memberId, until: daysAgo(8), job: { role: 'manager' } });
  expect(await cashier.push(limit(200, daysAgo(9)))).toMatchObject(DENIED);
});

it('takes a cash count from a clock that is ahead only for the cash of until now', async () => {
  // The count claims to cover the cash of the coming hour, which nobody can have counted yet.
  const inAnHour = new Date(Date.now() + 3_600_000).toISOString();
  const counted = { cash_counted_cents: 0, cash_expected_cents: 0, period_end: inAnHour };
  await pushAll(cashier, row('cash_ups', 'create', randomUUID(), { seller_user_id: TINY.cashier.id, ...counted }));
  // Sold after the count but before its stated end. If that end were believed, these 9000 would
  // pass as already counted.
  await pushAll(cashier, sale());
  const { notCashedUp } = await owner.get(`/stores/${storeId}/cash-ups/summary`);
  expect(notCashedUp).toMatchObject([{ sellerUserId: TINY.cashier.id, cashExpectedCents: 9000 }]);
});

it('lets a sales rep void their own sale, once, and nobody else’s', async () => {
  const [own, other] = [sale({ cashier_id: TINY.rep.id }), sale()];
  await pushAll(rep, own);
  await pushAll(cashier, other);
  const voiding = (id: string) => changed(id, { payment_status: 'voided' }, { adjustments: [movement(2)] });
  expect(await rep.push(voiding(other.entity_id))).toMatchObject(DENIED);
  // The rep hands in the void as the cashier's own work, with a valid token for it. That does not
  // help, because a cashier may not void either.
  const outbox_author_token = server.services.tokens.outboxAuthor(storeId, TINY.cashier.id);
  const ofCashier = { ...voiding(other.entity_id), queued_by_user_id: TINY.cashier.id, outbox_author_token };
  expect(await rep.push(ofCashier)).toMatchObject(DENIED);
  const { head } = server.store;
  // The two voids are separate operations with separate stock movements, so it is the state of the
  // sale that stops the second, not a repeated id. The completed status that follows must not
  // bring the sale back.
  await pushAll(
    rep,
    voiding(own.entity_id),
    voiding(own.entity_id),
    changed(own.entity_id, { payment_status: 'completed' }),
  );
  // A till may have only the first of these changes for a while.
  const told = server.store.changesAfter(head, storeId, 100).filter(({ table }) => table === 'transactions');
  expect(new Set(told.map((change) => change.row.payment_status))).toEqual(new Set(['voided']));
  expect(stored('sales', own.entity_id)).toMatchObject({ lifecycle_status: 'voided' });
  // 24 less 2 for each of the two sales, plus 2 for the void, is 22. Had both voids returned
  // goods, it would be 24.
  expect(stock()).toBe(22);
});

describe('with the owner’s author token', () => {
  // The signed-in client stays the sender, while the row names the owner as its author and carries
  // a token for that.
  const ofOwner = (one: object) => ({
    ...one,
    queued_by_user_id: TINY.owner.id,
    outbox_author_token: server.services.tokens.outboxAuthor(storeId, TINY.owner.id),
  });
  // Not a denial: the row is held until its author signs in themself, as released_by tells the
  // till.
  const WAITS = { success: false, code: 'AUTHOR_UNVERIFIED', released_by: 'author_sign_in' };
  const cheaper = () => row('products', 'update', COCOA.id, { price_cents: 1 });

  it('somebody who has left brings the owner’s sales, and nothing that a seller may not do', async () => {
    put('store_members', { id: TINY.cashier.memberId, status: 'revoked', revoked_at: new Date().toISOString() });
    // The token is enough for a sale even though the sender's membership is revoked, so takings
    // that were already on the device are not lost.
    await pushAll(cashier, ofOwner(sale()));
    expect(await cashier.push(ofOwner(cheaper()))).toMatchObject(WAITS);
    expect(await cashier.push(ofOwner(ledger('credit', -500)))).toMatchObject(WAITS);
  });

  it('somebody who came by the outlet’s code and has no job brings nothing', async () => {
    // Here even a sale has to wait, unlike in the test above, where the sender had held a job.
    put('store_members', { id: TINY.cashier.memberId, role: 'team_member', invited_by: null });
    expect(await cashier.push(ofOwner(sale()))).toMatchObject(WAITS);
    expect(await cashier.push(ofOwner(cheaper()))).toMatchObject(WAITS);
  });
});

it('believes no money of a return or a payment taken back by somebody who may not refund', async () => {
  const { saleId } = await sellOnAccount();
  const id = randomUUID();
  const undoLegs = { money: [{ kind: 'refund', method: 'cash', amountCents: 7700 }] };
  // The return claims that 7700 was paid out in cash, yet it lists no goods that came back.
  const header = { id, payment_ref: saleId, payment_method: 'return', total_cents: -7700, metadata: { undoLegs } };
  const { head } = server.store;
  const empty = row('transactions', 'create', id, { transaction: header, items: [] });
  expect(await cashier.push(empty)).toMatchObject({ success: false });
  // Payments are negative, so a positive one would mean money given back and would raise the debt
  // from 9000 to 14000.
  expect(await cashier.push(ledger('payment', 5000))).toMatchObject(DENIED);
  // Rows about the sending device may change with a push even if it is refused, so they are left
  // out; nothing else may have been written.
  expect(server.store.changesAfter(head, storeId, 100).filter(({ table }) => table !== 'devices')).toEqual([]);
  expect(balance()).toBe(9000);
});

it('lets no cashier turn the store credit of a cancelled order into money that was paid out', async () => {
  const order = sale({ customer_id: customerId, metadata: { fulfillment_status: 'placed' } }, { adjustments: [] });
  const undoLegs = { money: [{ kind: 'store_credit', amountCents: 9000 }] };
  const undo = { undoId: randomUUID(), undoLegs };
  // The order was paid in cash and has no debit, so giving back its 9000 as store credit takes the
  // balance from 0 to -9000.
  await pushAll(owner, order, row('order_cancellations', 'create', order.entity_id, { undo }));
  expect(balance()).toBe(-9000);
  // The order is already cancelled. Were this void believed, the 9000 would count as paid out and
  // the customer's credit would be gone.
  const voided = changed(order.entity_id, { payment_status: 'voided', total_cents: 9000 });
  expect(await cashier.push(voided)).toMatchObject(DENIED);
  expect(balance()).toBe(-9000);
});

it('lets a sales rep call off the online order that they bring, which nobody recorded, and no colleague’s', async () => {
  const order = sale({ metadata: { fulfillment_status: 'placed' } }, { adjustments: [] });
  await pushAll(owner, order);
  // Built anew at each call, so the second attempt is a new operation and not a resend of the
  // denied one.
  const cancel = () => row('order_cancellations', 'create', order.entity_id, { undo: { undoId: randomUUID() } });
  put('sales', { id: order.entity_id, origin_platform: 'marketplace', recorded_by: null, cashier_id: TINY.cashier.id });
  expect(await rep.push(cancel())).toMatchObject(DENIED);
  // With recorded_by empty, the cashier_id decides whose order it is. The rep is let through once
  // it names them.
  put('sales', { id: order.entity_id, cashier_id: TINY.rep.id });
  expect(await rep.push(cancel())).toMatchObject(OK);
});

/** Two tins of cocoa, paid on delivery. */
async function bookOrder() {
  // The line has a price of its own, 4500 a tin, so that a smaller supplied quantity can be turned
  // into money. Its id is returned because later rows refer to the line by it.
  const line = { id: randomUUID(), product_id: COCOA.id, quantity: 2, unit_price_cents: 4500, subtotal_cents: 9000 };
  const header = { customer_id: customerId, payment_method: 'cod', metadata: { fulfillment_status: 'placed' } };
  const order = sale({ ...header, payment_status: 'pending' }, { items: [line], adjustments: [] });
  await pushAll(cashier, order, ledger('debit', 9000, { transaction_id: order.entity_id }));
  return { id: order.entity_id, itemId: line.id };
}

it('lets no cashier say that less of an order came, which would lower its debt', async () => {
  const { id, itemId } = await bookOrder();
  const lines = [{ itemId, fulfilledSelectedQuantity: 1 }];
  // The owner records that one of two tins was supplied, which lowers the debt from 9000 to 4500.
  await pushAll(owner, row('fulfillment_adjustments', 'create', id, { lines }));
  const nothing = { id: itemId, fulfilled_selected_quantity: 0 };
  // Both rows are answered with success, but the quantity of 0 in them is not believed; otherwise
  // the debt would fall to 0.
  await pushAll(cashier, row('sale_items', 'update', itemId, nothing), changed(id, {}, { items: [nothing] }));
  expect(balance()).toBe(4500);
});

it('takes off an order’s debt what was not supplied, whatever the packer’s phone says', async () => {
  const { id, itemId } = await bookOrder();
  const { saleId } = await sellOnAccount();
  put('store_members', { id: TINY.cashier.memberId, role: 'storekeeper', pack_rights: rightsOfMicroRole('orders') });
  const short = (transaction_id: string, more: object = {}) => {
    // Claims the full 9000, whatever was really missing, so the balances below show whether the
    // server works out the amount itself.
    const said = ledger('adjustment', -9000, { transaction_id, notes: COD_SHORT_SUPPLY_NOTE, ...more });
    // The entry's id is derived from the sale, so each order has one such entry, however often a
    // phone sends it. A random id is denied below.
    return { ...said, entity_id: codShortSupplyCreditIdForSale(transaction_id) };
  };
  await pushAll(cashier, short(id));
  // Two debts of 9000 each. The claim is accepted but takes nothing off, because no shortage is
  // recorded yet.
  expect(balance()).toBe(18_000);
  // Each breaks one condition: the sale was on account and not paid on delivery, the id is not the
  // derived one, or the entry is no adjustment.
  for (const said of [short(saleId), { ...short(id), entity_id: randomUUID() }, short(id, { type: 'payment' })])
    expect(await cashier.push(said)).toMatchObject(DENIED);
  await pushAll(
    owner,
    row('fulfillment_adjustments', 'create', id, { lines: [{ itemId, fulfilledSelectedQuantity: 1 }] }),
  );
  await pushAll(cashier, short(id));
  // One missing tin takes 4500 off 18000. The phone's entry neither takes it off a second time nor
  // puts through its own 9000.
  expect(balance()).toBe(13_500);
});

it('lets no cashier say that an edited order was packed by fewer lines', async () => {
  const { id, itemId } = await bookOrder();
  const items = [{ id: itemId, product_id: COCOA.id, quantity: 3 }];
  // The edit raises the line from 2 to 3 tins, and so the debt from 9000 to 13500.
  await owner.patch(`/orders/${id}/booking?store_id=${storeId}`, { items, customer_confirmed: true });
  const packed = { id: itemId, product_id: COCOA.id, quantity: 1, selected_quantity: 1 };
  const header = { payment_status: 'pending', metadata: { fulfillment_status: 'packed' } };
  // The till reports a line of 1 tin. If that replaced the edited line, the debt would drop to
  // 4500.
  await pushAll(cashier, changed(id, header, { items: [packed] }));
  expect(balance()).toBe(13_500);
});

it('takes what a cashier packed short of a batch, also when that was given to another meanwhile', async () => {
  const { id, itemId } = await bookOrder();
  const path = `/stores/${storeId}/fulfillment-batches`;
  const { batch } = await owner.post(path, { sale_ids: [id], assigned_to: TINY.cashier.id });
  // The batch belongs to the rep by the time the cashier's report arrives, but the cashier had
  // been given it first.
  await owner.patch(`${path}/${batch.id}/reassign`, { assigned_to: TINY.rep.id });
  const lines = [{ itemId, fulfilledSelectedQuantity: 1 }];
  await pushAll(cashier, row('fulfillment_adjustments', 'create', id, { lines }));
  expect(balance()).toBe(4500);
});

it('counts money once that a void and a cancel at another till gave back for the same order, and that of a third till besides', async () => {
  const order = sale({ customer_id: customerId, metadata: { fulfillment_status: 'placed' } }, { adjustments: [] });
  // The order was paid with 9000 in cash and the void gives those back, which leaves the balance
  // at 0.
  await pushAll(owner, order, changed(order.entity_id, { payment_status: 'voided', total_cents: 9000 }));
  // The other till had collected 10.00 more at the door.
  const cancel = (amountCents: number) => {
    // The undoId is made here, once for each cancel, and is what marks it as the same one when it
    // arrives again under another row id.
    const undoLegs = { money: [{ kind: 'refund', method: 'cash', amountCents }] };
    return row('order_cancellations', 'create', order.entity_id, { undo: { undoId: randomUUID(), undoLegs } });
  };
  const [second, third] = [cancel(10000), cancel(9000)];
  await pushAll(owner, second);
  // The second till gave back 10000. Of these, 9000 are the money of the void and count once; the
  // other 1000 are now owed by the customer.
  expect(balance()).toBe(1000);
  await pushAll(owner, third, ...[second, third].map((again) => ({ ...again, id: randomUUID() })));
  // The third till's 9000 are a payout of their own, so 1000 becomes 10000. The repeats have new
  // row ids but the same undoIds, and add nothing.
  expect(balance()).toBe(10000);
});

it('refuses the cancel of a paid order that was handed over as often as it is sent', async () => {
  const { id } = await bookOrder();
  await pushAll(cashier, ledger('payment', -9000, { transaction_id: id }));
  await pushAll(cashier, changed(id, { payment_status: 'completed', metadata: { fulfillment_status: 'delivered' } }));
  const undoLegs = { money: [{ kind: 'refund', method: 'cash', amountCents: 9000 }] };
  const cancel = row('order_cancellations', 'create', id, { undo: { undoId: randomUUID(), undoLegs } });
  // The same row object is sent twice, as by a till that never got the answer. The refusal has to
  // hold both times.
  for (const _ of ['lost answer', 'again']) {
    expect(await owner.push(cancel)).toMatchObject({ code: 'INELIGIBLE_SALE' });
    expect(stored('sales', id)).toMatchObject({ fulfillment_status: 'delivered' });
    // The payment had brought the balance to 0. The cancel is refused, but the 9000 that the till
    // says it handed back are still booked as owed, and the resend does not make them 18000.
    expect(balance()).toBe(9000);
  }
});

describe('a cheque', () => {
  const identity = { bank_code: 'gcb', cheque_number: '000123' };
  const taken = (details: object = identity) =>
    ledger('cheque', -9000, { cheque_details: { ...details, status: 'pending' } });
  // Builds an update with a history of statuses, the last of which is the current one. The word
  // `again` stands for a second deposit after a bounce, told from the first by its attempt id. The
  // amount of -1 is deliberately unlike the cheque's -9000, so a final balance of 0 shows that it
  // was ignored.
  const step = (id: string, ...statuses: string[]) => {
    const status_history = statuses.map((status) =>
      status === 'again' ? { status: 'deposited', represent_attempt_id: 'second' } : { status },
    );
    const cheque_details = { ...identity, status: status_history.at(-1)?.status, status_history };
    return row('credit_transactions', 'update', id, { amount_cents: -1, cheque_details });
  };

  it('moves only forward, is cleared by no cashier, and pays only once it has cleared', async () => {
    const { saleId } = await sellOnAccount();
    const cheque = taken();
    const id = cheque.entity_id;
    // The answer to a conflict also carries the cheque's row, so the till learns which state the
    // server has.
    const CONFLICT = { code: 'CHEQUE_ATTEMPT_CONFLICT', row: { id } };
    await pushAll(cashier, cheque);
    // A pending cheque has to be deposited before it can clear, even for the owner.
    expect(await owner.push(step(id, 'cleared'))).toMatchObject(CONFLICT);
    await pushAll(cashier, step(id, 'deposited'));
    expect(await cashier.push(step(id, 'deposited', 'cleared'))).toMatchObject(DENIED);
    // The cheque is deposited but not cleared, so it cannot be shared out to a sale yet.
    expect(await cashier.push(share(id, saleId, 9000))).toMatchObject({ success: false });

    // After the bounce a share from the owner is accepted, but it pays nothing: the sale stays
    // unpaid.
    await pushAll(owner, step(id, 'deposited', 'bounced'), share(id, saleId, 9000));
    expect(stored('sales', saleId)).toMatchObject({ buyer_payment_status: 'unpaid' });
    expect(await owner.push(step(id, 'deposited', 'cleared'))).toMatchObject(CONFLICT);
    await pushAll(owner, step(id, 'bounced', 'again'));
    // A late report of the first bounce. Its history lacks the second deposit, so it must not make
    // that attempt bounce.
    expect(await owner.push(step(id, 'deposited', 'bounced'))).toMatchObject(CONFLICT);
    await pushAll(owner, step(id, 'bounced', 'again', 'cleared'), share(id, saleId, 9000));
    expect(await cashier.push(step(id, 'bounced', 'again'))).toMatchObject(CONFLICT);
    // The debt of 9000 is met by the cheque's original 9000.
    expect(balance()).toBe(0);
    expect(stored('sales', saleId)).toMatchObject({ buyer_payment_status: 'paid' });
  });

  it('is taken once, and cancelled by the cashier who took it', async () => {
    const cheque = taken();
    // The same number from another bank is another cheque.
    await pushAll(cashier, cheque, taken({ ...identity, bank_code: 'absa' }));
    // The bank code differs in case and the number has a leading space, yet it is found to be the
    // cheque that the cashier already took at another device.
    expect(await rep.push(taken({ bank_code: 'GCB', cheque_number: ' 000123' }))).toMatchObject({
      code: 'DUPLICATE_CHEQUE',
    });
    expect(await rep.push(step(cheque.entity_id, 'cancelled'))).toMatchObject(DENIED);
    await pushAll(cashier, step(cheque.entity_id, 'cancelled'));
  });
});

describe('customers', () => {
  it('keeps the credit limit of a new person', async () => {
    // The person has no profile yet, so the push makes one. The limit must reach that profile, and
    // the phone number is turned into a key of country and national digits.
    const person = { name: 'Yaw', phone: '+233241112222', profile_id: null, credit_limit_cents: 50_000 };
    const { row: saved } = await owner.push(row('customers', 'create', randomUUID(), person));
    expect(stored('customer_profiles', saved.profile_id)).toMatchObject({
      credit_limit_cents: 50_000,
      phone_key: 'GH:241112222',
    });
  });

  it('tells other devices who owns a business', async () => {
    const person = { name: 'Adwoa Iddrisu', phone: '+233241112222' };
    const { row: adwoa } = await cashier.push(row('customers', 'create', randomUUID(), person));
    const addShop = (name: string, of: object) =>
      cashier.push(row('customers', 'create', randomUUID(), { name, party_type: 'business', ...of }));
    // An owner given by profile is linked to that person; one given by name alone, as for the
    // stall, is kept as a contact name without a profile.
    const { row: kiosk } = await addShop('Kiosk', { owner_profile_id: adwoa.profile_id, owner_name: 'Adwoa' });
    const { row: stall } = await addShop('Stall', { owner_name: 'Kojo' });
    // An owner named exactly like the shop tells nothing new, so no third entry is expected below.
    await addShop('Nobody’s', { owner_name: 'Nobody’s' });
    const owners = [
      { business_profile_id: kiosk.profile_id, person_profile_id: adwoa.profile_id, role: 'owner' },
      { business_profile_id: stall.profile_id, person_profile_id: null, contact_name: 'Kojo', role: 'owner' },
    ];
    // Owner entries travel in the same list as the profiles, and are told apart by their
    // business_profile_id.
    const isContact = (sent: Row) => Boolean(sent.business_profile_id);
    const { customer_profile_snapshot: page } = await rep.post('/sync/pull', { hydrate_customer_profiles: true });
    expect(page.rows.filter(isContact)).toMatchObject(owners);
    // A device that starts afresh has to get the same owners as one that pulls changes.
    const { customer_profiles } = await rep.get(`/stores/${storeId}/bootstrap`);
    expect(customer_profiles.filter(isContact)).toMatchObject(owners);
  });

  it('folds a second walk-in into the first, and nobody else', async () => {
    const second = randomUUID();
    const sold = sale({ customer_id: second });
    const merge = (id: string) => row('customers', 'delete', id, { merge_into_customer_id: walkInId });
    await pushAll(cashier, row('customers', 'create', second, { name: 'Walk-in Customer' }), sold);
    // The merge is sent twice as separate operations. The debt of 500 must move over once, giving
    // 500 and not 1000.
    await pushAll(cashier, ledger('debit', 500, { customer_id: second }), merge(second), merge(second));
    expect(stored('sales', sold.entity_id)?.customer_id).toBe(walkInId);
    expect([balance(walkInId), balance(second)]).toEqual([500, 0]);
    expect(stored('customers', second)?.deleted_at).toBeTruthy();
    // A customer with a name of their own cannot be folded into the walk-in, which would hide
    // whose debt it is.
    expect(await cashier.push(merge(customerId))).toMatchObject({ code: 'CUSTOMER_MERGE_INVALID' });
  });

  it('frees the number of one who is switched off', async () => {
    const asked = { store_id: storeId, phone: '0240000099' };
    await expect(cashier.post('/sync/customers/check-phone', asked)).rejects.toMatchObject({ status: 409 });
    await pushAll(owner, row('customers', 'update', customerId, { is_active: 0 }));
    // No expectation is needed here: a number still in use would make this call reject, as it did
    // above.
    await cashier.post('/sync/customers/check-phone', asked);
    const next = await cashier.push(row('customers', 'create', randomUUID(), { name: 'Next', phone: asked.phone }));
    expect(next.row.name).toBe('Next');
  });
});

describe('the catalogue', () => {
  it('keeps a price book’s tiers when its own are saved', async () => {
    put('product_price_tiers', { id: 'own', product_id: COCOA.id });
    put('product_price_tiers', { id: 'book', product_id: COCOA.id, price_book_id: 'b' });
    // The list of tiers to keep speaks for the product's own prices, so `own` goes, while `book`
    // stays although it is not listed.
    await pushAll(owner, row('product_price_tiers', 'create', 'new', { product_id: COCOA.id, keep_tier_ids: ['new'] }));
    // Removed tiers stay in the store with a deleted_at, so they have to be filtered out.
    const live = server.store.all('product_price_tiers').filter((tier) => !tier.deleted_at);
    expect(live.map((tier) => tier.id)).toEqual(['book', 'new']);
  });

  it('takes no volume price of another outlet, nor of a price book from who may not change those', async () => {
    const kiosk = openSecondOutlet(server.store);
    put('store_members', { id: TINY.cashier.memberId, pack_rights: ['products:update'] });
    // With the id `theirs` the payload names no outlet at all, so the refusal has to come from the
    // stored tier and not from what was sent.
    const tier = (of: object, id: string = randomUUID()) =>
      row('product_price_tiers', 'update', id, { product_id: COCOA.id, price_cents: 1, ...of });
    put('product_price_tiers', { id: 'theirs', product_id: COCOA.id, store_id: kiosk.id });
    for (const one of [tier({ store_id: kiosk.id }), tier({}, 'theirs'), tier({ price_book_id: 'b' })])
      expect(await cashier.push(one)).toMatchObject(DENIED);
    // A tier without an outlet and one for the cashier's own outlet are both within the right to
    // change products.
    await pushAll(cashier, tier({}), tier({ store_id: storeId }));
  });

  it('lets who keeps the products put damaged goods into the depot, and take none out', async () => {
    put('store_members', { id: TINY.cashier.memberId, role: 'cashier', pack_rights: ['products:update'] });
    put('inventory_locations', { id: 'depot', store_id: storeId, location_type: 'isolation' });
    const move = (location_id: string, quantity_change: number) =>
      row('inventory', 'update', randomUUID(), { product_id: COCOA.id, location_id, quantity_change });
    // Goods move as two rows, out of the floor and into the depot. The right covers both, but not
    // a negative change at the depot, whose location type is isolation.
    await pushAll(cashier, move(TINY.floorId, -3), move('depot', 3));
    expect(await cashier.push(move('depot', -3))).toMatchObject(DENIED);
  });

  it('lists a product only where it is asked to', async () => {
    const id = randomUUID();
    await pushAll(owner, row('products', 'create', id, { name: 'Unlisted', list_at_store: false }));
    // Listings are keyed by outlet and product, so a missing row means that the product was made
    // without being listed here.
    expect(stored('store_products', `${storeId}:${id}`)).toBeUndefined();
  });
});

it('lets whoever runs the sales team end a rep’s visit and day, and begin none', async () => {
  const at = '2025-03-10T09:00:00.000Z';
  const day = row('agent_duty_sessions', 'create', randomUUID(), { status: 'open', checkin_at: at });
  const visit = row('agent_visits', 'create', randomUUID(), {
    status: 'active',
    started_at: at,
    customer_id: customerId,
  });
  await pushAll(rep, day, visit);
  const ended_at = '2025-03-10T10:00:00.000Z';
  // The end of the day names the rep as the agent, although somebody else sends it.
  const endDay = row('agent_duty_sessions', 'update', day.entity_id, {
    ...{ agent_user_id: TINY.rep.id, status: 'checked_out', checkout_at: ended_at, checkout_kind: 'manager_force' },
  });
  const endVisit = row('agent_visits', 'update', visit.entity_id, {
    ...{ agent_user_id: TINY.rep.id, status: 'ended', ended_at },
  });
  for (const end of [endDay, endVisit]) expect(await cashier.push(end)).toMatchObject(DENIED);

  put('store_members', { id: TINY.cashier.memberId, pack_rights: ['agents:read', 'agents:manage', 'visits:read_all'] });
  // Fresh row ids make these new operations, rather than resends of the two that were just denied.
  await pushAll(cashier, { ...endDay, id: randomUUID() }, { ...endVisit, id: randomUUID() });
  expect(stored('agent_duty_sessions', day.entity_id)).toMatchObject({ status: 'checked_out', checkout_at: ended_at });
  expect(stored('agent_visits', visit.entity_id)).toMatchObject({ status: 'ended' });
  expect((await cashier.get(`/stores/${storeId}/agent-visits`)).data).toHaveLength(1);
  // The same rights do not let the cashier start a day or a visit of their own.
  for (const own of [day, visit])
    expect(await cashier.push({ ...own, id: randomUUID(), entity_id: randomUUID() })).toMatchObject(DENIED);
});

it('deletes a product only for whoever may do so at every outlet that has it', async () => {
  const kiosk = openSecondOutlet(server.store);
  put('store_members', { id: TINY.cashier.memberId, role: 'manager' });
  // The product is now listed at a second outlet too, while the manager's role was set on the
  // membership at the first.
  put('store_products', { store_id: kiosk.id, product_id: COCOA.id, is_active: true });
  const remove = () => row('products', 'delete', COCOA.id, { id: COCOA.id, deleted_at: new Date().toISOString() });
  // Refused with its own code and not as a plain denial, since the manager lacks the right at one
  // of the outlets only.
  expect(await cashier.push(remove())).toMatchObject({ success: false, code: 'PRODUCT_KEPT' });
  expect(stored('products', COCOA.id)?.deleted_at).toBeFalsy();
  expect(await owner.push(remove())).toMatchObject(OK);
  // Once the product is gone, the manager's delete asks for nothing more and is answered with
  // success, so a till that sends it late is not left with an error.
  expect(await cashier.push(remove())).toMatchObject(OK);
});
