import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { withLocalDb } from '@/db';
import { NO_SELLING_JOB } from '@/lib/access/may-sell';
import { newCartLine } from '@/lib/cart/line-pricing';
import type { CartLine } from '@/lib/cart/records';
import type { CatalogProduct } from '@/lib/catalog/product';
import { type CashTenderResult, previewCash } from '@/lib/checkout/cash-tender';
import type { CheckoutSale } from '@/lib/checkout/checkout-sale';
import { toTransactionItem } from '@/lib/checkout/transaction-items';
import { newId } from '@/lib/ids';
import { filterReportRows, searchTextOf } from '@/lib/orders/report/filters';
import { GHANA_DEFAULT_TAX_COMPONENTS } from '@/lib/tax';
import { links } from '@/platform/links';
import { seedOfflineMembershipsForUser } from '@/services/access/offline-passcode';
import { productService } from '@/services/catalog/product-service';
import { customerService } from '@/services/customers';
import { orderReportsService } from '@/services/orders/report';
import { listCustomerDebtLines } from '@/services/receivables/debt-lines';
import { recordCustomerPaymentWithAllocations, recordCustomerSettlement } from '@/services/receivables/payments';
import { sync } from '@/services/receivables/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { downloadAndBootstrapStore } from '@/services/sync/store/download';
import { useCartStore, useParkedTillStore } from '@/stores/cart';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { postCredit } from '../../../../server/books/money/credit';
import { recordSale } from '../../../../server/books/money/sales';
import { balanceAt, moveStock } from '../../../../server/books/stock/stock';
import { signIn, TestClient } from '../../../../server/test-client';
import { TINY } from '../../../../server/testing';
import { captureDeliverySaleStock } from '../delivery-stock';
import { clearCache } from '../online-payments';
import { followUpCharges } from '../online-payments/under-way';
import { WalletPrompt } from '../online-payments/wallet-prompt';
import { getSaleDetail } from '../records/sale-records';
import { pauseLiveTill } from '../till/till-session';
import { type Ask, previewPosCouponTotals, type Tender, takeTender } from '.';
import { approveWithPasscode, listPriceApprovers } from './agreed-prices';
import { recheckCartStock } from './stock-check';

const server = withSignedInCashier();
afterEach(clearCache);

const { storeId, customerId } = TINY;
const [COCOA] = TINY.products;
const LINE: Partial<CartLine> = { product_id: COCOA.id, name: COCOA.name, price_cents: 4500, quantity: 2 };
const CARD: Tender = { method: 'card', email: 'adwoa@shop.example' };

/** At the server, as another till would. */
function post(amount_cents: number): void {
  const { store } = server();
  const row = { id: newId(), store_id: storeId, customer_id: customerId, amount_cents };
  store.change({}, (write) => postCredit(write, store, { ...row, type: amount_cents > 0 ? 'debit' : 'payment' }));
}

/** A sale of 90.00 to a customer with that balance. */
async function saleTo(balanceCents: number, more: Partial<CheckoutSale> = {}, settings = {}): Promise<CheckoutSale> {
  post(balanceCents);
  server().store.change({}, (write) => write.put('store_settings', { store_id: storeId, ...settings }));
  await downloadAndBootstrapStore(storeId);
  return {
    register: { store_id: storeId, cashier_id: TINY.cashier.id, cashier_name: 'Kofi' },
    cartMark: newId(),
    items: [
      toTransactionItem(LINE as CartLine, { components: GHANA_DEFAULT_TAX_COMPONENTS, taxEnabled: true }, null, 'GHS'),
    ],
    chargeCents: 9000,
    currency: 'GHS',
    customer: await customerService.getCustomerById(customerId),
    fulfillmentMode: 'take_now',
    coupon: null,
    activeVisit: null,
    partnerPricing: null,
    salePartnerId: null,
    isFieldWorkspace: false,
    chequesAllowed: true,
    ...more,
  };
}

const says = (answer: boolean) => vi.fn<Ask>(async () => answer);
const balance = async () => (await customerService.getCustomerById(customerId))?.credit_balance_cents;
const localSales = () =>
  withLocalDb((db) => db.getAllAsync('SELECT payment_method, total_cents, tax_cents FROM transactions'));
