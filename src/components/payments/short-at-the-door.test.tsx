// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { registerActionSheet } from '@/components/overlays/alerts';
import { useToastStore } from '@/components/overlays/toast';
import { press, renderOnDevice } from '@/components/testing';
import { saveDeliveryFee, saveDeliverySettlement } from '@/services/orders/delivery';
import { commitShortPick } from '@/services/orders/short-pick';
import { changeOrderStage } from '@/services/orders/stages';
import { cocoaFor, readBalance, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { RecordSalePayment } from './RecordSalePayment';

const { storeId } = TINY;
withOpenTill();
// The payment screen takes its outlet from the auth store, so the local copy must be selected
// before a test renders it.
beforeEach(async () => useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) }));

/** An order of 40.00 with a deposit, half of which can't be supplied. */
async function shortOrder(depositCents: number, feeCents: number): Promise<string> {
  const later = { fulfillmentMode: 'deliver_later', isPartial: true, salePaidCents: depositCents };
  const saleId = await sell(cocoaFor(4000, 'cash', depositCents, later));
  // The short pick names its line by the item's id, which exists only once the sale is stored.
  const item = await readRow('sale_items', `sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  // Without a fee neither call is made, so the sale keeps no delivery payment status; the first
  // test relies on that.
  if (feeCents > 0) {
    await saveDeliveryFee(saleId, feeCents);
    await saveDeliverySettlement(saleId, 'store_collect');
  }
  return saleId;
}

it.each([
  ['alone', 0, 0, '10.00'],
  ['with a delivery fee', 0, 500, '15.00'],
  ['beside an older debt', 3000, 0, '10.00'],
  ['with both', 3000, 500, '15.00'],
])('asks at the door only for what came, %s, and then reminds of the handover', async (_, olderCents, fee, asked) => {
  const told = vi.fn();
  // What registering returns runs when the test ends, so the listener doesn't outlive it.
  onTestFinished(registerActionSheet(told));
  // Sold before the order, so that it is the older of the two debts.
  if (olderCents > 0) await sell(cocoaFor(olderCents, 'on_account'));
  const saleId = await shortOrder(1000, fee);
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  expect((await screen.findByLabelText<HTMLInputElement>('Payment amount')).value).toBe(asked);
  // Without a fee there must be no total line at all: a missing element becomes '', which /^$/
  // accepts.
  expect(screen.queryByText(/in all/)?.textContent ?? '').toMatch(fee > 0 ? /15.00 in all/ : /^$/);
  for (const name of [/^Continue/, /^Confirm payment/]) await press(name);
  // The order left 30.00 owing after its deposit, and 10.00 of it is paid here. The remaining
  // 20.00 is for the goods that didn't come. The fee is settled apart from the balance, so both
  // rows with a fee end on the same figure.
  await waitFor(async () => expect(await readBalance()).toBe(2000 + olderCents));
  const said = /Payment recorded — customer Due updated.*Not handed over yet/;
  // Turning the calls into JSON escapes line breaks, so `.*` can reach from the first message to
  // the reminder.
  await waitFor(() => expect(JSON.stringify(told.mock.calls)).toMatch(said));
  expect((await readSale(saleId))?.delivery_payment_status ?? null).toBe(fee > 0 ? 'collected' : null);
});

it('takes the delivery fee alone where the deposit has paid all that came, and then reminds of the handover', async () => {
  const told = vi.fn();
  onTestFinished(registerActionSheet(told));
  const saleId = await shortOrder(2000, 500);
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  expect((await screen.findByLabelText<HTMLInputElement>('Payment amount')).value).toBe('5.00');
  // One press is enough: with nothing due for goods, the fee is settled without the confirming
  // step.
  await press(/^Continue/);
  await waitFor(async () => expect((await readSale(saleId))?.delivery_payment_status).toBe('collected'));
  // 40.00 less the deposit of 20.00, unchanged by collecting the fee.
  expect(await readBalance()).toBe(2000);
  const said = /Delivery fee marked collected.*Not handed over yet/;
  await waitFor(() => expect(JSON.stringify(told.mock.calls)).toMatch(said));
});

it('names only what came as unpaid where another debt is tapped in place of the order', async () => {
  await sell(cocoaFor(3000, 'on_account'));
  const saleId = await shortOrder(1000, 0);
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  await press(/^Continue/);
  // `findByRole` fails on several matches, so this also proves that just one debt starts out
  // checked.
  fireEvent.click(await screen.findByRole('checkbox', { checked: true }));
  await press(/^Confirm payment/);
  // The 10.00 went to the older 30.00. The order still lacks 10.00 of the 20.00 that came; the
  // 20.00 that never came must not be named as left.
  const said = /10.00 — applied to older debt first. This sale is still unpaid: .*10.00 left/;
  await waitFor(() => expect(useToastStore.getState().message).toMatch(said));
});

it('calls a sale that owes only for goods that never came unpaid no more, when older debt takes the money', async () => {
  await sell(cocoaFor(3000, 'on_account'));
  // The deposit equals the value of what came, so the 20.00 still on the account is for missing
  // goods alone.
  const saleId = await shortOrder(2000, 0);
  await changeOrderStage({ storeId, saleId, stage: 'delivered', isPos: true });
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  for (const name of [/^Continue/, /^Confirm payment/]) await press(name);
  // The end anchor matters: nothing about an unpaid sale may follow the sentence.
  await waitFor(() => expect(useToastStore.getState().message).toMatch(/20.00 — applied to older debt first\.$/));
});
