/*
 * Runs collections from sale to ledger against a test server, mostly with one customer and sales
 * made by the same helpers. Most cases first sell something, then collect through the module's
 * public functions, and compare the outstanding cents and the customer's balance with worked
 * numbers. Several end by checking that the server comes to the same result after the device's
 * changes.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { COD_NO_CHEQUE_MESSAGE } from '@/lib/sales/cod';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../server/testing';
import { cocoaFor, expectServerToAgree, readBalance, readSale, sell, withOpenTill } from '../testing';
import { voidTransaction } from '../void-sale';
import {
  codDeliveryRemainingCents,
  confirmPosCodPaymentLocally,
  getOutstandingSalePaymentCents,
  loadCodCollectQuote,
  mirrorMarketplaceCodCollectionLocally,
  reconcileCodShortSupplyCredit,
  settleOutstandingSalePayment,
} from '.';

const { storeId, customerId, walkInId } = TINY;
const server = withOpenTill();
const chequeDetails = { cheque_number: '7', bank_code: 'gcb', cheque_date: '2026-03-01', due_date: '2026-03-08' };

it('collects at the door what was booked, less store credit and what wasn’t delivered, and only once', async () => {
  // Leaves 2000 of store credit on the account: 2100 is handed over for a sale of 100 and the
  // change is kept. The order below uses it up.
  await sell(cocoaFor(100, 'cash', 2100, { changeToCredit: true, newCredit: 2000 }));
  const id = await sell(cocoaFor(10_000, 'cod'));
  // The server has to hold the order before a shortfall can be written on its copy.
  await runSyncCycle('manual');
  const fallShort = async (cents: number) => {
    // The shortfall goes to both sides by hand, so that the device and the server work from the
    // same figure when they are compared at the end.
    server().store.change({}, (write) => write.put('sales', { id, short_supply_goods_cents: cents }));
    await (await getLocalDb()).runAsync('UPDATE sales SET short_supply_goods_cents = ? WHERE id = ?', [cents, id]);
    return reconcileCodShortSupplyCredit(id);
  };
  // Each result is the move from the credit before, not the credit itself: 0 to 3000 gives 3000,
  // 3000 to 1000 gives -2000, and repeating 1000 gives 0.
  expect([await fallShort(3000), await fallShort(1000), await fallShort(1000)]).toEqual([3000, -2000, 0]);
  // 10,000 less 2000 store credit and 1000 not delivered leaves 7000.
  expect(await loadCodCollectQuote(id)).toMatchObject({ owedCents: 7000, bookingCreditCents: 7000, olderDebtCents: 0 });
  // 8000 is the figure before the shortfall was credited, so it no longer matches.
  await expect(confirmPosCodPaymentLocally(id, 'cash', { expectedOwedCents: 8000 })).rejects.toThrow('has changed');

  // Both calls start together. Whichever comes second finds nothing left on the ledger, and the
  // balance of 0 below shows that the money was taken off once.
  await Promise.all([1, 2].map(() => confirmPosCodPaymentLocally(id, 'mobile_money')));
  expect([await readBalance(), await codDeliveryRemainingCents(id)]).toEqual([0, 0]);
  await expectServerToAgree(server());
  expect(await readSale(id)).toMatchObject({
    buyer_payment_status: 'paid',
    source: expect.stringContaining('mobile_money'),
  });
});

it('marks a walk-in’s order paid for the full amount only, without a ledger row', async () => {
  // All of the 6000 is still owed at the door, and the walk-in has no named account to book it on.
  const request = { saleId: await sell(cocoaFor(6000, 'cod', 6000, { customer_id: walkInId })), storeId };
  await expect(settleOutstandingSalePayment({ ...request, amountCents: 5000 })).rejects.toThrow('Enter the full');
  await expect(settleOutstandingSalePayment({ ...request, chequeDetails })).rejects.toThrow(COD_NO_CHEQUE_MESSAGE);
  // More than the debt is accepted, but what is reported is the 6000 that was owed, not the 7000
  // asked for.
  expect(await settleOutstandingSalePayment({ ...request, amountCents: 7000 })).toMatchObject({
    amountCents: 6000,
    fullySettled: true,
    creditTransaction: null,
  });
  await expect(settleOutstandingSalePayment(request)).rejects.toThrow('already marked as paid');
  await expectServerToAgree(server());
});

it('takes money for the rest of a part payment as a customer payment: oldest first, or on the lines picked', async () => {
  const olderId = await sell(cocoaFor(3000, 'on_account'));
  const saleId = await sell(cocoaFor(10_000, 'cash', 6000, { isPartial: true }));
  const owed = () => Promise.all([olderId, saleId].map(getOutstandingSalePaymentCents));

  // Without picked lines the 1000 goes to the older sale, which falls from 3000 to 2000. This sale
  // still owes 4000, so it isn't settled.
  expect(await settleOutstandingSalePayment({ saleId, storeId, amountCents: 1000 })).toMatchObject({
    fullySettled: false,
  });
  expect(await owed()).toEqual([2000, 4000]);
  // No total is given here, so the amount defaults to the 4000 that this sale owes.
  const allocationLines = [{ saleId, amountCents: 4000 }];
  expect(await settleOutstandingSalePayment({ saleId, storeId, allocationLines })).toMatchObject({
    fullySettled: true,
  });
  // The cheque gets its ledger row of -2000, yet neither the sale's debt nor the balance moves
  // with it, as the next expectation shows.
  expect(await settleOutstandingSalePayment({ saleId: olderId, storeId, chequeDetails })).toMatchObject({
    creditPaymentRecorded: false,
    creditTransaction: { amount_cents: -2000, cheque_details: expect.stringContaining('2026-03-08') },
  });
  expect([await owed(), await readBalance()]).toEqual([[2000, 0], 2000]);
  await expectServerToAgree(server());
});

it('takes no money for a voided sale, and never marks a sale on account paid by itself', async () => {
  const [saleId, onAccountId] = [await sell(cocoaFor(6000, 'cod')), await sell(cocoaFor(6000, 'on_account'))];
  await voidTransaction(saleId);
  await expect(settleOutstandingSalePayment({ saleId, storeId })).rejects.toThrow('No payment can be taken');
  await expect(confirmPosCodPaymentLocally(onAccountId)).rejects.toThrow('Record a payment');
});

it('shows the server’s collection once, and sends nothing back', async () => {
  const id = await sell(cocoaFor(6000, 'cod'));
  // Taken after the sale has queued its own push, so that any later difference could come only
  // from the mirroring.
  const queued = await readRows('SELECT id FROM sync_queue');
  const credit = { id: newId(), customer_id: customerId, transaction_id: id, amount_cents: -6000, type: 'payment' };
  // The first row belongs to another sale and is passed over. The second takes the 6000 off, and
  // its repeat has the same id and changes nothing.
  for (const row of [{ ...credit, id: newId(), transaction_id: 'another' }, credit, credit]) {
    await mirrorMarketplaceCodCollectionLocally(id, 'cash', row);
  }
  expect(await readBalance()).toBe(0);
  expect(await readRows('SELECT id FROM sync_queue')).toEqual(queued);
});