const charges = () => server().store.all('provider_payments');

/** How the sales were paid that "Sales" finds by the number in these words. */
async function salesToReturn(message: string | null | undefined) {
  const words = /Give this money back by returning sale (#\w{6})\. If you can't do that, tell the owner\.$/;
  const number = words.exec(message ?? '')?.[1];
  if (!number) return [];
  await sync();
  const { orders } = await orderReportsService.getSnapshot({ storeId });
  const rows = orders.map((row) => ({ ...row, searchText: searchTextOf(row, 'Africa/Accra') }));
  return filterReportRows(rows, { origin: 'all', statuses: [] }, [], number).map((row) => row.paymentMethod);
}

function cash(sale: CheckoutSale, cents: number, more = {}): Tender {
  const account = {
    isNamed: sale.customer !== null,
    balanceCents: sale.customer?.credit_balance_cents ?? 0,
    olderDebts: [],
  };
  return { method: 'cash', cash: { ...previewCash({ ...sale, ...account, formatMoney: String }, cents), ...more } };
}

it('says “kg” of what was weighed, on the receipt and when it is looked up, and stores no name that goes without saying', async () => {
  const kilo = { id: newId(), name: 'Kilogram', abbreviation: 'kg', type: 'weight', is_active: true };
  server().store.change({}, (write) => write.put('global_units', kilo));
  const option = {
    uom_id: kilo.id,
    uom_name: kilo.name,
    uom_abbreviation: 'kg',
    uom_type: kilo.type,
    sell_price_cents: 4500,
  };
  const rice = {
    ...COCOA,
    base_uom_id: kilo.id,
    price_cents: 4500,
    sell_options: [option],
  } as unknown as CatalogProduct;
  const line = newCartLine(rice, rice.sell_options?.[0] ?? null, null);
  const tax = { components: GHANA_DEFAULT_TAX_COMPONENTS, taxEnabled: true };
  const sale = await saleTo(0, { items: [toTransactionItem(line, tax, null, 'GHS')], chargeCents: 4500 });
  const named = { items: [{ selected_uom_abbreviation: 'kg' }] };
  const outcome = await takeTender(sale, cash(sale, 4500), says(true));
  expect(outcome).toMatchObject({ sale: named });
  const [stored] = await readRows('SELECT sale_id, selected_uom_abbreviation AS unit FROM sale_items');
  expect(stored?.unit).toBeNull();
  const detail = await getSaleDetail(storeId, String(stored?.sale_id));
  expect(detail?.items).toMatchObject([{ selectedUomAbbreviation: 'kg' }]);
});

it.each([
  ['a card alone is a sale of the server', 0, 9000, 1, 0],
  ['a card with store credit is one sale of the till', -3000, 6000, 0, 1],
])('finds a card paid after "Close", and takes no cash: %s', async (_, balanceCents, charged, onServer, onTill) => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const sale = await saleTo(balanceCents);
  expect(await takeTender(sale, CARD, says(false))).toEqual({ kind: 'stopped' });
  await takeTender(sale, CARD, says(false));
  await new TestClient(server().url).post(`/provider/cards/${charges()[0]?.id}`, { decision: 'approve' });

  expect(await takeTender(sale, cash(sale, 9000), says(true))).toMatchObject({ sale: { payment_method: 'card' } });
  expect(charges()).toMatchObject([{ amount_cents: charged }]);
  expect([server().store.all('sales').length, (await localSales()).length, await balance()]).toEqual([
    onServer,
    onTill,
    0,
  ]);
  const sales = onTill ? await readRows('SELECT payment_ref FROM transactions') : server().store.all('sales');
  expect(sales).toMatchObject([{ payment_ref: charges()[0]?.id }]);
});

