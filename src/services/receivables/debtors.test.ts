/*
 * Follows settlements and the debtor lists through the local database, and through the test server
 * where `sync` is called. Each sum starts from a customer who owes 9000 on one sale; a positive
 * `credit` lowers that balance and a negative one raises it. The server learns of a local write
 * only at the next `sync`.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { paymentPlanQuestion, planPayment, storeCreditBudgetCents } from '@/lib/receivables/payment-plan';
import { TINY } from '../../../server/testing';
import { listCollectionsDue, listCustomerOutstandingRows, readPaymentAccount } from './debtors';
import { recordCustomerSettlement } from './payments';
import { loadSalePaymentTrail } from './shares/trail';
import { credit, OWED_SALE, readBalance, readOwedSale, sync, withOwedSale } from './testing';

const server = withOwedSale();
const { storeId, customerId } = TINY;
const settlement = () => ({ storeId, customerId, idempotencyKey: newId() });
const onSale = (amountCents: number) => [{ saleId: OWED_SALE.id, amountCents }];

it('lets store credit pay what the sales ask beyond the due, and the money the rest', async () => {
  await credit(3000);
  const account = await readPaymentAccount(storeId, customerId);
  expect(storeCreditBudgetCents(account)).toBe(3000);

  // The sale still asks 9000, but the balance is 9000 - 3000 = 6000. Credit pays 3000 of the sale
  // and money the other 6000, so 1000 of the 7000 finds no debt.
  const plan = planPayment(account, { moneyCents: 7000, isCheque: false, useCredit: true });
  expect([plan.creditLines, plan.money.lines]).toEqual([onSale(3000), onSale(6000)]);
  expect(paymentPlanQuestion(plan, String, 'Osu')).toMatch(/1000 more than they owe at Osu/);

  const money = { amountCents: 7000, type: 'payment', lines: plan.money.lines } as const;
  await recordCustomerSettlement({ ...settlement(), creditLines: plan.creditLines, money });
  const syncStates = async () => (await loadSalePaymentTrail(OWED_SALE.id)).lines.map((line) => line.sync);
  expect(await syncStates()).toEqual(['on_device', 'on_device']);
  await sync();
  expect(await syncStates()).toEqual(['synced', 'synced']);
  // 9000 - 3000 - 7000 = -1000. Spending the credit moves nothing more, as it came off the balance
  // when it was given.
  expect(await readBalance()).toBe(-1000);
  expect(await readOwedSale()).toMatchObject({ buyer_payment_status: 'paid' });
  expect(server().store.get('sales', OWED_SALE.id)).toMatchObject({ buyer_payment_status: 'paid' });
});

it('is refused by the server where more store credit is spent than the customer holds', async () => {
  await credit(3000);
  // One cent above the 3000 held. The device takes it without an error, and the refusal comes with
  // the sync.
  await recordCustomerSettlement({ ...settlement(), creditLines: onSale(3001) });
  await sync();
  expect(server().store.ofOutlet('use_credit_allocations', storeId)).toEqual([]);
});

it('lists a debtor with the cheques that wait, and not in the book of another rep', async () => {
  const chequeDetails = { cheque_number: '77', bank_code: 'gcb', status: 'pending' };
  // A cheque that waits lowers no due, so the 9000 stands beside its 4000.
  await recordCustomerSettlement({ ...settlement(), money: { amountCents: 4000, type: 'cheque', chequeDetails } });
  expect(await listCustomerOutstandingRows(storeId)).toMatchObject([
    { customerId, dueCents: 9000, pendingCheques: [{ chequeNumber: '77', amountCents: 4000, status: 'pending' }] },
  ]);
  const later = new Date(Date.now() + 36 * 3_600_000);
  expect(await listCollectionsDue(storeId, later)).toMatchObject([{ dueCents: 9000, ageLabel: '1 day' }]);
  expect(await listCollectionsDue(storeId, later, { salesRepViewerId: newId() })).toEqual([]);
});

it('says since when a debtor owes what isn’t paid, also of an order that an edit made dearer', async () => {
  await credit(-1000, { transaction_id: OWED_SALE.id, type: 'debit' });
  await recordCustomerSettlement({
    ...settlement(),
    money: { amountCents: 2000, type: 'payment', lines: onSale(2000) },
  });
  // A debit beside the sale, evened out by the credit after it: 9000 + 1000 - 2000 + 500 - 500 =
  // 8000.
  const paid = await credit(-500, { type: 'debit' });
  await credit(500);
  const old = new Date(Date.now() - 40 * 86_400_000).toISOString();
  await (await getLocalDb()).runAsync('UPDATE credit_transactions SET created_at = ? WHERE id = ?', [old, paid]);
  const oldestUnpaidAt = (await readOwedSale())?.created_at;
  // The age counts from the earliest debit, paid or not. The sale alone still owes 8000, the whole
  // due, so the unpaid date is the sale's.
  expect(await listCollectionsDue(storeId)).toMatchObject([{ dueCents: 8000, ageLabel: '40 days', oldestUnpaidAt }]);

  // Once it isn't paid, it is the oldest.
  await credit(-500);
  // Now the sale explains only 8000 of the 8500, and the date falls back to the oldest charge that
  // stands without a sale.
  expect(await listCollectionsDue(storeId)).toMatchObject([{ dueCents: 8500, oldestUnpaidAt: old }]);
});
