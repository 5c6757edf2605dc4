/*
 * These tests take wallet and card payments through the HTTP routes as a cashier and then check
 * sales, stock and the customer's balance in the store. Time is driven by hand: the server's clock
 * runs ahead by a shared offset, and moving it lets a prompt be answered or a card page lapse
 * without waiting. A negative balance is store credit and a positive one is debt. Debts and credit
 * are mostly posted straight into the books, so a test starts from known amounts.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { postCredit } from '../../books/money/credit';
import { recordSale } from '../../books/money/sales';
import { settleCustomer } from '../../books/orders/settle-order';
import { balanceAt } from '../../books/stock/stock';
import { payDebtsOfEarlierPayments } from '../../payments/settle';
import { signIn, TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, customerId, floorId } = TINY;
const [COCOA] = TINY.products;
/**
 * Two at 4500 come to 9000, the sale total most tests below rely on.
 */
const LINE = { product_id: COCOA.id, quantity: 2, unit_price_cents: 4500, subtotal_cents: 9000 };

let server: TestServer;
let till: TestClient;
/**
 * Milliseconds added to the server's clock. It is not set back between tests, so later tests start
 * with a clock that is already ahead.
 */
let ahead = 0;
beforeEach(async () => {
  // The offset is read at each call of now, so raising it takes effect on a server that is already
  // running.
  server = await startTestServer({ now: () => new Date(Date.now() + ahead) });
  till = await signIn(server, TINY.cashier);
});
afterEach(() => server.stop());

const stock = () => balanceAt(server.store, storeId, COCOA.id, floorId);
const balance = () => server.store.get('customers', customerId)?.credit_balance_cents;

/**
 * Posts to the customer's account: a positive amount is debt, a negative one is money or credit.
 */
function post(amount_cents: number, more: object = {}): void {
  const row = { id: randomUUID(), store_id: storeId, customer_id: customerId, amount_cents, ...more };
  // The extra fields are spread a second time after type, so a caller can replace the derived
  // type, for instance with 'mobile_money'.
  server.store.change({}, (write) =>
    postCredit(write, server.store, { ...row, type: amount_cents > 0 ? 'debit' : 'payment', ...more }),
  );
}

/**
 * Runs both steps of a wallet payment with one body, because the proof holds only for the same
 * store, wallet, amount and idempotency key.
 */
async function prompt(more: object) {
  const body = { store_id: storeId, phone: '0244123456', channel: 'mtn', idempotency_key: randomUUID(), ...more };
  const { registration_proof } = await till.post('/payments/direct-receive/verify-number', body);
  // The body is spread after the proof, so a test that passes its own registration_proof overrides
  // the one just fetched.
  return till.post('/payments/direct-receive', { registration_proof, ...body });
}

/**
 * Moves the clock on by five seconds before asking, which gives an open prompt time to be
 * answered.
 */
function answered(reference: string) {
  ahead += 5000;
  return till.get(`/payments/verify/${reference}`);
}

/**
 * A sale of 9000 that is still owed. It is recorded without lines or movements, so the stock stays
 * as it was.
 */
function saleOnAccount(fulfillment_status = 'not_required'): string {
  const id = randomUUID();
  const header = {
    id,
    store_id: storeId,
    customer_id: customerId,
    total_cents: 9000,
    payment_method: 'on_account',
    payment_status: 'pending',
    metadata: { fulfillment_status },
    created_at: server.store.now().toISOString(),
  };
  server.store.change({}, (write) =>
    recordSale(write, server.store, { header, lines: [], movements: [], idempotencyKey: null }),
  );
  // The debt is a posting of its own, tied to the sale by transaction_id. Without it the balance
  // would not show what the sale owes.
  post(9000, { transaction_id: id });
  return id;
}

it('makes one sale of a wallet payment and store credit, however often it is asked', async () => {
  // 3000 of credit and 6000 from the wallet make up the 9000.
  post(-3000);
  const { payment_ref } = await prompt({
    amount_cents: 6000,
    sale_total_cents: 9000,
    customer_id: customerId,
    items: [LINE],
  });
  // A prompt moves no stock; that happens when the money arrives.
  expect(stock()).toBe(24);
  await answered(payment_ref);
  // Asking a second time must not make a second sale, which the single row below proves.
  expect(await answered(payment_ref)).toMatchObject({ status: 'paid', store_funds_status: 'in_escrow' });
  expect(server.store.all('sales')).toMatchObject([{ total_cents: 9000, buyer_payment_status: 'paid' }]);
  // 24 - 2 = 22 in stock, and -3000 + 3000 = 0 on the account.
  expect([stock(), balance()]).toEqual([22, 0]);
});

