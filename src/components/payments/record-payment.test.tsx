// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { answerSheet, registerActionSheet } from '@/components/overlays/alerts';
import { useToastStore } from '@/components/overlays/toast';
import { renderOnDevice } from '@/components/testing';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { commitShortPick } from '@/services/orders/short-pick';
import { changeOrderStage } from '@/services/orders/stages';
import { recordCustomerPaymentWithAllocations, updateChequeStatus } from '@/services/receivables';
import { CHEQUE, cocoaFor, onSlowLine, readBalance, sell, withOpenTill } from '@/services/sales/testing';
import { isOneOfSeveral } from '@/services/settings/active-outlet';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { openOutlet } from '../../../server/books/outlets';
import { TINY } from '../../../server/testing';
import { printPaidSaleReceipt } from './print-account-receipt';
import { RecordCustomerPayment } from './RecordCustomerPayment';
import { RecordSalePayment } from './RecordSalePayment';
import { UnfinishedOrders } from './UnfinishedOrders';

const { storeId, customerId } = TINY;
const server = withOpenTill();
// The outlet is set anew before each test, to the same one that atAnotherTill and sellHalfOf write
// to.
beforeEach(async () => useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) }));

/**
 * Both spellings of the mode go in together. Spread into a sale, they make it an order that is
 * still to be handed over.
 */
const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
/**
 * Waits for the button to appear, so a press may directly follow a step that draws its screen
 * late. The name must match in full, and two buttons of one name fail the test.
 */
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }));
/**
 * Goes straight to the service, past the form on screen, so the form goes on showing what it read
 * before.
 */
const atAnotherTill = (amountCents: number) =>
  recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents, type: 'payment' });

it('asks again before it takes money that a colleague has taken meanwhile', async () => {
  await sell(cocoaFor(9000, 'on_account'));
  renderOnDevice(<RecordCustomerPayment customerId={customerId} leavesAfterwards onClose={() => {}} />);
  await screen.findByText('₵90.00');
  fireEvent.change(screen.getByLabelText('Payment amount'), { target: { value: '90' } });
  await press('Continue');
  await screen.findByRole('button', { name: 'Confirm payment' });
  // Must come after the preview is drawn: the plan on screen then still spreads ₵90.00 over a debt
  // that is already paid.
  await atAnotherTill(9000);
  await press('Confirm payment');
  await screen.findByText(/^Debts changed since this preview/);
  // Zero comes from the colleague's 9000 alone. Had this form saved its payment as well, the
  // balance would be -9000.
  expect(await readBalance()).toBe(0);
  // With no debt left to pay, the redrawn plan turns the whole ₵90.00 into credit.
  expect(screen.getByText('Added to customer credit')).toBeTruthy();
});

it('asks before a tap beside it, or Back, drops what was typed on it', async () => {
  const asked = vi.fn();
  // Registering hands back its own undo, which runs when the test ends, so that later tests do not
  // report to this mock.
  onTestFinished(registerActionSheet(asked));
  await sell(cocoaFor(9000, 'on_account'));
  const close = vi.fn();
  renderOnDevice(<RecordCustomerPayment customerId={customerId} onClose={close} />);
  await screen.findByText('₵90.00');
  const type = (value: string) => fireEvent.change(screen.getByLabelText('Payment amount'), { target: { value } });
  type('90');
  fireEvent.keyDown(document.body, { key: 'Escape' });
  await waitFor(() => expect(asked.mock.lastCall?.[0]).toMatchObject({ title: 'Leave without saving?' }));
  expect(close).not.toHaveBeenCalled();
  // The question has to be answered before the next Escape. The form stays open, as the following
  // line types into it again.
  answerSheet(asked.mock.lastCall?.[0]);
  // With the field empty again there is nothing left to lose, so this time Escape gets through to
  // onClose.
  type('');
  fireEvent.keyDown(document.body, { key: 'Escape' });
  await waitFor(() => expect(close).toHaveBeenCalled());
});