it.each([
  [0, 'Paid twice', ['card']],
  [-3000, 'Card payment without a sale', []],
])(
  'tells of a card that is paid after cash was taken all the same, with a balance of %d',
  async (owed, title, back) => {
    vi.spyOn(links, 'open').mockResolvedValue();
    const sale = await saleTo(owed);
    await takeTender(sale, CARD, says(false));
    expect(await takeTender(sale, cash(sale, 9000), says(true))).toMatchObject({ sale: { payment_method: 'cash' } });
    await new TestClient(server().url).post(`/provider/cards/${charges()[0]?.id}`, { decision: 'approve' });
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 });
    onTestFinished(() => void vi.useRealTimers());
    await followUpCharges(storeId);
    await followUpCharges(storeId);
    const { notices } = useNoticeStore.getState();
    for (const notice of notices) answerNotice(notice);
    expect(notices).toMatchObject([{ title }]);
    expect(await salesToReturn(notices[0]?.message)).toEqual(back);
  },
);

it.each([
  ['who waits for it', false],
  ['whoever is at the till later, with its number', true],
])('names the sale to return where a wallet pays after cash was taken on a poor line: to %s', async (_, isLeft) => {
  const sale = await saleTo(0);
  const wallet = { storeId, amountCents: 9000, items: sale.items, cart: sale };
  const prompt = new WalletPrompt({ sale: wallet, onPaid: vi.fn(), onCancel: vi.fn() }, '0244123456');
  const leave = prompt.show();
  onTestFinished(leave);
  await prompt.checkWallet();
  await prompt.promptCustomer();
  server().faults.next(/cancel$/, { kind: 'no-answer' });
  await takeTender(sale, cash(sale, 9000), says(true));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + (isLeft ? 600_000 : 5000) });
  onTestFinished(() => void vi.useRealTimers());
  if (isLeft) {
    leave();
    await followUpCharges(storeId);
    const [notice] = useNoticeStore.getState().notices;
    if (notice) answerNotice(notice);
    expect(notice?.message).toContain(', asked of 0244123456, has arrived');
    return expect(await salesToReturn(notice?.message)).toEqual(['mobile_money']);
  }
  const { getState } = prompt.state;
  await vi.waitFor(() => prompt.check().then(() => expect(getState().stage).toBe('review')));
  expect(await salesToReturn(getState().message)).toEqual(['mobile_money']);
});

it.each([
  ['is followed up', true],
  ['comes up at the next sale of its customer', false],
])(
  'leaves in a paused sale what was added once its card page was open, and says so when that %s',
  async (_, isLate) => {
    vi.spyOn(links, 'open').mockResolvedValue();
    const sale = await saleTo(0);
    await takeTender(sale, CARD, says(false));
    const line = { ...LINE, id: 'cocoa', quantity: 5 } as CartLine;
    useCartStore.setState({ items: [line], mark: sale.cartMark, storeId });
    pauseLiveTill();
    await new TestClient(server().url).post(`/provider/cards/${charges()[0]?.id}`, { decision: 'approve' });
    const ask = says(false);
    if (isLate) {
      vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 });
      onTestFinished(() => void vi.useRealTimers());
      await followUpCharges(storeId);
    } else await takeTender({ ...sale, cartMark: newId() }, cash(sale, 9000), ask);
    const { notices } = useNoticeStore.getState();
    for (const notice of notices) answerNotice(notice);
    const message = expect.stringMatching(/has arrived. Paid: 2 × .*Still to be paid: 3 × /);
    expect([...notices, ...ask.mock.calls.flat()]).toMatchObject([{ title: 'Payment received', message }]);
    expect(useParkedTillStore.getState().sessions).toMatchObject([{ cart: { items: [{ quantity: 3 }] } }]);
  },
);

it('sells one cart once, though two tabs press at the same moment', async () => {
  const sale = await saleTo(0);
  const tabs = await Promise.all([1, 2].map(() => takeTender(sale, cash(sale, 9000), says(true))));
  expect(tabs.map(({ kind }) => kind).sort()).toEqual(['cart-paid', 'sold']);
  expect(await takeTender(sale, { method: 'on_account' }, says(true))).toMatchObject({ kind: 'cart-paid' });
  expect(await takeTender(sale, CARD, says(true))).toMatchObject({ kind: 'cart-paid' });
  expect([(await localSales()).length, charges().length]).toEqual([1, 0]);
});

