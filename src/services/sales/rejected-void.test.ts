/*
 * Checks that a till is back where it was before a void that the server refuses, both for a sale
 * the server already had and for one it had yet to receive. The same reading is taken before the
 * void, after it and after syncing.
 */
import { expect, it } from 'vitest';
import { listCustomerDebtLines } from '@/services/receivables';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { useNoticeStore } from '@/stores/notices';
import { TINY } from '../../../server/testing';
import { cocoaFor, expectServerToAgree, readBalance, readCocoaStock, readSale, sell, withOpenTill } from './testing';
import { voidTransaction } from './void-sale';

const { storeId, customerId, cashier } = TINY;
const server = withOpenTill();

it.each([true, false])(
  'a void that the server refuses is taken back on its till (sold before: %s)',
  async (wasSent) => {
    const olderId = await sell(cocoaFor(3000, 'on_account'));
    const olderAllocationLines = [{ saleId: olderId, amountCents: 3000 }];
    // 6000 of the cash pay the new sale and 3000 the older debt, so 4000 of its 10,000 stay owed.
    const payment = { isPartial: true, salePaidCents: 6000, debtCleared: 3000, olderAllocationLines };
    const id = await sell(cocoaFor(10_000, 'cash', 9000, payment));
    if (wasSent) await expectServerToAgree(server());
    const read = async () => [
      await readCocoaStock(),
      await readBalance(),
      (await listCustomerDebtLines(storeId, customerId)).lines.map((line) => [line.saleId, line.remainingCents]),
      (({ lifecycle_status, buyer_payment_status, fulfillment_status }) => [
        lifecycle_status,
        buyer_payment_status,
        fulfillment_status,
      ])({ ...(await readSale(id)) }),
    ];
    const before = await read();
    // Only the server knows of the new role, so the till still carries the void out.
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
    await voidTransaction(id);
    // Proves that the void did change something, without which the last comparison would say
    // nothing.
    expect(await read()).not.toEqual(before);

    for (let cycle = 0; cycle < 3; cycle++) await runSyncCycle('manual');
    expect(await read()).toEqual(before);
    expect(useNoticeStore.getState().notices).toMatchObject([{ title: 'Void not accepted' }]);
    await expectServerToAgree(server());
  },
);
