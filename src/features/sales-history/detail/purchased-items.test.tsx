// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { orderReportsService } from '@/services/orders/report';
import { commitShortPick } from '@/services/orders/short-pick';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../server/testing';
import { undo } from '../../../../test/undo';
import { PurchasedItems } from './PurchasedItems';

withOpenTill();

// Two pieces are ordered for 10 000 cents and one is picked, so half the price, 50.00, was neither
// supplied nor paid.
it('says what of an order never came, and was never paid', async () => {
  const { storeId } = TINY;
  const saleId = await sell(cocoaFor(10_000, 'cod', 10_000, { fulfillmentMode: 'deliver_later' }));
  const [item] = await readRows(`SELECT id FROM sale_items WHERE sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  const [row] = (await orderReportsService.getSnapshot({ storeId })).orders;
  if (row) renderOnDevice(<PurchasedItems row={row} currencyCode="GHS" />);
  // The `$` makes "Not supplied" the last thing on screen, which also shows that no coupon line is
  // drawn. `\S*` leaves room for the currency sign.
  expect(document.body.textContent).toMatch(/qty 2 · .* · 1 not supplied.*Not supplied−\S*50\.00$/);
});

it('says what a coupon took off, so that the sale adds up', async () => {
  // Goods of 10 000 cents, 1000 off by coupon, 9000 paid: the line must still say 100.00, with
  // −10.00 below it.
  await sell(cocoaFor(10_000, 'cash', 9000, { total_cents: 9000, coupon_discount_cents: 1000 }));
  const [row] = (await orderReportsService.getSnapshot({ storeId: TINY.storeId })).orders;
  if (row) renderOnDevice(<PurchasedItems row={row} currencyCode="GHS" />);
  expect(document.body.textContent).toMatch(/100\.00Coupon−\S*10\.00$/);
});

it('says what of a sale came back', async () => {
  const saleId = await sell(cocoaFor(10_000, 'cash'));
  await undo('return_some', saleId, 'cash', 1);
  // Looked up by id, because returns can be rows of the report too.
  const row = (await orderReportsService.getSnapshot({ storeId: TINY.storeId })).orders.find(({ id }) => id === saleId);
  if (row) renderOnDevice(<PurchasedItems row={row} currencyCode="GHS" />);
  // Has to wait, unlike the tests above: the returned quantity comes from the sale's detail, which
  // loads after the first render.
  await screen.findByText(/^qty 2 · .* · returned 1$/);
});
