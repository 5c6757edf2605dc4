// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { customerService } from '@/services/customers';
import { applyTicketCommand } from '@/services/orders/tickets';
import { updateChequeStatus } from '@/services/receivables';
import { resolveDefaultAllocationLines } from '@/services/receivables/payments';
import { getOutstandingSalePaymentCents, settleOutstandingSalePayment } from '@/services/sales/collect';
import { CHEQUE, cocoaFor, expectServerToAgree, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { planOntoDebts } from '../../../../server/books/money/allocations';
import { postCredit } from '../../../../server/books/money/credit';
import { TINY } from '../../../../server/testing';
import type { PaymentSheet } from '../sheet/use-payment-sheet';
import { CashStep } from './CashStep';

const { storeId, customerId, cashier } = TINY;
const server = withOpenTill();

const may = { canFulfil: true, canTakePayment: true, deviceWritable: true, online: true };
const viewer = { userId: cashier.id, jobRole: 'manager', ...may };
const LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
const order = (method: string, more = {}) => sell(cocoaFor(4000, method, 4000, { ...LATER, ...more }));

it.each([
  ['that is paid at the door', 'cod', []],
  ['on account that is packed', 'on_account', ['confirm_goods']],
  ['that is out for delivery', 'cod', ['confirm_goods', 'send_out']],
] as const)('the till takes cash for what is bought now, not for an order %s', async (_which, method, steps) => {
  const ticketId = await order(method);
  for (const type of steps) await applyTicketCommand({ ticketId, storeId, command: { type }, viewer });
  const customer = await customerService.getCustomerById(customerId);
  const sale = { register: { store_id: storeId }, chargeCents: 1200, currency: 'GHS', customer };
  renderOnDevice(<CashStep sheet={{ sale } as unknown as PaymentSheet} />);
  await screen.findByText('Exact cash');
  fireEvent.change(screen.getByLabelText('Amount received'), { target: { value: '20' } });
  expect(screen.getByText(/ received: /).textContent).toContain('GH₵12.00 pays this sale, GH₵8.00 change');
});

it('money on the account pays first what the customer has got, at the till and at the server', async () => {
  const [orderId, takenId] = [await order('cod'), await sell(cocoaFor(3000, 'on_account'))];
  const lines = [
    { saleId: takenId, amountCents: 3000 },
    { saleId: orderId, amountCents: 500 },
  ];
  expect(await resolveDefaultAllocationLines(storeId, customerId, 3500)).toEqual(lines);
  await runSyncCycle('manual');
  const { store } = server();
  const payment = { id: 'wallet', store_id: storeId, customer_id: customerId, type: 'mobile_money' };
  store.change({}, (write) => postCredit(write, store, { ...payment, amount_cents: -3500 }));
  expect(planOntoDebts(store, store.get('credit_transactions', payment.id) ?? {})).toEqual(lines);
});

it('money that is taken for an order pays that one, also before it is delivered', async () => {
  const orderId = await order('on_account');
  const byChequeId = await order('cheque', { chequeDetails: { ...CHEQUE, amountCents: 4000 } });
  const takenId = await sell(cocoaFor(3000, 'on_account'));
  const owed = () => Promise.all([orderId, takenId].map(getOutstandingSalePaymentCents));
  await settleOutstandingSalePayment({ saleId: orderId, storeId, amountCents: 1000 });
  expect(await owed()).toEqual([3000, 3000]);

  const cheque = await readRow('credit_transactions', `transaction_id = '${byChequeId}' AND type = 'cheque'`);
  for (const step of ['deposited', 'cleared'] as const)
    await updateChequeStatus(String(cheque?.id), step, { userId: cashier.id });
  expect([await readSale(byChequeId), await owed()]).toMatchObject([{ buyer_payment_status: 'paid' }, [3000, 3000]]);
  await expectServerToAgree(server());
});