it('takes no money from the hands of somebody whose job has no selling in it', async () => {
  const sale = await saleTo(0);
  await withLocalDb((db) => db.getAllAsync("UPDATE store_members SET role = 'storekeeper' RETURNING id"));
  expect(await takeTender(sale, cash(sale, 9000), says(true))).toMatchObject({ message: NO_SELLING_JOB });
  expect(await takeTender(sale, CARD, says(true))).toMatchObject({ message: NO_SELLING_JOB });
  expect([await localSales(), charges()]).toEqual([[], []]);
});

it('lets a paid card stand as it was charged, whatever was changed since', async () => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const charged = await saleTo(0, { customer: null });
  await takeTender(charged, CARD, says(false));
  const [line = expect.unreachable()] = charged.items;
  const since = { ...charged, items: [{ ...line, quantity: 5 }], chargeCents: 22_500 };
  const ask = says(false);
  expect(await takeTender(since, cash(since, 22_500), ask)).toEqual({ kind: 'stopped' });
  expect(ask.mock.calls).toMatchObject([[{ title: 'The card can still be charged' }]]);

  await new TestClient(server().url).post(`/provider/cards/${charges()[0]?.id}`, { decision: 'approve' });
  expect(await takeTender(since, cash(since, 22_500), says(true))).toMatchObject({
    sale: { payment_method: 'card', total_amount_cents: 9000, items: [{ quantity: 2 }] },
  });
  expect(await localSales()).toEqual([]);
  expect(await takeTender(since, cash(since, 22_500), says(true))).toMatchObject({ kind: 'cart-paid' });
});

it('opens a new card page for another total, once the cashier knows of the first', async () => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const sale = await saleTo(0);
  await takeTender(sale, CARD, says(false));
  const half: Partial<CartLine> = { ...LINE, quantity: 1 };
  const tax = { components: GHANA_DEFAULT_TAX_COMPONENTS, taxEnabled: true };
  const less = { ...sale, items: [toTransactionItem(half as CartLine, tax, null, 'GHS')], chargeCents: 4500 };
  expect(await takeTender(less, CARD, says(false))).toEqual({ kind: 'stopped' });
  const goesOn = says(false).mockResolvedValueOnce(true);
  await takeTender(less, CARD, goesOn);
  expect(goesOn.mock.calls.map(([{ title }]) => title)).toEqual(['The card can still be charged', 'Complete Payment']);
  // With the first total again, it is the first page that is gone on with.
  await takeTender(sale, CARD, says(false).mockResolvedValueOnce(true));
  expect(charges().map((charge) => charge.amount_cents)).toEqual([9000, 4500]);

  // Store credit for all of it would be a second payment as well.
  post(-9000);
  await sync();
  const customer = await customerService.getCustomerById(customerId);
  expect(await takeTender({ ...less, customer }, CARD, says(false))).toEqual({ kind: 'stopped' });
});

it('asks about a second card page also when the first has paid a part of the cart', async () => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const sale = await saleTo(0, { customer: null });
  const tax = { components: GHANA_DEFAULT_TAX_COMPONENTS, taxEnabled: true };
  const of = (quantity: number) => ({
    ...sale,
    items: [toTransactionItem({ ...LINE, quantity } as CartLine, tax, null, 'GHS')],
    chargeCents: quantity * 4500,
  });
  await takeTender(sale, CARD, says(false));
  await takeTender(of(5), CARD, says(false).mockResolvedValueOnce(true));
  await new TestClient(server().url).post(`/provider/cards/${charges()[0]?.id}`, { decision: 'approve' });
  expect(await takeTender(of(5), cash(of(5), 22_500), says(false))).toMatchObject({ kind: 'sold' });

  useCartStore.setState({ items: [{ ...LINE, quantity: 5 } as CartLine], mark: sale.cartMark });
  useCartStore.getState().takeOutPaid(sale.items);
  const rest = { ...of(3), cartMark: useCartStore.getState().mark };
  const ask = says(false);
  expect(await takeTender(rest, cash(rest, 13_500), ask)).toEqual({ kind: 'stopped' });
  expect(ask.mock.calls).toMatchObject([[{ title: 'The card can still be charged' }]]);
});

