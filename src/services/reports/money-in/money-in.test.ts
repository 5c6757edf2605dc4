/*
 * Checks how money is counted by the money-in report and the dashboard, on a till with a local
 * database and a test server. The tests make sales, payments and voids through the services, then
 * compare the report's events as short sorted lines. Whether money counts as today's sales or as
 * old debts depends on the period asked for, so some tests read the same payment through two
 * periods.
 */
import { expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { previewCash } from '@/lib/checkout/cash-tender';
import { newId } from '@/lib/ids';
import { commitShortPick } from '@/services/orders/short-pick';
import { recordCustomerPaymentWithAllocations, recordCustomerSettlement } from '@/services/receivables';
import { confirmPosCodPaymentLocally } from '@/services/sales/collect/collect-cod';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { putShare } from '../../../../server/books/money/allocations';
import { postCredit } from '../../../../server/books/money/credit';
import { TINY } from '../../../../server/testing';
import { loadDashboardStats } from '../dashboard';
import { loadMoneyIn } from '.';

const { storeId, customerId, walkInId, cashier } = TINY;
const server = withOpenTill();

/** Each line as "method source cents". */
async function linesOf(preset = 'today') {
  const { events } = await loadMoneyIn({ storeId, preset, scope: 'shop' });
  // Sorted as text, so expected lists must be in that order too, not in the order of payment.
  return events.map((event) => `${event.method} ${event.source} ${event.amountCents}`).sort();
}

function daysAgo<T>(days: number, work: () => Promise<T>): Promise<T> {
  // Only Date is faked, so real timers still fire and the asynchronous work can finish. The real
  // clock comes back even when the work fails.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - days * 86_400_000 });
  return work().finally(() => vi.useRealTimers());
}

/** For a sale of 100.00. */
function payCash(handedOver: number, olderDebts: { saleId: string; remainingCents: number }[] = []) {
  // The balance is taken from the first debt alone, so a second one in the list wouldn't be
  // counted in it.
  const account = { balanceCents: olderDebts[0]?.remainingCents ?? 0, olderDebts, isNamed: true, formatMoney: String };
  const counted = previewCash({ ...account, chargeCents: 10_000 }, handedOver, true);
  const { appliedToThisSaleCents: salePaidCents, isPartialPayment: isPartial } = counted;
  return sell(cocoaFor(10_000, 'cash', handedOver, { ...counted, salePaidCents, isPartial }));
}

it('counts all the cash of a checkout, and none of it after a void', async () => {
  const saleId = await daysAgo(9, () => sell(cocoaFor(3000, 'on_account')));
  const id = await payCash(15_000, [{ saleId, remainingCents: 3000 }]);
  // Of the 15000 handed over, 10000 pays this sale and 3000 the debt from nine days ago. The
  // remaining 2000 becomes store credit.
  expect(await linesOf()).toEqual(['cash credit_topup 2000', 'cash old_debts 3000', 'cash todays_sales 10000']);
  await voidTransaction(id);
  // The void takes back all three lines, not just the part that paid for the sale.
  expect(await linesOf()).toEqual([]);
});

it('leaves a part payment on its day when the rest is paid later', async () => {
  // 6000 of 10000 is paid yesterday, which leaves 4000 owed for the settlement today.
  await daysAgo(1, () => payCash(6000));
  const money = { amountCents: 4000, type: 'mobile_money' } as const;
  await recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey: newId() });
  expect(await linesOf('yesterday')).toEqual(['cash todays_sales 6000']);
  expect(await linesOf()).toEqual(['momo old_debts 4000']);
});

it('tells money for a debt that another till was paid for meanwhile as store credit', async () => {
  const saleId = await sell(cocoaFor(5000, 'on_account'));
  // The server needs the sale before a payment posted there can be shared out to it.
  await runSyncCycle('manual');
  const { store } = server();
  store.change({}, (write) => {
    // This payment exists on the server only. The till hasn't pulled it when it records its own
    // 5000 below, and still takes the sale as owing.
    const row = { id: newId(), store_id: storeId, customer_id: customerId, type: 'payment', amount_cents: -5000 };
    putShare(write, postCredit(write, store, row), { saleId, amountCents: 5000 });
  });
  await recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents: 5000, type: 'payment' });
  for (const _ of [1, 2]) await runSyncCycle('manual');
  // The other till's 5000 settles today's sale, so the 5000 taken here finds no debt left and
  // turns into credit.
  expect(await linesOf()).toEqual(['cash credit_topup 5000', 'cash todays_sales 5000']);
});

it.each([
  ['a walk-in', walkInId],
  ['a customer', customerId],
])('counts the delivery to %s once, when it is collected', async (_who, id) => {
  const saleId = await daysAgo(9, () => sell(cocoaFor(5000, 'cod', 5000, { customer_id: id })));
  expect(await linesOf('all')).toEqual([]);
  await confirmPosCodPaymentLocally(saleId, 'mobile_money');
  // Today's period doesn't hold the day of the sale, so the money is for an old debt. The last 30
  // days hold both days, and there the same 5000 belongs to the period's sales.
  expect(await linesOf()).toEqual(['momo old_debts 5000']);
  expect(await linesOf('last30Days')).toEqual(['momo todays_sales 5000']);
});

it('counts a till row without a commerce record, unless either was deleted', async () => {
  const [legacy, deleted, cancelled] = [
    await sell(cocoaFor(100, 'cash')),
    await sell(cocoaFor(20, 'cash')),
    await sell(cocoaFor(4, 'cash')),
  ];
  // The first sale loses only its commerce record, the second also has its till row marked as
  // deleted, and the third keeps both with the commerce record marked. The amounts 100, 20 and 4
  // differ, so a wrong sum would show which sale slipped in.
  await (await getLocalDb()).execAsync(`DELETE FROM sales WHERE id IN ('${legacy}', '${deleted}');
    UPDATE transactions SET deleted_at = created_at WHERE id = '${deleted}';
    UPDATE sales SET deleted_at = created_at WHERE id = '${cancelled}'`);
  expect(await linesOf()).toEqual(['cash todays_sales 100']);
  expect(await loadDashboardStats({ storeId, preset: 'thisYear', scope: 'shop' })).toMatchObject({
    netSales: 100,
    visits: 1,
    totalItemsSold: 2,
  });
});

it('says of net sales what was ordered at the door and not supplied', async () => {
  const saleId = await sell(cocoaFor(4000, 'cod', 4000, { fulfillmentMode: 'deliver_later' }));
  const item = await readRow('sale_items', `sale_id = '${saleId}'`);
  // One of two units is supplied, so half of the 4000 is missing.
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  const stats = await loadDashboardStats({ storeId, preset: 'today', scope: 'shop' });
  // The missing 2000 is told beside net sales and not taken off them.
  expect(stats).toMatchObject({ netSales: 4000, notSuppliedCents: 2000 });
});
