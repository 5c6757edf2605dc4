// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice, untilRead } from '@/components/testing';
import type { CartLine } from '@/lib/cart/records';
import { previewCash } from '@/lib/checkout/cash-tender';
import { toTransactionItem } from '@/lib/checkout/transaction-items';
import { customerService } from '@/services/customers';
import { commitShortPick } from '@/services/orders/short-pick';
import { changeOrderStage } from '@/services/orders/stages';
import { applyTicketCommand } from '@/services/orders/tickets';
import { updateChequeStatus } from '@/services/receivables';
import { cancelReceivedCheque } from '@/services/receivables/cheques/corrections';
import { listCustomerDebtLines } from '@/services/receivables/debt-lines';
import { recordCustomerPaymentWithAllocations, resolveDefaultAllocationLines } from '@/services/receivables/payments';
import { getOutstandingSalePaymentCents, settleOutstandingSalePayment } from '@/services/sales/collect';
import {
  CHEQUE,
  cocoaFor,
  expectServerToAgree,
  readBalance,
  readSale,
  sell,
  withOpenTill,
} from '@/services/sales/testing';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { planOntoDebts, putShare } from '../../../../server/books/money/allocations';
import { postCredit } from '../../../../server/books/money/credit';
import { TINY } from '../../../../server/testing';
import { PaymentCheckout } from '../sheet/PaymentCheckout';
import type { PaymentSheet } from '../sheet/use-payment-sheet';
import { CashStep } from './CashStep';

const { storeId, customerId, cashier, products } = TINY;
const server = withOpenTill();

const may = { canFulfil: true, canTakePayment: true, deviceWritable: true, online: true };
const viewer = { userId: cashier.id, jobRole: 'manager', ...may };
const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
const order = (method: string, more = {}) => sell(cocoaFor(4000, method, 4000, { ...LATER, ...more }));

async function typeCash(amount: string) {
  const customer = await customerService.getCustomerById(customerId);
  const sale = { register: { store_id: storeId }, chargeCents: 1200, currency: 'GHS', customer };
  renderOnDevice(<CashStep sheet={{ sale } as unknown as PaymentSheet} />);
  await screen.findByText('Exact cash');
  fireEvent.change(screen.getByLabelText('Amount received'), { target: { value: amount } });
}

const ACCOUNT = { balanceCents: 0, olderDebts: [], chargeCents: 4000, isNamed: true, formatMoney: String };
const DEPOSIT = { ...previewCash(ACCOUNT, 1000), salePaidCents: 1000, isPartial: true };
const SENT_OUT = ['confirm_goods', 'send_out'] as const;

it.each([
  ['that is paid at the door', 'cod', [], {}, 'GH₵40.00'],
  ['on account that is packed', 'on_account', ['confirm_goods'], {}, 'GH₵40.00'],
  ['that is out for delivery', 'cod', SENT_OUT, {}, 'GH₵40.00'],
  ['of which the rest is paid at the door', 'cash', SENT_OUT, DEPOSIT, 'GH₵30.00'],
] as const)('the till takes cash for what is bought now, not for an order %s', async (_, method, steps, more, owed) => {
  const ticketId = await order(method, more);
  for (const type of steps) await applyTicketCommand({ ticketId, storeId, command: { type }, viewer });
  await typeCash('60');
  expect(screen.getByText(/ received: /).textContent).toContain(
    `GH₵12.00 pays this sale, GH₵48.00 change. Customer will owe ${owed}, all of it for unfinished orders.`,
  );
  // It keeps its name once it is on, though less is owed then.
  const takeOff = () => screen.getByRole('switch', { name: 'Take the change off what they owe' });
  fireEvent.click(takeOff());
  expect(takeOff().getAttribute('aria-checked')).toBe('true');
  expect(screen.getByText(/ received: /).textContent).toContain('GH₵48.00 stays on the account.');
  expect(screen.queryByText(/store credit/i)).toBeNull();
});

it('the till takes cash for an order on account that was sent out, also where nobody marks what was handed over', async () => {
  const ticketId = await order('on_account');
  for (const type of SENT_OUT) await applyTicketCommand({ ticketId, storeId, command: { type }, viewer });
  await typeCash('100');
  expect(screen.getByText(/ received: /).textContent).toContain(
    'GH₵40.00 clears older debt, GH₵12.00 pays this sale, GH₵48.00 change. Customer owes nothing.',
  );
  expect(screen.getByRole('switch', { name: 'Keep change as credit' })).toBeTruthy();
});