it.each([
  ['was spent elsewhere', 3000],
  ['has grown', -2000],
])('records a paid card with its store credit, though that %s and the goods are no longer sold', async (_, change) => {
  vi.spyOn(links, 'open').mockResolvedValue();
  onTestFinished(() => useCartStore.getState().clearLiveSale());
  const sale = await saleTo(-3000);
  await takeTender(sale, CARD, says(false));
  post(change);
  await sync();
  useCartStore.setState({ items: [{ ...LINE, unavailable_reason: 'No longer sold here' } as CartLine] });

  await new TestClient(server().url).post(`/provider/cards/${charges()[0]?.id}`, { decision: 'approve' });
  expect(await takeTender(sale, CARD, says(true))).toMatchObject({ kind: 'sold' });
  await sync();
  expect([await balance(), server().store.get('customers', customerId)?.credit_balance_cents]).toEqual([
    change,
    change,
  ]);
});

it('sells on a visit from the van that the rep has now, and books a delivery from the shelf', async () => {
  onTestFinished(() => useCartStore.getState().clearLiveSale());
  const sale = await saleTo(0);
  const userId = TINY.cashier.id;
  const van = { store_id: storeId, location_type: 'agent_bag' };
  await insertRow('inventory_locations', { ...van, id: 'given-away', assigned_user_id: TINY.owner.id });
  await insertRow('inventory_locations', { ...van, id: 'own', assigned_user_id: userId });
  await insertRow('inventory_balances', { id: 'own', location_id: 'own', product_id: COCOA.id, quantity_base: 8 });
  const cart = useCartStore.getState;
  cart().startActiveVisit({ visitId: 'visit', customerId, startedAt: '', bagLocationId: 'given-away' });
  useCartStore.setState({ items: [{ ...LINE, base_quantity: 2 } as CartLine] });

  expect(await recheckCartStock({ storeId, userId, isFieldWorkspace: true })).toBeNull();
  const onVisit = { ...sale, activeVisit: cart().activeVisit };
  await takeTender(onVisit, cash(sale, 9000), says(true));
  const booked = await takeTender({ ...onVisit, cartMark: newId() }, { method: 'cod' }, says(true));
  if (booked.kind === 'sold') await captureDeliverySaleStock({ saleId: booked.sale.id, storeId });
  const taken = await readRows(
    "SELECT location_id FROM inventory_adjustments WHERE reference_type = 'sale' ORDER BY rowid",
  );
  expect(taken).toEqual([{ location_id: 'own' }, { location_id: TINY.floorId }]);
});

it.each([
  ['sells', cash],
  ['packs an order of', () => ({ method: 'cod' }) as const],
])('%s the last carton of fish, though it weighs less than it should', async (_, tender) => {
  onTestFinished(() => useCartStore.getState().clearLiveSale());
  const { store } = server();
  const [kilo, carton] = [newId(), newId()];
  store.change({}, (write) => {
    write.put('global_units', { id: kilo, name: 'Kilogram', abbreviation: 'kg', type: 'mass', is_active: true });
    write.put('global_units', { id: carton, name: 'Carton', abbreviation: 'ctn', type: 'count', is_active: true });
    write.put('products', { id: COCOA.id, base_uom_id: kilo });
    for (const unit of store.ofProduct('product_uom_stacks', COCOA.id))
      write.put('product_uom_stacks', { id: unit.id, deleted_at: new Date().toISOString() });
    for (const [uom_id, conversion_factor] of [
      [kilo, 1],
      [carton, 15],
    ] as const) {
      const unit = { id: newId(), product_id: COCOA.id, uom_id, conversion_factor, allow_selling: true };
      write.put('product_uom_stacks', { ...unit, is_fractional: uom_id === kilo });
    }
    const weighed = { storeId, productId: COCOA.id, locationId: TINY.floorId, type: 'received' };
    moveStock(write, store, { ...weighed, id: newId(), change: 43.1 - COCOA.stock });
  });
  const sale = await saleTo(0);
  const { items, addToCart } = useCartStore.getState();
  expect(items).toEqual([]);
  const [fish] = (await productService.loadRegisterCatalog(storeId)).filter(({ id }) => id === COCOA.id);
  const sellOption = fish?.sell_options?.find(({ uom_id }) => uom_id === carton);
  if (fish) addToCart({ product: fish, sellOption, quantityToAdd: 3 });
  const seller = { storeId, userId: TINY.cashier.id, isFieldWorkspace: false };
  expect(await recheckCartStock(seller)).toBeNull();

  const tax = { components: GHANA_DEFAULT_TAX_COMPONENTS, taxEnabled: true };
  const cartons = useCartStore.getState().items.map((line) => toTransactionItem(line, tax, null, 'GHS'));
  const ofFish = { ...sale, items: cartons, chargeCents: useCartStore.getState().getTotal() };
  const sold = await takeTender(ofFish, tender(ofFish, ofFish.chargeCents), says(true));
  if (sold.kind === 'sold') await captureDeliverySaleStock({ saleId: sold.sale.id, storeId });
  await sync();
  const here = await readRows(`SELECT quantity_base FROM inventory_balances WHERE product_id = '${COCOA.id}'`);
  expect([here, balanceAt(store, storeId, COCOA.id, TINY.floorId)]).toEqual([[{ quantity_base: -1.9 }], -1.9]);
});