it.each([
  ['a delivery packed there', { fulfillment_mode: 'deliver_later', fulfillment_source_type: 'warehouse' }, false, 0],
  ['a seller who sells from it', {}, true, -2],
])('keeps the warehouse of %s', async (_, more, sellsFromIt, moved) => {
  const id = randomUUID();
  server.store.change({}, (write) => {
    const merchant_id = server.store.get('stores', storeId)?.merchant_id;
    write.put('inventory_locations', { id, merchant_id, store_id: storeId, location_type: 'warehouse', name: 'Depot' });
    // With this set, the warehouse is where the cashier's sales come from, and its stock drops by
    // two from nothing to -2.
    if (sellsFromIt) write.put('store_members', { id: TINY.cashier.memberId, sells_from_location_id: id });
  });
  const paid = await prompt({ amount_cents: 9000, items: [LINE], fulfillment_source_location_id: id, ...more });
  await answered(paid.payment_ref);
  expect(server.store.all('sales')).toMatchObject([{ source: { fulfillment_source_location_id: id } }]);
  // The shop floor keeps its 24 in both cases. A delivery leaves the warehouse untouched as well
  // at this point.
  expect([stock(), balanceAt(server.store, storeId, COCOA.id, id)]).toEqual([24, moved]);
});

it.each([
  ['approve', 9000, 'paid', 22],
  ['decline', 9000, 'failed', 24],
  // The till records that sale, with its store credit.
  ['approve', 6000, 'paid', 24],
])('a card page that says %s to %i of 9000', async (decision, amount_cents, status, left) => {
  // Credit of 3000 is exactly what the 6000 case needs for its payment to be allowed.
  post(-3000);
  const metadata = { store_id: storeId, customer_id: customerId, total_cents: 9000, cartItems: [LINE] };
  const { payment } = await till.post('/payments/initiate', {
    method: 'card',
    amount_cents,
    email: 'a@b.example',
    metadata,
  });
  expect((await fetch(payment.authorization_url)).headers.get('content-type')).toContain('text/html');
  const page = new TestClient(server.url);
  await page.post(`/provider/cards/${payment.reference}`, { decision });
  // A second decision on the same page has to be ignored: the declined payment stays failed, and
  // the approved one is not taken twice.
  await page.post(`/provider/cards/${payment.reference}`, { decision: 'approve' });
  expect(await answered(payment.reference)).toMatchObject({ status });
  // The credit stays at -3000 in all cases. With 6000 of 9000 the payment is paid but makes no
  // sale, so the stock stays at 24.
  expect([stock(), balance()]).toEqual([left, -3000]);
});

it('takes nothing on a card page that was left', async () => {
  const metadata = { store_id: storeId, customer_id: customerId, cartItems: [LINE] };
  const charge = { method: 'card', amount_cents: 9000, email: 'a@b.example', metadata };
  const { payment } = await till.post('/payments/initiate', charge);
  // After 31 minutes the page has lapsed, and the approval that follows finds a payment that is no
  // longer pending.
  ahead += 31 * 60_000;
  await new TestClient(server.url).post(`/provider/cards/${payment.reference}`, { decision: 'approve' });
  expect(await answered(payment.reference)).toMatchObject({ status: 'failed', pending: false });
});

// Each row spoils one thing in an otherwise good request for 9000. In the last one the time in the
// proof lies far ahead, so it is the signature that does not match.
it.each([
  ['store credit that is not there', { amount_cents: 6000, sale_total_cents: 9000, customer_id: customerId }, 400],
  ['more than the lines come to', { amount_cents: 9001 }, 400],
  ['a line that puts stock back', { items: [{ ...LINE, base_quantity: -2 }] }, 400],
  ['an unknown product', { items: [{ ...LINE, product_id: randomUUID() }] }, 404],
  ['a wallet that was not checked', { registration_proof: `${Date.now() * 2}.x` }, 409],
])('prompts nobody for %s', async (_, more, status) => {
  await expect(prompt({ amount_cents: 9000, items: [LINE], ...more })).rejects.toMatchObject({ status });
  // The refusal comes before anything is written: not even a failed payment is left behind.
  expect(server.store.all('provider_payments')).toEqual([]);
});

it('takes no payment from somebody who may not sell', async () => {
  // The role changes after the cashier has signed in, so the check has to go by the membership as
  // it is now.
  server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'storekeeper' }));
  await expect(prompt({ amount_cents: 9000, items: [LINE] })).rejects.toMatchObject({ status: 403 });
});

it('flags the second of two wallet payments for one sale', async () => {
  const sale_id = saleOnAccount();
  // Both prompts are accepted, since the sale still owes 9000 when each is started. The clash only
  // shows when the second payment is taken.
  const [first, second] = [
    await prompt({ sale_id, amount_cents: 9000 }),
    await prompt({ sale_id, amount_cents: 9000 }),
  ];
  expect(await answered(first.payment_ref)).toMatchObject({ status: 'paid' });
  expect(await answered(second.payment_ref)).toMatchObject({ double_payment_flagged: true });
  // The second 9000 is flagged and not booked as credit; otherwise the balance would be -9000.
  expect(balance()).toBe(0);
});