it('the till takes no cash for what an order came short of', async () => {
  const saleId = await order('on_account');
  const item = await readRow('sale_items', `sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  await changeOrderStage({ storeId, saleId, stage: 'delivered', isPos: true });
  await typeCash('42');
  expect(screen.getByText(/ received: /).textContent).toContain(
    'GH₵20.00 clears older debt, GH₵12.00 pays this sale, GH₵10.00 change. Customer will owe GH₵20.00, all of it for goods not supplied.',
  );
});

it('the till takes no cash for what cheques are to pay that were taken on the account, for an order, or for more than their sale', async () => {
  await sell(cocoaFor(6000, 'on_account'));
  const chequeDetails = { cheque_number: '7', bank_code: 'gcb' };
  const saleId = await order('on_account');
  await settleOutstandingSalePayment({ saleId, storeId, amountCents: 4000, chequeDetails });
  await sell(cocoaFor(1000, 'cheque', 1000, { chequeDetails: { ...CHEQUE, amountCents: 3000 } }));
  await recordCustomerPaymentWithAllocations({
    ...{ customerId, storeId, type: 'cheque', amountCents: 3000 },
    chequeDetails: { ...chequeDetails, cheque_number: '8' },
  });
  await typeCash('60');
  expect(screen.getByText(/ received: /).textContent).toContain(
    'GH₵10.00 clears older debt, GH₵12.00 pays this sale, GH₵38.00 change.',
  );
  expect(screen.getByText('Bill GH₵12.00 + debit GH₵10.00')).toBeTruthy();
});

it.each<[string, string, (chequeId: string, saleId: string) => unknown]>([
  [
    'asks again for what a cheque was to pay that bounced',
    'GH₵100.00 clears',
    (id) => updateChequeStatus(id, 'bounced'),
  ],
  [
    'asks again for what a cheque was to pay that was cancelled',
    'GH₵100.00 clears',
    (id) => cancelReceivedCheque(id, { userId: cashier.id, reason: 'Wrong date' }),
  ],
  [
    'asks again for what a cheque was to pay whose sale was voided',
    'GH₵90.00 clears',
    (_, saleId) => voidTransaction(saleId),
  ],
  ['takes no cash for what was bought after a larger cheque', 'GH₵102.00 received: GH₵12.00 pays', () => {}],
])('the till %s', async (_, said, change) => {
  await sell(cocoaFor(6000, 'on_account'));
  const saleId = await sell(cocoaFor(1000, 'cheque', 1000, { chequeDetails: { ...CHEQUE, amountCents: 10_000 } }));
  await sell(cocoaFor(3000, 'on_account'));
  await change(String((await readRow('credit_transactions', "type = 'cheque'"))?.id), saleId);
  await typeCash('102');
  expect(screen.getByText(/ received: /).textContent).toContain(said);
});

it.each([
  ['goods taken', undefined],
  ['an order on account that was sent out', 'shipped'],
] as const)('cash for an order pays that order, though its customer owes for %s', async (_, stage) => {
  const olderId = await sell(cocoaFor(6000, 'on_account', 6000, stage && LATER));
  if (stage) await changeOrderStage({ storeId, saleId: olderId, stage, isPos: true });
  const onSuccess = vi.fn();
  const crate = { name: 'Cocoa', product_id: products[0].id, price_cents: 4100, quantity: 1 } as CartLine;
  const sale = {
    metadata: { store_id: storeId, cashier_id: cashier.id, cashier_name: 'Kofi' },
    customer: await customerService.getCustomerById(customerId),
    cartItems: [toTransactionItem(crate, { components: [], taxEnabled: false }, null, 'GHS')],
    ...{ amount: 4100, currency: 'GHS', initialFulfillmentMode: 'deliver_later' as const },
    ...{ onClose() {}, onSuccess, onCustomerChange() {} },
  };
  renderOnDevice(<PaymentCheckout visible initialMethod="cash" isMethodChosen {...sale} />);
  const exact = await screen.findByRole('button', { name: 'Exact cash' });
  await untilRead();
  fireEvent.click(exact);
  await waitFor(() => expect(onSuccess).toHaveBeenCalled());
  const booked = await readRow('sales', 'total_cents = 4100');
  expect([await getOutstandingSalePaymentCents(String(booked?.id)), await readBalance()]).toEqual([0, 6000]);
  await expectServerToAgree(server());
});

it('money on the account pays by age what is owed today, and then unfinished orders, at the till and at the server', async () => {
  const sendOut = (saleId: string) => changeOrderStage({ storeId, saleId, stage: 'shipped', isPos: true });
  const [packedId, atDoorId, sentId] = [await order('on_account'), await order('cod'), await order('on_account')];
  const byChequeId = await order('cheque', { chequeDetails: { ...CHEQUE, amountCents: 4000 } });
  for (const id of [atDoorId, sentId, byChequeId]) await sendOut(id);
  const takenId = await sell(cocoaFor(3000, 'on_account'));
  const lines = [
    { saleId: sentId, amountCents: 4000 },
    { saleId: takenId, amountCents: 3000 },
    { saleId: packedId, amountCents: 4000 },
    { saleId: atDoorId, amountCents: 500 },
  ];
  expect(await resolveDefaultAllocationLines(storeId, customerId, 11_500)).toEqual(lines);
  expect((await listCustomerDebtLines(storeId, customerId)).unfinishedCents).toBe(8000);
  await runSyncCycle('manual');
  await expectServerToAgree(server());
  const { store } = server();
  const payment = { id: 'wallet', store_id: storeId, customer_id: customerId, type: 'mobile_money' };
  store.change({}, (write) => postCredit(write, store, { ...payment, amount_cents: -11_500 }));
  expect(planOntoDebts(store, store.get('credit_transactions', payment.id) ?? {})).toEqual(lines);
});

it('what two tills took for the same debt pays no order that is still to come before other goods, and none that waits for a cheque', async () => {
  await sell(cocoaFor(2000, 'cheque', 2000, { chequeDetails: { ...CHEQUE, amountCents: 2000 } }));
  const sold = () => sell(cocoaFor(3000, 'on_account'));
  const [orderId, paidId, takenId] = [await order('on_account'), await sold(), await sold()];
  await runSyncCycle('manual');
  const { store } = server();
  const line = { saleId: paidId, amountCents: 3000 };
  const payment = { customer_id: customerId, store_id: storeId, type: 'payment', amount_cents: -3000 };
  store.change({}, (write) => putShare(write, postCredit(write, store, { id: 'other', ...payment }), line));
  await recordCustomerPaymentWithAllocations({
    ...{ customerId, storeId, type: 'payment', amountCents: 3000 },
    allocationLines: [line],
  });
  for (let cycle = 0; cycle < 3; cycle += 1) await runSyncCycle('manual');
  const { owed } = await listCustomerDebtLines(storeId, customerId);
  expect(owed.map(({ saleId, remainingCents }) => [saleId, remainingCents])).toEqual([[orderId, 4000]]);
  expect(await getOutstandingSalePaymentCents(takenId)).toBe(0);
});

it('a cheque pays an order that would be paid at the door once it has cleared, and nothing before', async () => {
  const orderId = await order('cod');
  await runSyncCycle('manual');
  const { store } = server();
  const payment = { id: 'wallet', store_id: storeId, customer_id: customerId, type: 'mobile_money' };
  store.change({}, (write) => postCredit(write, store, { ...payment, amount_cents: -1000 }));
  const { id: chequeId } = await recordCustomerPaymentWithAllocations({
    ...{ customerId, storeId, type: 'cheque', amountCents: 4000 },
    chequeDetails: { cheque_number: '7', bank_code: 'gcb' },
  });
  const owedAfterSync = async () => {
    for (let cycle = 0; cycle < 3; cycle += 1) await runSyncCycle('manual');
    return getOutstandingSalePaymentCents(orderId);
  };
  expect(await owedAfterSync()).toBe(3000);
  for (const step of ['deposited', 'cleared'] as const)
    await updateChequeStatus(String(chequeId), step, { userId: cashier.id });
  expect(await owedAfterSync()).toBe(0);
});

it.each(['placed', 'shipped'] as const)('money that is taken for an order that is %s pays that one', async (stage) => {
  const takenId = await sell(cocoaFor(3000, 'on_account'));
  const orderId = await order('on_account');
  if (stage === 'shipped') await changeOrderStage({ storeId, saleId: orderId, stage, isPos: true });
  const byChequeId = await order('cheque', { chequeDetails: { ...CHEQUE, amountCents: 4000 } });
  const owed = () => Promise.all([orderId, takenId].map(getOutstandingSalePaymentCents));
  await settleOutstandingSalePayment({ saleId: orderId, storeId, amountCents: 1000 });
  expect(await owed()).toEqual([3000, 3000]);

  const clear = async (id: unknown) => {
    for (const step of ['deposited', 'cleared'] as const)
      await updateChequeStatus(String(id), step, { userId: cashier.id });
  };
  await clear((await readRow('credit_transactions', `transaction_id = '${byChequeId}' AND type = 'cheque'`))?.id);
  expect([await readSale(byChequeId), await owed()]).toMatchObject([{ buyer_payment_status: 'paid' }, [3000, 3000]]);

  const chequeDetails = { cheque_number: '7', bank_code: 'gcb' };
  const later = await settleOutstandingSalePayment({ saleId: orderId, storeId, amountCents: 1000, chequeDetails });
  await clear(later.creditTransaction?.id);
  expect(await owed()).toEqual([2000, 3000]);
  await expectServerToAgree(server());
});