it('says so when a card pays a cart that was paid in another tab', async () => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const sale = await saleTo(0);
  const pressVerify = vi.fn<Ask>(async () => {
    await takeTender(sale, cash(sale, 9000), says(true));
    await new TestClient(server().url).post(`/provider/cards/${charges()[0]?.id}`, { decision: 'approve' });
    return true;
  });
  const outcome = await takeTender(sale, CARD, pressVerify);
  const message = expect.stringContaining('₵90.00 has come in for it a second time');
  expect(outcome).toMatchObject({ kind: 'cart-paid', message });
  expect(await salesToReturn(outcome.kind === 'cart-paid' ? outcome.message : '')).toEqual(['card']);
});

it("doesn't take an abandoned sale's card as payment for the next sale of the same goods", async () => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const abandoned = await saleTo(0, { customer: null });
  await takeTender(abandoned, CARD, says(false));
  await new TestClient(server().url).post(`/provider/cards/${charges()[0]?.id}`, { decision: 'approve' });

  const next = { ...abandoned, cartMark: newId() };
  expect(await takeTender(next, cash(next, 9000), says(true))).toMatchObject({ sale: { payment_method: 'cash' } });
});

it('asks before it takes cash for a sale whose card cannot be verified', async () => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const sale = await saleTo(0);
  await takeTender(sale, CARD, says(false));
  server().faults.always(/payments\/verify/, { kind: 'status', status: 403 });
  expect(await takeTender(sale, cash(sale, 9000), says(false))).toEqual({ kind: 'stopped' });
  expect(await localSales()).toEqual([]);
});

it('asks again while a card is not confirmed', async () => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const ask = says(false).mockResolvedValueOnce(true);
  await takeTender(await saleTo(0), CARD, ask);
  expect(ask.mock.calls.map(([{ title }]) => title)).toEqual(['Complete Payment', 'Payment not confirmed yet']);
});

it.each([
  ['the cashier goes on', true, false, 'sold', 9000],
  ['the cashier cancels', false, false, 'stopped', 0],
  ['a sales rep is not asked', true, true, 'refused', 0],
])('over the credit limit: %s', async (_, answer, isFieldWorkspace, kind, owed) => {
  const sale = await saleTo(0, { isFieldWorkspace }, { default_credit_limit_cents: 5000 });
  expect(await takeTender(sale, { method: 'on_account' }, says(answer))).toMatchObject({ kind });
  expect(await balance()).toBe(owed);
});

it.each([
  [0, 3000, 4000],
  [-1000, 2000, 3000],
])('holds a part payment and a delivery against the credit limit too, from %d', async (before, tooLittle, enough) => {
  const sale = await saleTo(before, {}, { default_credit_limit_cents: 5000 });
  const kindOf = async (tender: Tender) => (await takeTender(sale, tender, says(false))).kind;
  expect([await kindOf(cash(sale, tooLittle)), await kindOf({ method: 'cod' })]).toEqual(['stopped', 'stopped']);
  expect(await kindOf(cash(sale, enough))).toBe('sold');
  expect(await balance()).toBe(5000);
});

