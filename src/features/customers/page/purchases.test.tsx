// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { previewCash } from '@/lib/checkout/cash-tender';
import { commitShortPick } from '@/services/orders/short-pick';
import { markOrderDelivered } from '@/services/orders/stages';
import { loadCustomerHistory } from '@/services/sales/records/customer-history';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../server/testing';
import { undo } from '../../../../test/undo';
import { PurchasesTab } from './PurchasesTab';
import type { AccountHistory } from './use-account-history';

vi.mock('expo-router', () => ({ router: {} }));

const { storeId, customerId, cashier, products } = TINY;
withOpenTill();

async function readPage() {
  const { purchases } = await loadCustomerHistory({ storeId, customerId });
  const page = { top: null, storeId, currency: 'GHS', timeZone: 'UTC', balanceCents: 0 };
  const { container, unmount } = renderOnDevice(<PurchasesTab {...page} history={{ purchases } as AccountHistory} />);
  const text = container.textContent;
  unmount();
  return text;
}

async function short(saleId: string, came: number) {
  const item = await readRow('sale_items', `sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: came }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
}

it('says until it is refunded what was paid for goods that never came, whatever of the others is brought back', async () => {
  const cartItems = [{ product_id: products[0].id, product_name: 'Cocoa', quantity: 4, unit_price_cents: 2000 }];
  const saleId = await sell(cocoaFor(8000, 'cash', 8000, { cartItems, fulfillmentMode: 'deliver_later' }));
  await short(saleId, 2);
  await markOrderDelivered({ storeId, actorId: cashier.id, saleId, isPos: true });
  expect(await readPage()).toContain("₵40.00 was paid for goods that weren't supplied");
  await undo('return_some', saleId, 'cash', 1);
  expect(await readPage()).toContain('₵40.00 was paid for');
  await undo('refund_unsupplied', saleId, 'cash', 2);
  expect(await readPage()).not.toContain('supplied');
});

it('says beside it that what is still due was for those goods, too', async () => {
  const account = { balanceCents: 0, olderDebts: [], chargeCents: 4000, isNamed: true, formatMoney: String };
  const deposit = { ...previewCash(account, 3000), salePaidCents: 3000, isPartial: true };
  await short(await sell(cocoaFor(4000, 'cash', 3000, { ...deposit, fulfillmentMode: 'deliver_later' })), 1);
  expect(await readPage()).toContain("₵10.00 was paid and ₵10.00 is due for goods that weren't supplied");
});