it('says before and after the payment what of a due is for unfinished orders', async () => {
  // The two orders that are still to come make 8600 + 4000 = 12600, the ₵126.00 below. The 1800 on
  // account was handed over and belongs only to the total of 14400.
  await sell(cocoaFor(8600, 'cod', 8600, LATER));
  await sell(cocoaFor(4000, 'cheque', 4000, { ...LATER, chequeDetails: { ...CHEQUE, amountCents: 4000 } }));
  await sell(cocoaFor(1800, 'on_account'));
  renderOnDevice(<RecordCustomerPayment customerId={customerId} leavesAfterwards onClose={() => {}} />);
  await screen.findByText('₵126.00 of it for unfinished orders');
  // Unfinished orders are paid last, so ₵18.00 settles just the sale on account. The 12600 left is
  // then wholly for unfinished orders, and the note changes from a sum to “All of it”.
  fireEvent.change(screen.getByLabelText('Payment amount'), { target: { value: '18' } });
  await press('Continue');
  await screen.findByText('All of it for unfinished orders');
});

it('says below a due what of it waits on a cheque, beside an unfinished order that one is to pay', async () => {
  const chequeDetails = { ...CHEQUE, amountCents: 4000 };
  await sell(cocoaFor(4000, 'cheque', 4000, { chequeDetails }));
  // This cheque belongs to an order that is still to come, so its 4000 is counted with the
  // unfinished orders and not with what waits on a cheque.
  await sell(cocoaFor(4000, 'cheque', 4000, { ...LATER, chequeDetails: { ...chequeDetails, chequeNumber: '77' } }));
  await sell(cocoaFor(1800, 'on_account'));
  const onAccount = { cheque_number: '78', bank_code: 'gcb' };
  // A cheque for the account and not for one sale. Its 1000 and the 4000 of the first sale make
  // the ₵50.00 that waits.
  await recordCustomerPaymentWithAllocations({
    ...{ customerId, storeId, type: 'cheque', amountCents: 1000, chequeDetails: onAccount },
  });
  // Cheques that have not cleared leave the balance as it was, so the due handed in is 4000 + 4000
  // + 1800 = 9800.
  renderOnDevice(<UnfinishedOrders customerId={customerId} dueCents={Number(await readBalance())} />);
  await screen.findByText('₵50.00 of it waits on a cheque');
  await screen.findByText('₵40.00 of it for unfinished orders');
});

// The debts are 4000 + 1000 = 5000 and the cheque is 4000. After ₵10.00 the customer still owes
// 4000, which the cheque does not exceed; after ₵20.00 it is 3000, so the reminder appears. A
// deposited cheque can't be cancelled any more, so it brings no reminder at the same amount.
it.each([
  ['10', 'pending', 0],
  ['20', 'pending', 1],
  ['20', 'deposited', 0],
] as const)(
  'reminds, of %s paid beside a %s cheque, of one that would cover new debts (%i)',
  async (value, status, count) => {
    await sell(cocoaFor(4000, 'cheque', 4000, { chequeDetails: { ...CHEQUE, amountCents: 4000 } }));
    const cheque = await readRow('credit_transactions', "type = 'cheque'");
    // The status has to change before the form opens, because the form takes the cheques along
    // when it reads the account.
    if (status === 'deposited') await updateChequeStatus(String(cheque?.id), status);
    await sell(cocoaFor(1000, 'on_account'));
    renderOnDevice(<RecordCustomerPayment customerId={customerId} onClose={() => {}} />);
    await screen.findByText('₵50.00');
    fireEvent.change(screen.getByLabelText('Payment amount'), { target: { value } });
    await press('Continue');
    await screen.findByRole('button', { name: 'Confirm payment' });
    // queryAllByText gives an empty list where nothing matches, so the rows that expect 0 can use
    // the same check.
    expect(screen.queryAllByText(/cancelled in “Cheques”/)).toHaveLength(count);
  },
);

/**
 * Sells an order, supplies half of it and closes it as delivered. Of 4000, goods for 2000 came and
 * 2000 was charged for nothing. The short pick goes before the stage change, so the order is
 * already short when it is delivered.
 */