it.each<[string, Partial<CheckoutSale>, number]>([
  ['too little cash from a walk-in', { customer: null }, 5000],
  ['a delivery to a walk-in', { customer: null, fulfillmentMode: 'deliver_later' }, 9000],
  ["another outlet's customer", { customer: { id: customerId, name: 'Adwoa', store_id: newId() } }, 9000],
])('records nothing for %s', async (_, more, cents) => {
  const sale = await saleTo(0, more);
  expect((await takeTender(sale, cash(sale, cents), says(true))).kind).not.toBe('sold');
  expect(await localSales()).toEqual([]);
});

it("takes no cash for debts that a colleague's payment has cleared", async () => {
  const sale = await saleTo(5000);
  const counted = cash(sale, 14_000, { debtCleared: 5000 });
  post(-5000);
  await sync();
  expect(await takeTender(sale, counted, says(true))).toMatchObject({ kind: 'refused', alertTitle: 'Debts changed' });
  expect(await localSales()).toEqual([]);
});

describe('cash that pays an older sale first', () => {
  const [older, later] = [newId(), newId()];
  const owes = (id: string, cents: number) =>
    server().store.change({}, (write) => {
      const of = { store_id: storeId, customer_id: customerId };
      const header = { id, ...of, total_cents: cents, payment_method: 'on_account', payment_status: 'completed' };
      recordSale(write, server().store, { header, lines: [], movements: [], idempotencyKey: null });
      postCredit(write, server().store, { id: newId(), ...of, transaction_id: id, type: 'debit', amount_cents: cents });
    });
  const count = async (sale: CheckoutSale, cents: number): Promise<Tender> => {
    const { pickable } = await listCustomerDebtLines(storeId, customerId);
    const account = { isNamed: true, balanceCents: (await balance()) ?? 0, olderDebts: pickable };
    return { method: 'cash', cash: previewCash({ ...sale, ...account, formatMoney: String }, cents) };
  };

  it('is taken beside store credit that was never put on that sale', async () => {
    const sale = await saleTo(0);
    const topUp = { amountCents: 5000, type: 'payment' } as const;
    await recordCustomerSettlement({ storeId, customerId, idempotencyKey: newId(), money: topUp });
    owes(older, 4500);
    await sync();
    const counted = await count(sale, 8500);
    expect(counted).toMatchObject({ cash: { creditApplied: 500, debtCleared: 4500 } });
    expect(await takeTender(sale, counted, says(true))).toMatchObject({ kind: 'sold' });
  });

  it('is counted again when a colleague has taken money for that one, and another is still owed', async () => {
    const sale = await saleTo(0);
    owes(older, 4500);
    owes(later, 4500);
    await sync();
    const counted = await count(sale, 4500);
    await recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents: 4500, type: 'payment' });
    expect(await takeTender(sale, counted, says(true))).toMatchObject({ alertTitle: 'Debts changed' });
    expect(await takeTender(sale, await count(sale, 4500), says(true))).toMatchObject({ kind: 'sold' });
  });
});

function cheque(amountText: string, beside: CashTenderResult | null = null): Tender {
  const dates = { chequeDate: '2026-01-05', dueDate: '2026-01-05' };
  const entry = { amountText, chequeNumber: '000123', bankCode: 'gcb', photoUrl: null, ...dates };
  return { method: 'cheque', entry, banksCount: 1, cash: beside };
}

it('holds what a cheque leaves over against the credit limit', async () => {
  const sale = await saleTo(0, {}, { default_credit_limit_cents: 5000, block_business_credit_limit: 1 });
  expect(await takeTender(sale, cheque('39.99'), says(true))).toMatchObject({ kind: 'refused' });
  expect(await takeTender(sale, cheque('40.00'), says(true))).toMatchObject({ kind: 'sold' });
});

it('records cash and the cheque for the rest as one sale', async () => {
  const sale = await saleTo(0);
  const first = await takeTender(sale, cash(sale, 4000, { balanceByCheque: true }), says(true));
  if (first.kind !== 'rest-by-cheque') throw new Error(first.kind);
  expect(await localSales()).toEqual([]);

  await takeTender(sale, cheque('₵50.00', first.cash), says(true));
  expect(await localSales()).toMatchObject([{ payment_method: 'cheque', total_cents: 9000 }]);
  expect(await balance()).toBe(5000);
});

