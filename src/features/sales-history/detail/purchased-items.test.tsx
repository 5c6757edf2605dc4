// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { orderReportsService } from '@/services/orders/report';
import { commitShortPick } from '@/services/orders/short-pick';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../server/testing';
import { PurchasedItems } from './PurchasedItems';

withOpenTill();

it('says what of an order never came, and was never paid', async () => {
  const { storeId } = TINY;
  const saleId = await sell(cocoaFor(10_000, 'cod', 10_000, { fulfillmentMode: 'deliver_later' }));
  const [item] = await readRows(`SELECT id FROM sale_items WHERE sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  const [row] = (await orderReportsService.getSnapshot({ storeId })).orders;
  if (row) renderOnDevice(<PurchasedItems row={row} currencyCode="GHS" />);
  expect(document.body.textContent).toMatch(/qty 2 · .* · 1 not supplied.*Not supplied−\S*50\.00$/);
});
