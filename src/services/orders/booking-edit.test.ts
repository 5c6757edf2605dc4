import { expect, it } from 'vitest';
import { newId } from '@/lib/ids';
import { listCustomerDebtLines } from '@/services/receivables';
import { confirmPosCodPaymentLocally } from '@/services/sales/collect';
import { getSaleDetail } from '@/services/sales/records/sale-records';
import { cocoaFor, readBalance, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../server/testing';
import { loadRepBookingEditContext, saveRepBookingEdit } from './booking-edit';
import { commitShortPick } from './short-pick';
import { changeOrderStage } from './stages';

const { storeId, customerId, products } = TINY;
withOpenTill();

async function book(method: string, more = {}) {
  const orderId = await sell(
    cocoaFor(2000, method, 2000, { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later', ...more }),
  );
  await runSyncCycle('manual');
  return { orderId, context: await loadRepBookingEditContext(storeId, orderId) };
}

it.each([
  { method: 'cash', quantity: 3, balance: 1000 },
  { method: 'cash', quantity: 1, balance: -1000 },
  { method: 'on_account', quantity: 1, balance: 1000 },
  { method: 'cod', quantity: 3, balance: 3000 },
])('moves the account when a $method order of 2 becomes $quantity, once', async ({ method, quantity, balance }) => {
  const { orderId, context } = await book(method);
  const edit = { storeId, orderId, items: context.items.map(({ id }) => ({ id, quantity })), customerConfirmed: true };
  await saveRepBookingEdit(edit);
  await saveRepBookingEdit(edit);
  expect(await getSaleDetail(storeId, orderId)).toMatchObject({ totalCents: quantity * 1000, items: [{ quantity }] });
  await runSyncCycle('manual');
  expect(await readBalance()).toBe(balance);
  const { lines } = await listCustomerDebtLines(storeId, customerId);
  expect(lines).toMatchObject(balance > 0 ? [{ saleId: orderId, remainingCents: balance }] : []);
});

it('swaps a line for another product, and a pull brings the old one not back', async () => {
  const { orderId } = await book('on_account');
  const items = [{ id: newId(), product_id: products[1].id, quantity: 1 }];
  await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  await runSyncCycle('manual');
  expect((await getSaleDetail(storeId, orderId))?.items).toMatchObject([{ productId: products[1].id }]);
});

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
  await runSyncCycle('manual');
  expect(await readSale(orderId)).toMatchObject({ buyer_payment_status: 'paid', amount_paid_cents: 3000 });
});

it('leaves a collected order that grew owed when it is packed before the next sync', async () => {
  const { orderId, context } = await book('cod');
  await confirmPosCodPaymentLocally(orderId);
  await runSyncCycle('manual');
  const items = context.items.map(({ id }) => ({ id, quantity: 3 }));
  await saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  await changeOrderStage({ storeId, saleId: orderId, stage: 'packed', isPos: true });
  await runSyncCycle('manual');
  await runSyncCycle('manual');
  expect(await readSale(orderId)).toMatchObject({ buyer_payment_status: 'unpaid', fulfillment_status: 'packed' });
  await confirmPosCodPaymentLocally(orderId, 'cash', { expectedOwedCents: 1000 });
  await runSyncCycle('manual');
  await runSyncCycle('manual');
  expect(await readSale(orderId)).toMatchObject({ buyer_payment_status: 'paid' });
});

it('is refused once it is decided what the order gets: the decision was for its lines', async () => {
  const { orderId, context } = await book('cod');
  const lines = context.items.map(({ id }) => ({ itemId: id, fulfilledSelectedQuantity: 1 }));
  await commitShortPick({ saleId: orderId, storeId, lines, marketplace: false, online: true });
  const items = context.items.map(({ id }) => ({ id, quantity: 1 }));
  const edit = saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true });
  await expect(edit).rejects.toThrow('can no longer be edited');
});

it('keeps the taxes of the order, in what they are worth after the edit', async () => {
  const taxes = (...cents: number[]) => ({
    components: [15, 2.5, 2.5].map((rate_percent, at) => ({
      code: `T${at}`,
      name: 'T',
      rate_percent,
      cents: cents[at],
    })),
  });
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
  expect(await getSaleDetail(storeId, orderId)).toMatchObject({ taxCents: 160, taxBreakdown: taxes(120, 20, 20) });
});