it.each(['cash', 'card'])('takes a member’s coupon off a sale by %s and its tax, and uses it up', async (method) => {
  vi.spyOn(links, 'open').mockResolvedValue();
  const { store } = server();
  store.change({}, (write) => {
    const of = { merchant_id: TINY.merchantId, partner_id: 'college' };
    write.put('partners', { id: 'college', merchant_id: TINY.merchantId, name: 'College', is_active: true });
    write.put('partner_members', { ...of, id: 'member', customer_id: customerId });
    write.put('partner_coupons', { ...of, id: 'coupon', code: 'TERM', percent_off: 20, max_redemptions: 1 });
  });
  const sale = await saleTo(0);
  const items = sale.items.map((item) => ({ ...item, selected_uom_id: item.selected_uom_id ?? null }));
  const asked = { customer_id: customerId, coupon_code: 'term', items };
  const { discountCents, validation } = await previewPosCouponTotals(storeId, asked);
  const less = { ...sale, chargeCents: 9000 - discountCents, coupon: { code: 'term', discountCents, validation } };

  if (method === 'cash') {
    await takeTender(less, cash(less, 10_000), says(true));
    expect(await localSales()).toMatchObject([{ total_cents: 7200, tax_cents: 1200 }]);
    await sync();
  } else {
    await takeTender(less, CARD, says(false));
    await new TestClient(server().url).post(`/provider/cards/${charges()[0]?.id}`, { decision: 'approve' });
  }
  expect(store.all('sales')).toMatchObject([{ total_cents: 7200, discount_cents: 1800 }]);
  expect(store.all('job_exceptions')).toEqual([]);
  expect(await previewPosCouponTotals(storeId, asked)).toMatchObject({ message: 'This coupon has been used up.' });
  const message = 'Partner deals need an internet connection';
  for (const fault of [{ kind: 'no-answer' }, { kind: 'not-json', status: 502 }] as const) {
    server().faults.next(/preview-totals$/, fault);
    expect(await previewPosCouponTotals(storeId, asked)).toEqual({ discountCents: 0, message });
  }
});

it('takes as approval only the passcode of the chosen person, who holds the right', async () => {
  await saleTo(0);
  const approvers = await listPriceApprovers(storeId);
  expect(approvers.map(({ userId }) => userId)).toEqual([TINY.owner.id]);
  const as = (person: typeof TINY.owner) => ({ memberId: person.memberId, userId: person.id, role: '', label: '' });

  await expect(approveWithPasscode(storeId, as(TINY.owner), TINY.cashier.passcode)).rejects.toThrow('Incorrect');
  await expect(approveWithPasscode(storeId, as(TINY.cashier), TINY.cashier.passcode)).rejects.toThrow('cannot approve');
  expect(await approveWithPasscode(storeId, as(TINY.owner), TINY.owner.passcode)).toMatchObject({
    approverUserId: TINY.owner.id,
  });
});

it('takes the approval of a colleague who was given the right by a role pack, and never signed in here since', async () => {
  await saleTo(0);
  const { rep, merchantId } = TINY;
  const owner = await signIn(server(), TINY.owner);
  const { pack } = await owner.post(`/merchants/${merchantId}/role-packs`, { name: 'Lead', role_ids: ['discounts'] });
  const job = { role: 'supervisor', pack_ids: [pack.id] };
  await owner.patch(`/stores/${storeId}/staff/${rep.memberId}/role`, job);
  await sync();
  // The list of somebody's outlets doesn't say what they may do there.
  await seedOfflineMembershipsForUser(rep.id, [{ id: storeId, membershipId: rep.memberId }]);
  const approver = (await listPriceApprovers(storeId)).find(({ userId }) => userId === rep.id);
  expect(approver && (await approveWithPasscode(storeId, approver, rep.passcode))).toMatchObject({
    approverUserId: rep.id,
  });

  await owner.patch(`/stores/${storeId}/staff/${rep.memberId}/role`, { ...job, pack_ids: [] });
  await sync();
  expect((await listPriceApprovers(storeId)).map(({ userId }) => userId)).toEqual([TINY.owner.id]);
});
