/*
 * Books orders at a till, syncs them with a test server, edits their lines and checks what becomes
 * of totals, account, taxes, discounts and prices. Most cases start from `book`, whose context
 * supplies the line ids that the edits reuse. An edit states all the lines that the order shall
 * have: a known id changes its line, a new id adds one, and a line left out is gone. Where a case
 * syncs after the edit, its result must hold on both sides.
 */
import { expect, it } from 'vitest';
import { withLocalDb } from '@/db';
import { applyQuantityToCartLine, newCartLine } from '@/lib/cart/line-pricing';
import { DEFAULT_CUSTOMER_NAME } from '@/lib/customers/walk-in';
import { newId } from '@/lib/ids';
import { bookingPriceCents } from '@/lib/orders/booking-edit';
import { buildReceiptTaxSummary } from '@/lib/receipts/figures';
import { saleLookTransaction } from '@/lib/receipts/source-receipt';
import { productService } from '@/services/catalog/product-service';
import { loadPartnerPriceBookForCustomer } from '@/services/customers/partner-pricing';
import { updateCustomer } from '@/services/customers/update';
import { getOrCreateDefaultCustomer } from '@/services/customers/walk-in';
import { listCustomerDebtLines } from '@/services/receivables';
import { confirmPosCodPaymentLocally } from '@/services/sales/collect';
import { getSaleDetail } from '@/services/sales/records/sale-records';
import { cocoaFor, readBalance, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../server/testing';
import { touched } from '../../../test/touched';
import { loadRepBookingEditContext, saveRepBookingEdit } from './booking-edit';
import { commitShortPick } from './short-pick';
import { changeOrderStage } from './stages';

const { storeId, merchantId, customerId, pieceId, products } = TINY;
const server = withOpenTill();

/**
 * Sells 2 pieces at 1000 cents each for later delivery, unless `more` overrides that. The sync
 * comes before the context is loaded, so that the server has the order by then. If the context
 * can't be loaded, the booking itself rejects.
 */
async function book(method: string, more = {}) {
  const orderId = await sell(
    cocoaFor(2000, method, 2000, { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later', ...more }),
  );
  await runSyncCycle('manual');
  return { orderId, context: await loadRepBookingEditContext(storeId, orderId) };
}

// The balance is what the edited order is worth less what was paid. With 2000 paid in cash, 3
// pieces leave 1000 owed and 1 piece leaves a credit of 1000. On account or on delivery nothing
// has been paid, so the whole new total is owed.
it.each([
  { method: 'cash', quantity: 3, balance: 1000 },
  { method: 'cash', quantity: 1, balance: -1000 },
  { method: 'on_account', quantity: 1, balance: 1000 },
  { method: 'cod', quantity: 3, balance: 3000 },
])('moves the account when a $method order of 2 becomes $quantity, once', async ({ method, quantity, balance }) => {
  const { orderId, context } = await book(method);
  const edit = { storeId, orderId, items: context.items.map(({ id }) => ({ id, quantity })), customerConfirmed: true };
  await saveRepBookingEdit(edit);
  // An edit gives final quantities, not differences, so the same one sent again must not move the
  // account a second time.
  await saveRepBookingEdit(edit);
  // Read before the next sync: the edit has to show on this device at once.
  expect(await getSaleDetail(storeId, orderId)).toMatchObject({ totalCents: quantity * 1000, items: [{ quantity }] });
  await runSyncCycle('manual');
  expect(await readBalance()).toBe(balance);
  const { lines } = await listCustomerDebtLines(storeId, customerId);
  // A credit is no debt, so the order has no line then.
  expect(lines).toMatchObject(balance > 0 ? [{ saleId: orderId, remainingCents: balance }] : []);
});

it('swaps a line for another product, and a pull brings the old one not back', async () => {
  const { orderId } = await book('on_account');
  // The old line is replaced simply by not being listed.
  const items = [{ id: newId(), product_id: products[1].id, quantity: 1 }];
  await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  await runSyncCycle('manual');
  expect((await getSaleDetail(storeId, orderId))?.items).toMatchObject([{ productId: products[1].id }]);
});

// 2000 is collected for 2 pieces. With 3 the order is worth 3000, so it counts as unpaid until the
// missing 1000 comes in.
it('has a collected order paid again once the rest is collected', async () => {
  const { orderId, context } = await book('cod');
  await confirmPosCodPaymentLocally(orderId);
  await runSyncCycle('manual');
  const items = context.items.map(({ id }) => ({ id, quantity: 3 }));
  await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  await runSyncCycle('manual');
  expect(await readSale(orderId)).toMatchObject({ buyer_payment_status: 'unpaid' });
  await confirmPosCodPaymentLocally(orderId, 'cash', { expectedOwedCents: 1000 });
  await runSyncCycle('manual');
  // The payment must still stand after a further round of sync.
  await runSyncCycle('manual');
  expect(await readSale(orderId)).toMatchObject({ buyer_payment_status: 'paid', amount_paid_cents: 3000 });
});

it('leaves a collected order that grew owed when it is packed before the next sync', async () => {
  const { orderId, context } = await book('cod');
  await confirmPosCodPaymentLocally(orderId);
  await runSyncCycle('manual');
  const items = context.items.map(({ id }) => ({ id, quantity: 3 }));
  await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  // No sync is run between the edit and the packing, so the stage change meets an order whose
  // growth from 2000 to 3000 may not have gone up yet. It must not bring "paid" back.
  await changeOrderStage({ storeId, saleId: orderId, stage: 'packed', isPos: true });
  await runSyncCycle('manual');
  await runSyncCycle('manual');
  expect(await readSale(orderId)).toMatchObject({ buyer_payment_status: 'unpaid', fulfillment_status: 'packed' });
  await confirmPosCodPaymentLocally(orderId, 'cash', { expectedOwedCents: 1000 });
  await runSyncCycle('manual');
  await runSyncCycle('manual');
  expect(await readSale(orderId)).toMatchObject({ buyer_payment_status: 'paid' });
});

// Of the 2 pieces ordered, 1 is settled on. Even an edit to that same quantity is refused
// afterwards.
it('is refused once it is decided what the order gets: the decision was for its lines', async () => {
  const { orderId, context } = await book('cod');
  const lines = context.items.map(({ id }) => ({ itemId: id, fulfilledSelectedQuantity: 1 }));
  await commitShortPick({ saleId: orderId, storeId, lines, marketplace: false, online: true });
  const items = context.items.map(({ id }) => ({ id, quantity: 1 }));
  const edit = saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  await expect(edit).rejects.toThrow('can no longer be edited');
});

it('keeps the taxes of the order, in what they are worth after the edit', async () => {
  // The amounts go to the three rates by position: `taxes(240, 40, 40)` puts 240 on the 15
  // percent.
  const taxes = (...cents: number[]) => ({
    components: [15, 2.5, 2.5].map((rate_percent, at) => ({
      code: `T${at}`,
      name: 'T',
      rate_percent,
      cents: cents[at],
    })),
  });
  // The order's own amounts are scaled, not worked out again from the rates: half the goods carry
  // half of each, so 240, 40 and 40 become 120, 20 and 20. Fifteen percent of the new net amount
  // would be 126 instead. Tax is contained in the price, hence a subtotal of 1000 - 160 = 840.
  const line = {
    product_id: products[0].id,
    product_name: 'Cocoa',
    quantity: 2,
    unit_price_cents: 1000,
    tax_cents: 320,
  };
  const { orderId, context } = await book('cash', {
    cartItems: [line],
    tax_cents: 320,
    tax_breakdown: taxes(240, 40, 40),
  });
  const items = context.items.map(({ id }) => ({ id, quantity: 1 }));
  await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  await runSyncCycle('manual');
  const detail = await getSaleDetail(storeId, orderId);
  expect(detail).toMatchObject({ taxCents: 160, taxBreakdown: taxes(120, 20, 20) });
  const receipt = detail && buildReceiptTaxSummary(saleLookTransaction(detail));
  expect(receipt).toMatchObject({ subtotalCents: 840, taxCents: 160, components: [{ cents: 120 }, {}, {}] });
});

// The price of 1800 contains the tax, so the total is the same in both cases. At 20 percent the
// tax is 1800 × 20 / 120 = 300, of which the first component has 225 and the other two are left
// with 75.
it.each([
  { taxes: 'on', taxCents: 300, taxBreakdown: { components: [{ cents: 225 }, { code: 'NHIL' }, { code: 'GETFUND' }] } },
  { taxes: 'off', taxCents: 0, taxBreakdown: null },
])('taxes what is added as the till does, with taxes $taxes', async ({ taxes, ...tax }) => {
  // Set on the server before the booking, whose sync can then bring it to the device ahead of the
  // edit.
  server().store.change({}, (write) => {
    write.put('stores', { id: storeId, tax_rate: 20 });
    if (taxes === 'on') write.put('store_settings', { store_id: storeId, tax_configuration: { taxes_enabled: true } });
  });
  const { orderId } = await book('on_account');
  const items = [{ id: newId(), product_id: products[1].id, quantity: 1 }];
  await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  await runSyncCycle('manual');
  expect(await getSaleDetail(storeId, orderId)).toMatchObject({ totalCents: 1800, ...tax });
});

/** What a till sells the customer for one of so many. */
async function tillAsks(productId: string, quantity: number) {
  const product = (await productService.loadRegisterCatalog(storeId)).find(({ id }) => id === productId);
  if (!product) throw new Error('not sold here');
  const pricing = await withLocalDb((db) => loadPartnerPriceBookForCustomer(db, { storeId, customerId }));
  const option = product.sell_options?.find(({ uom_id }) => uom_id === pieceId) ?? null;
  return applyQuantityToCartLine(newCartLine(product, option, pricing), quantity).price_cents;
}

// Each case adds 5 pieces, enough for the volume prices that start at 4. The catalog's 1600 wins
// over the outlet's 1500 although it is higher. Between a discount and a volume price the lower
// one counts: 1420 beats 1500, but 1620 doesn't. The keys of `rows` are names of tables.
it.each([
  { price: 'list', quantity: 5, cents: 1800, rows: {} },
  {
    price: 'volume',
    quantity: 5,
    cents: 1500,
    rows: { product_price_tiers: { min_quantity: 4, unit_price_cents: 1500 } },
  },
  {
    price: "catalog's volume",
    quantity: 5,
    cents: 1600,
    // The outlet has one of its own too.
    catalogTier: { id: 'all', min_quantity: 4, unit_price_cents: 1600 },
    rows: { product_price_tiers: { min_quantity: 4, unit_price_cents: 1500 } },
  },
  {
    price: 'discount',
    quantity: 5,
    cents: 1420,
    rows: {
      products: { discount_price_cents: 1420 },
      product_price_tiers: { min_quantity: 4, unit_price_cents: 1500 },
    },
  },
  {
    price: 'volume, below its discount,',
    quantity: 5,
    cents: 1500,
    rows: {
      products: { discount_price_cents: 1620 },
      product_price_tiers: { min_quantity: 4, unit_price_cents: 1500 },
    },
  },
  {
    price: "member's",
    quantity: 5,
    cents: 1400,
    rows: {
      price_books: { name: 'Hotels', is_active: true },
      price_book_sell_options: { price_book_id: 'x', sell_price_cents: 1400 },
      outlet_price_books: { price_book_id: 'x' },
      partners: { name: 'The Inn', price_book_id: 'x', is_active: true },
      partner_members: { partner_id: 'x', customer_id: customerId },
      partner_outlets: { partner_id: 'x', is_active: true },
    },
  },
])('adds a product at the $price price, as the till sells it', async ({ quantity, cents, rows, catalogTier }) => {
  const sugar = products[1].id;
  server().store.change({}, (write) => {
    for (const [table, row] of Object.entries(rows)) {
      // All the helper rows share the id "x", which is how the price book, the partner and its
      // members find each other. The product keeps its real id.
      const id =
        table === 'products' ? { id: sugar } : { id: 'x', product_id: sugar, uom_id: pieceId, store_id: storeId };
      // The case's own fields are spread last, so they win over the defaults.
      write.put(table, {
        ...(table === 'product_price_tiers' && { channel: 'both' }),
        merchant_id: merchantId,
        ...id,
        ...row,
      });
    }
    // It has no `store_id`, which sets it apart from the outlet's price, and an id of its own, so
    // that both exist side by side.
    const ofCatalog = { merchant_id: merchantId, product_id: sugar, uom_id: pieceId, channel: 'both' };
    if (catalogTier) write.put('product_price_tiers', { ...ofCatalog, ...catalogTier });
  });
  const { orderId, context } = await book('on_account');
  // Three prices must agree: the till's, the one that the edit screen's context leads to, and the
  // one in the saved total. The till is asked first, which ties the expected figure to what it
  // really charges.
  expect(await tillAsks(sugar, quantity)).toBe(cents);
  const options = context.products.flatMap((product) => product.options);
  const option = options.find(({ product_id }) => product_id === sugar);
  expect(option && bookingPriceCents(option, quantity)).toBe(cents);
  const items = [{ id: newId(), product_id: sugar, quantity }];
  await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  expect(await getSaleDetail(storeId, orderId)).toMatchObject({ totalCents: quantity * cents });
});

// 300 off 2000 is 15 percent, and that share is kept: 1 piece costs 1000 - 150 = 850, and 20 cost
// 20,000 - 3000 = 17,000. The edits build on one another, so coming back to 2 also shows that
// nothing drifts.
it('has a discount follow the goods, up and down', async () => {
  const { orderId, context } = await book('on_account', {
    total_cents: 1700,
    coupon_code: 'X',
    coupon_discount_cents: 300,
  });
  for (const [quantity, totalCents, discountCents] of [
    [1, 850, 150],
    [20, 17_000, 3000],
    [2, 1700, 300],
  ]) {
    const items = context.items.map(({ id }) => ({ id, quantity: quantity ?? 0 }));
    await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
    await runSyncCycle('manual');
    expect(await getSaleDetail(storeId, orderId)).toMatchObject({ totalCents, discountCents });
    expect(await readBalance()).toBe(totalCents);
  }
});

// The price of 1000 was agreed for 2 pieces. Fewer keep it, also when the order grows back to 2.
// With 3 the whole line returns to the earlier 4500, giving 13,500, and not just the third piece,
// which would give 6500.
it('keeps an agreed price for the quantity that it was agreed for, and no more', async () => {
  const agreed = { price_source: 'agreed', prior_unit_price_cents: 4500, agreed_approver_user_id: TINY.owner.id };
  const line = { product_id: products[0].id, product_name: 'Cocoa', quantity: 2, unit_price_cents: 1000, ...agreed };
  const { orderId, context } = await book('on_account', { cartItems: [line] });
  for (const [quantity, totalCents] of [
    [1, 1000],
    [2, 2000],
    [3, 13_500],
  ]) {
    const items = context.items.map(({ id }) => ({ id, quantity: quantity ?? 0 }));
    await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
    expect(await getSaleDetail(storeId, orderId)).toMatchObject({ totalCents });
  }
});

it('lifts nobody over the credit limit, and lets an order over it shrink', async () => {
  const { orderId, context } = await book('on_account');
  // The limit of 1500 is set only after 2000 was booked on account, so the customer is over it
  // before the first edit.
  server().store.change({}, (write) =>
    write.put('store_settings', {
      id: storeId,
      store_id: storeId,
      default_credit_limit_cents: 1500,
      block_business_credit_limit: true,
    }),
  );
  const edit = (quantity: number) =>
    saveRepBookingEdit({
      storeId,
      orderId,
      items: context.items.map(({ id }) => ({ id, quantity })),
      customerConfirmed: true,
    });
  await expect(edit(3)).rejects.toThrow('over the credit limit');
  // The refused edit has left the account where the booking put it.
  expect(server().store.get('customers', customerId)).toMatchObject({ credit_balance_cents: 2000 });
  // Brings the debt down to 1000, so the limit must not stand in the way.
  await edit(1);
});

it('is refused without an account: of a customer who became the walk-in, or whose record is on its way', async () => {
  const { orderId } = await book('cash');
  // Under the default name the order's customer turns into the walk-in, who has no account that an
  // edit could move.
  await updateCustomer(customerId, touched({ name: DEFAULT_CUSTOMER_NAME }));
  await getOrCreateDefaultCustomer(storeId);
  await runSyncCycle('manual');
  await expect(loadRepBookingEditContext(storeId, orderId)).rejects.toThrow('no account');
  // The device has no record for a fresh customer id. The error comes out of `book`, which loads
  // the context as its last step.
  await expect(book('cash', { customer_id: newId() })).rejects.toThrow('still syncing');
});
