import { expect, it } from 'vitest';
import type { CartCheckout, CartLine } from '@/lib/cart/records';
import { captureDeliverySaleStock } from '@/services/sales/delivery-stock';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { EMPTY_CART, useCartStore } from '@/stores/cart/cart-store';
import { TINY } from '../../../../server/testing';
import { recheckCartStock } from './stock-check';

const { storeId, cashier, customerId, products } = TINY;
withOpenTill();

const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
const order = (method: string, cents: number, more = {}) => sell(cocoaFor(4000, method, cents, { ...LATER, ...more }));
const deposit = () => order('cash', 500, { salePaidCents: 500, isPartial: true });

const packed = async () => captureDeliverySaleStock({ storeId, saleId: await order('cash', 4000) });

const ASKS = { goOn: 'Sell', message: expect.stringMatching(/^2 .*of Cocoa are kept for a customer who has paid/) };

const TOO_FEW = { message: expect.stringMatching(/^Only 24 of Cocoa in stock\. Remove it or reduce/) };

/** Of the 24 tins on the floor, somebody has ordered two and fetches them tomorrow. */
it.each<[string, () => Promise<unknown>, number, object | null, Partial<CartCheckout>?]>([
  ['there is enough for both', () => order('cash', 4000), 22, null],
  ['they are paid', () => order('cash', 4000), 23, ASKS],
  ['there is a deposit on them', deposit, 23, ASKS],
  ['nobody has paid for them', () => order('cod', 4000), 23, null],
  ['they go on account', () => order('on_account', 0), 23, null],
  ['they have left the shelf', packed, 22, null],
  ['their own customer takes them', () => order('cash', 4000), 23, null, { customerId }],
  ['there are fewer anyway', () => order('cash', 4000), 25, TOO_FEW],
  ['the sale is an order too', () => order('cash', 4000), 23, null, { fulfillmentMode: 'deliver_later' }],
])('asks only before it sells what is kept for another: %s', async (_, place, quantity, answer, checkout = {}) => {
  await place();
  const line = { product_id: products[0].id, name: 'Cocoa', quantity, base_quantity: quantity };
  useCartStore.setState({ ...EMPTY_CART, items: [line as CartLine] });
  useCartStore.getState().setCheckout(checkout);
  const stop = await recheckCartStock({ storeId, userId: cashier.id, isFieldWorkspace: false });
  expect(stop).toEqual(answer && expect.objectContaining(answer));
});
