import { expect, it } from 'vitest';
import { listCustomerDebtLines } from '@/services/receivables';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { useNoticeStore } from '@/stores/notices';
import { TINY } from '../../../server/testing';
import {
  CHEQUE,
  cocoaFor,
  expectServerToAgree,
  readBalance,
  readCocoaStock,
  readSale,
  sell,
  withOpenTill,
} from './testing';
import { voidTransaction } from './void-sale';

const { storeId, customerId, cashier } = TINY;
const server = withOpenTill();

it('the cheque that was handed back with a refused void is to be banked again', async () => {
  const id = await sell(cocoaFor(9000, 'cheque', 9000, { chequeDetails: CHEQUE }));
  await expectServerToAgree(server());
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
  expect(await voidTransaction(id)).toMatchObject({ chequeBackCents: 9000 });
  for (let cycle = 0; cycle < 3; cycle++) await runSyncCycle('manual');
  const [cheque] = await readRows(`SELECT cheque_details FROM credit_transactions WHERE type = 'cheque'`);
  expect(JSON.parse(String(cheque?.cheque_details))).toMatchObject({ status: 'pending' });
  await expectServerToAgree(server());
});

it.each([true, false])(
  'a void that the server refuses is taken back on its till (sold before: %s)',
  async (wasSent) => {
    const olderId = await sell(cocoaFor(3000, 'on_account'));
    const olderAllocationLines = [{ saleId: olderId, amountCents: 3000 }];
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
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
    await voidTransaction(id);
    expect(await read()).not.toEqual(before);

    for (let cycle = 0; cycle < 3; cycle++) await runSyncCycle('manual');
    expect(await read()).toEqual(before);
    expect(useNoticeStore.getState().notices).toMatchObject([
      {
        title: 'Void not accepted',
        message: expect.stringMatching(/The sale stands. Sale #\w{6} of .+, GH₵100\.00\.$/),
      },
    ]);
    await expectServerToAgree(server());
  },
);