async function sellHalfOf(totalCents: number) {
  const saleId = await sell(cocoaFor(totalCents, 'on_account', totalCents, LATER));
  // The pick is recorded by item, and sell returns only the sale's id, so the item is looked up in
  // the local database.
  const item = await readRow('sale_items', `sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  await changeOrderStage({ storeId, saleId, stage: 'delivered', isPos: true });
  return saleId;
}

// The due is 4000 + 8600 = 12600. The note names 8600 that is still to come and 2000 that never
// came; the other 2000 is for goods that were supplied, and goes unnamed.
it('names beside a due what an order was charged for and came short of', async () => {
  await sellHalfOf(4000);
  await sell(cocoaFor(8600, 'cod', 8600, LATER));
  renderOnDevice(<RecordCustomerPayment customerId={customerId} leavesAfterwards onClose={() => {}} />);
  await screen.findByText(
    '₵86.00 of it for unfinished orders and ₵20.00 for goods not supplied (a manager takes it off with “Undo sale”)',
  );
});

it.each([
  ['only for what came', 0, '20.00'],
  // The older debt takes its part first, and the rest of a smaller sum would leave this sale asking again.
  ['for all of it beside an older debt', 3000, '40.00'],
])('asks at an order that came short %s, and names what never came', async (_, olderCents, asked) => {
  // Sold before the short order so that it is the older debt. In the row with 0 there is no such
  // sale.
  if (olderCents > 0) await sell(cocoaFor(olderCents, 'on_account'));
  const saleId = await sellHalfOf(4000);
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  await screen.findByText('₵20.00 of it for goods not supplied (a manager takes it off with “Undo sale”)');
  // Nothing has been typed, so this is the amount that the form itself proposes.
  expect(screen.getByLabelText<HTMLInputElement>('Payment amount').value).toBe(asked);
});

it.each(['Cash', 'MoMo'])('says that an order which was paid off by %s is still to be handed over', async (tender) => {
  const asked = vi.fn();
  onTestFinished(registerActionSheet(asked));
  await sell(cocoaFor(4000, 'cod', 4000, LATER));
  // The order has to reach the server first, since for MoMo it is the server that writes the
  // payment.
  await runSyncCycle('manual');
  renderOnDevice(<RecordCustomerPayment customerId={customerId} onClose={() => {}} />);
  await press(tender);
  fireEvent.change(await screen.findByLabelText('Payment amount'), { target: { value: '40' } });
  await press('Continue');
  // MoMo leads to the wallet sheet and not to the preview, so there is no “Confirm payment” to
  // press on this path.
  if (tender === 'MoMo') {
    fireEvent.change(await screen.findByLabelText('MoMo number'), { target: { value: '0241234567' } });
    await press('Check wallet');
    await press('Name matches, send prompt');
  } else await press('Confirm payment');
  // All calls are searched as one text, so it does not matter which sheet carries the words or
  // whether others were shown before it.
  const said = () => JSON.stringify(asked.mock.calls);
  // The wait is far longer than the one second that waitFor allows by default.
  await waitFor(() => expect(said()).toContain('Not handed over yet: Sale #'), { timeout: 15_000 });
});

it('says so too of an order that was paid off by a payment for another sale', async () => {
  const asked = vi.fn();
  onTestFinished(registerActionSheet(asked));
  // The older order is the one still to come. The payment is begun from the second sale, which is
  // why the message has to look beyond the sale it was opened for.
  await sell(cocoaFor(4000, 'on_account', 4000, LATER));
  const saleId = await sell(cocoaFor(2000, 'on_account'));
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  // ₵60.00 covers the 2000 of this sale and the 4000 of the other order, so both are paid off at
  // once.
  fireEvent.change(await screen.findByLabelText('Payment amount'), { target: { value: '60' } });
  await press('Continue');
  await press('Confirm payment');
  await waitFor(() => expect(JSON.stringify(asked.mock.calls)).toContain('Not handed over yet: Sale #'));
});

it('says that a debt is owed here, also to a cashier who works at no other outlet of the organisation', async () => {
  const { store } = server();
  // Stops the test if the owner is missing, and leaves a type without undefined for the lines
  // below.
  const owner = store.get('users', TINY.owner.id) ?? expect.unreachable();
  const { merchantId } = TINY;
  // A location without a store. It must not count as a second outlet.
  const warehouse = { id: newId(), merchant_id: merchantId, store_id: null, location_type: 'warehouse', name: 'Tema' };
  store.change({}, (write) => write.put('inventory_locations', warehouse));
  await runSyncCycle('manual');
  // Shows that the warehouse has reached this device; without that, the false on the next line
  // would prove nothing.
  expect(await readRow('inventory_locations', "name = 'Tema'")).toBeTruthy();
  expect(await isOneOfSeveral(storeId)).toBe(false);
  const other = { columns: { name: 'Osu' }, merchantId, catalogId: null, owner };
  // Only now is there a second outlet. The sync below brings word of it to the device.
  store.change({}, (write) => openOutlet(write, other));
  await sell(cocoaFor(9000, 'on_account'));
  await runSyncCycle('manual');
  renderOnDevice(<RecordCustomerPayment customerId={customerId} leavesAfterwards onClose={() => {}} />);
  await screen.findByText('₵90.00');
  // Less than the 9000 owed, so that a debt remains for the label to speak of.
  fireEvent.change(screen.getByLabelText('Payment amount'), { target: { value: '20' } });
  await press('Continue');
  await screen.findByText('Customer still owes here');
});

it('has the server record the money for an online order, and prompts no wallet for it', async () => {
  const saleId = await sell(cocoaFor(9000, 'cod'));
  // The sale has to be at the server before its origin can be changed there. The second sync then
  // brings the change back, and the form opens on an online order.
  await runSyncCycle('manual');
  const online = { origin_platform: 'marketplace', source: { platform: 'marketplace', variant: 'b2c' } };
  const { store } = server();
  store.change({}, (write) => write.put('sales', { id: saleId, ...online }));
  await runSyncCycle('manual');
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  await press('MoMo');
  await screen.findByText(/^No prompt is sent/);
  await press('Confirm payment');
  await waitFor(() => expect(store.get('sales', saleId)?.buyer_payment_status).toBe('paid'));
  // No escrow row was written, so the money was recorded without a payment from a wallet being
  // started.
  expect(store.all('escrow_payments')).toEqual([]);
  await waitFor(async () => expect(await readBalance()).toBe(0));
});

it('takes for an order what it owes after the others have been heard of', async () => {
  const saleId = await sell(cocoaFor(9000, 'cod'));
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  await screen.findByText('₵90.00');
  // The form has already shown ₵90.00, so the first press confirms a sum that is out of date.
  await atAnotherTill(2000);
  await press('Confirm payment');
  await screen.findByText(/^The amount owed on this order has changed/);
  // 9000 - 2000 = 7000: only the other till's payment counts, and the refused press saved nothing.
  expect(await readBalance()).toBe(7000);
  await waitFor(() => screen.getByText('₵70.00'));
  // The form now asks for the new sum, so the same button takes the remaining 7000.
  await press('Confirm payment');
  await waitFor(async () => expect(await readBalance()).toBe(0));
});

// The sale is 2000 and the fee 500. For cod, a note of 5000 leaves 2500 while the fee is counted
// and 3000 once the box is cleared. On account no change is named, so both lookups in the empty
// list give undefined.
it.each([
  ['cod', ['Change₵25.00', 'Change₵30.00']],
  ['on_account', []],
])('names the change of a large note, beyond the delivery fee, for an order by %s', async (method, changes) => {
  const saleId = await sell(cocoaFor(2000, method));
  const fee = "UPDATE sales SET shipping_cents = 500, delivery_settlement = 'store_collect' WHERE id = ?";
  // Written straight to the local row, and before the form is drawn, so that it reads the sale
  // with its fee.
  await (await getLocalDb()).runAsync(fee, [saleId]);
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  const amount = await screen.findByLabelText('Payment amount');
  // Exactly 2000 + 500, so with the fee counted nothing is left to give back.
  fireEvent.change(amount, { target: { value: '25' } });
  expect(screen.queryByText('Change')).toBeNull();
  fireEvent.change(amount, { target: { value: '50' } });
  // Reads the whole row, in which label and figure follow each other without a space.
  const change = () => screen.queryByText('Change')?.parentElement?.textContent;
  expect(change()).toBe(changes[0]);
  fireEvent.click(screen.getByRole('checkbox', { name: 'Delivery fee taken too' }));
  expect(change()).toBe(changes[1]);
});

it('says so when late news of another till changes what it asks for', async () => {
  const saleId = await sell(cocoaFor(9000, 'cod'));
  // Holds the line back until connect is called, so the form first shows the ₵90.00 that this
  // device knows of.
  const connect = onSlowLine();
  renderOnDevice(<RecordSalePayment saleId={saleId} onClose={() => {}} />);
  await screen.findByText('₵90.00');
  await atAnotherTill(2000);
  connect();
  await screen.findByText('Balance updated');
  // Does not wait: the new sum must already stand there when the message appears.
  expect(screen.getByText('₵70.00')).toBeTruthy();
});

it('says first that the payment is saved when its receipt can’t be printed', async () => {
  // No sale has this id, so there is nothing to print. The call must still resolve, as a rejection
  // would fail the test here.
  await printPaidSaleReceipt('a sale that isn’t here');
  expect(useToastStore.getState().message).toMatch(/^Payment saved\. The receipt/);
});