it('pays the oldest debts with money onto the account, also with what was taken before it did', async () => {
  const state = (id: string) => server.store.get('sales', id)?.buyer_payment_status;
  // Naming a customer but neither a sale nor items makes the payment go onto the account.
  const payAccount = async (amount_cents: number) => {
    const { payment_ref } = await prompt({ customer_id: customerId, amount_cents, visit_id: 'visit' });
    await answered(payment_ref);
    expect(server.store.all('credit_transactions').at(-1)).toMatchObject({ visit_id: 'visit' });
  };
  // A debt without a sale, dated before both sales, so it is the first to be paid.
  post(1000, { created_at: '2026-01-01T10:00:00.000Z' });
  const first = saleOnAccount();
  ahead += 1000;
  const second = saleOnAccount();
  // 12,000 covers the 1000, the first sale's 9000 and 2000 of the second. Of 19,000 owed, 7000
  // remains.
  await payAccount(12_000);
  expect([state(first), state(second), balance()]).toEqual(['paid', 'partially_paid', 7000]);
  // 7000 finishes the second sale, and the 1000 over becomes credit.
  await payAccount(8000);
  expect([state(second), balance()]).toEqual(['paid', -1000]);

  const { store } = server;
  const third = saleOnAccount();
  const earlier = {
    store_id: storeId,
    customer_id: customerId,
    pays_account: true,
    status: 'paid',
    amount_cents: 9000,
  };
  // The third sale brings the balance from -1000 to 8000, and this posting brings it back to
  // -1000. The money is thus in the books, but no debt has been marked as paid with it.
  post(-9000, { type: 'mobile_money' });
  store.change({}, (write) => write.put('provider_payments', { id: randomUUID(), ...earlier }));
  // Spreads money that is already booked over the open debts: the sale becomes paid while the
  // balance does not move.
  payDebtsOfEarlierPayments(store);
  expect([state(third), balance()]).toEqual(['paid', -1000]);

  // This one has been put on an order since, and has nothing left to pay.
  const order = saleOnAccount('placed');
  post(-9000, { type: 'mobile_money' });
  // Here the debt is settled along with the payment row, so the later run finds nothing to do.
  store.change({}, (write) => {
    write.put('provider_payments', { id: randomUUID(), ...earlier });
    settleCustomer(write, store, customerId);
  });
  // Both allocation tables are read, so a share added to either of them would make the comparison
  // fail.
  const shares = () => ['payment_allocations', 'payment_balance_allocations'].flatMap((table) => store.all(table));
  const before = shares();
  payDebtsOfEarlierPayments(store);
  expect([state(order), shares()]).toEqual(['paid', before]);
});

it('settles a sale with cash once, and takes its prompt back', async () => {
  const saleId = saleOnAccount();
  const { payment_ref } = await prompt({ sale_id: saleId, amount_cents: 9000 });
  const settle = () => till.post(`/payments/sales/${saleId}/settle-cash`, { store_id: storeId });
  // The prompt is still open at this point, so paying in cash has to cancel it.
  await settle();
  await expect(settle()).rejects.toMatchObject({ status: 409 });
  // The clock has moved far enough for an open prompt to be answered, yet this one stays
  // cancelled, so the customer does not pay twice.
  expect(await answered(payment_ref)).toMatchObject({ status: 'cancelled' });
  expect([balance(), server.store.get('sales', saleId)?.buyer_payment_status]).toEqual([0, 'paid']);
});

it("takes a partner's coupon only from its members, and charges no wallet once it is used up", async () => {
  const partner_id = randomUUID();
  const of = { merchant_id: TINY.merchantId, partner_id };
  server.store.change({}, (write) => {
    write.put('partners', { id: partner_id, merchant_id: TINY.merchantId, name: 'College' });
    write.put('partner_members', { ...of, id: randomUUID(), customer_id: customerId });
    // One redemption is allowed, so the first paid sale uses the coupon up.
    write.put('partner_coupons', { ...of, id: randomUUID(), code: 'TERM10', percent_off: 10, max_redemptions: 1 });
  });
  const preview = (customer_id: string) =>
    till.post(`/stores/${storeId}/partners/pos/preview-totals`, { customer_id, coupon_code: 'term10', items: [LINE] });
  // Both previews are made while the coupon is still free. The second offer is therefore good when
  // given and can only fail when it is paid.
  const [{ data: here }, { data: there }] = [await preview(customerId), await preview(customerId)];
  // Ten percent of 9000 is 900, which leaves the 8100 charged below. The code was typed in lower
  // case and is still found.
  expect(here.coupon.discount_cents).toBe(900);
  await expect(preview(TINY.walkInId)).rejects.toMatchObject({ status: 422 });

  const pay = (offer: object, customer_id: string = customerId) =>
    prompt({ ...offer, amount_cents: 8100, customer_id, coupon_code: 'TERM10', items: [LINE] });
  // The offer was made to a member, so it does not hold for another customer.
  await expect(pay(here, TINY.walkInId)).rejects.toMatchObject({ status: 400 });
  expect(await answered((await pay(here)).payment_ref)).toMatchObject({ status: 'paid' });
  await expect(pay(there)).rejects.toMatchObject({ body: { error: 'This coupon has been used up.' } });
});
