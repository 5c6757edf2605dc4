/*
 * Tests the customer's history from the till to the printed statement. Most cases sell through an
 * open till, load the history and build a statement from its sources, so the expected totals
 * follow from the sales made. The last one replaces the loaded sales, returns and ledger with
 * fixed rows, because it needs exact days for its periods.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { customerPurchaseHeaderStats } from '@/lib/customers/purchases';
import { buildCustomerStatement, type CustomerStatementSources } from '@/lib/receivables/statement';
import { customerStatementCsv, customerStatementText } from '@/lib/receivables/statement/exports';
import { RETURN_DEBT_REDUCTION_NOTE } from '@/lib/sales/void-rules';
import { loadRepBookingEditContext, saveRepBookingEdit } from '@/services/orders/booking-edit';
import { fetchStatementRefunds } from '@/services/receivables/statement';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../../server/testing';
import { CHEQUE, cocoaFor, readBalance, sell, withOpenTill } from '../testing';
import { voidTransaction } from '../void-sale';
import { loadCustomerHistory } from './customer-history';

withOpenTill();
const { storeId, customerId } = TINY;
const currency = 'GHS';
const header = { name: 'Ama', id: customerId, outlet: 'Shop', currency, timeZone: 'Africa/Accra' };

// The sales are 2000 + 10,000 + 3000 = 15,000, as the voided 4000 counts nowhere. Only the cash
// 2000 is a payment: the cheque is still pending, so its 3000 stays in the balance of 13,000 and
// is told separately.
it('shows whole sales with what was paid for them, and closes at the balance', async () => {
  await sell(cocoaFor(2000, 'cash'));
  const unsent = await loadCustomerHistory({ storeId, customerId });
  // No sync has run yet, so the one sale made is still waiting to be sent.
  expect(unsent.sources.pendingUploadCount).toBe(1);
  await sell(cocoaFor(10_000, 'on_account'));
  await sell(cocoaFor(3000, 'cheque', 3000, { chequeDetails: CHEQUE }));
  await voidTransaction(await sell(cocoaFor(4000, 'on_account')));

  const { sources } = await loadCustomerHistory({ storeId, customerId });
  expect(await readBalance()).toBe(13_000);
  expect(buildCustomerStatement(sources, { currency })).toMatchObject({
    salesCents: 15_000,
    paymentsCents: 2000,
    adjustmentsCents: 0,
    closingCents: 13_000,
    pendingChequesCents: 3000,
    warnings: [],
  });
  // None of these ids is a sale, and a list of this length must still give an empty answer.
  const manyIds = Array.from({ length: 250 }, (_, number) => `sale-${number}`);
  expect(await fetchStatementRefunds({ storeId, customerId }, manyIds)).toEqual([]);
});

// With both header rows of the sale deleted, no visit can be counted, yet the 10,000 bought on
// account must still show in the purchases.
it('counts what was bought on account before the sales that this till has', async () => {
  const id = await sell(cocoaFor(10_000, 'on_account'));
  await runSyncCycle('manual');
  await (await getLocalDb()).runAsync('DELETE FROM sales WHERE id = ?', [id]);
  await (await getLocalDb()).runAsync('DELETE FROM transactions WHERE id = ?', [id]);
  const { purchases, sources } = await loadCustomerHistory({ storeId, customerId });
  const statement = buildCustomerStatement(sources, { currency });
  expect(customerPurchaseHeaderStats(purchases, statement)).toEqual({ purchasesCents: 10_000, visits: 0 });
});

// A tin costs 5000 here, and 10,000 was paid in cash. Three tins make 15,000 and leave 5000 owed;
// one tin makes 5000 and leaves the customer 5000 in credit, as a negative balance.
it.each([
  [3, 15_000, 5000],
  [1, 5000, -5000],
])('says what a customer paid for an order that has %i tins since', async (quantity, salesCents, balance) => {
  const orderId = await sell(cocoaFor(10_000, 'cash', 10_000, { fulfillmentMode: 'deliver_later' }));
  await runSyncCycle('manual');
  const { items } = await loadRepBookingEditContext(storeId, orderId);
  // Each line gets the same quantity, so the expected totals hold only for an order of one line.
  const edited = items.map(({ id }) => ({ id, quantity }));
  await saveRepBookingEdit({ storeId, orderId, items: edited, customerConfirmed: true });
  await runSyncCycle('manual');
  const { sources } = await loadCustomerHistory({ storeId, customerId });
  const { closingCents, ...statement } = buildCustomerStatement(sources, { currency });
  expect(closingCents).toBe(balance);
  // The edit moves the sales total alone: the payment stays at 10,000 and no adjustment appears.
  expect(statement).toMatchObject({ salesCents, paymentsCents: 10_000, adjustmentsCents: 0, warnings: [] });
});

it('carries each period into the next, counts a cheque when it cleared, and pays nothing out for goods off a debt', async () => {
  // The zero before the number is fixed, so this takes days 1 to 9.
  const day = (number: number) => `2026-03-0${number}T10:00:00.000Z`;
  const row = (id: string, type: string, amount_cents: number, at: number, notes: string, cheque?: object) => ({
    ...{
      id,
      type,
      amount_cents,
      notes,
      created_at: day(at),
      transaction_id: 's',
      cheque_details: cheque ? JSON.stringify(cheque) : null,
    },
    ...{ store_id: storeId, recorded_by: null, visit_id: null },
  });
  // The loaded sources only fill in the fields that are not replaced below.
  const sources: CustomerStatementSources = {
    ...(await loadCustomerHistory({ storeId, customerId })).sources,
    sales: [
      { id: 's', createdAt: day(1), totalCents: 10_000, paymentMethod: 'on_account', buyerPaid: false, metadata: {} },
    ],
    returns: [{ id: 'r', sale_id: 's', total_cents: -4000, metadata: null, created_at: day(2) }],
    ledger: [
      row('a', 'debit', 10_000, 1, 'On account sale s'),
      row('b', 'adjustment', -4000, 2, RETURN_DEBT_REDUCTION_NOTE),
      row('c', 'cheque', -2500, 2, 'pay_key:k1', { status: 'cleared', cleared_at: day(5) }),
    ],
    savedBalanceCents: 3500,
    unfinishedCents: 500,
  };
  // The debit of 10,000 less the return of 4000 closes at 6000. The return's own ledger row is not
  // counted a second time as an adjustment, and no refund shows since no money was handed back.
  // The cheque was entered on day 2 but cleared on day 5, so it is not a payment yet.
  const first = buildCustomerStatement(sources, { currency, from: '2026-03-01', to: '2026-03-04' });
  expect(first).toMatchObject({ returnsCents: 4000, refundsCents: 0, paymentsCents: 0, closingCents: 6000 });
  // The period is one day, as both ends are inclusive. It opens at 6000, takes the cleared 2500
  // and closes at 3500, which is the saved balance, hence reconciled.
  const next = buildCustomerStatement(sources, { currency, from: '2026-03-05', to: '2026-03-05' });
  expect(next).toMatchObject({ openingCents: 6000, paymentsCents: 2500, closingCents: 3500, reconciled: true });
  // The cheque's note holds a payment key, which must not reach the customer.
  expect(customerStatementCsv(next, header)).not.toContain('pay_key');
  expect(customerStatementText(next, header)).toContain('₵35.00, ₵5.00 of it for unfinished orders.');

  // A saved balance of 3600 is 100 away from the ledger's 3500. The CSV still comes out, marked
  // for review, while the text refuses to be made at all.
  const doubtful = buildCustomerStatement({ ...sources, savedBalanceCents: 3600 }, { currency });
  expect(customerStatementCsv(doubtful, header)).toContain('Status,Needs review');
  expect(() => customerStatementText(doubtful, header)).toThrow('Resolve the statement review warnings');
});
