/*
 * Plays sales, voids and cheques on a till against a test server that refuses the void because the
 * cashier's role was changed there in the meantime. The till learns of it only when it syncs, so
 * each case first voids locally and then runs sync cycles. What counts is where both sides end:
 * cheque, stock, balance, debts and notices on the till, and the server's agreement with them.
 */
import { describe, expect, it } from 'vitest';
import { DUPLICATE_CHEQUE_MESSAGE } from '@/lib/receivables/cheque-details';
import { listCustomerDebtLines } from '@/services/receivables';
import { cancelReceivedCheque } from '@/services/receivables/cheques/corrections';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { syncService } from '@/services/sync/outbox';
import { useNoticeStore } from '@/stores/notices';
import { TINY } from '../../../server/testing';
import { loadSaleChequeLedgerRows } from './returns-history';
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
  // The role changes only at the server and after the sale. The till still lets the void through,
  // which is what makes a refusal possible at all.
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
  expect(await voidTransaction(id)).toMatchObject({ chequeBackCents: 9000 });
  for (let cycle = 0; cycle < 3; cycle++) await runSyncCycle('manual');
  // The void had handed the cheque back on the till. Once it is refused the sale stands, so its
  // cheque has to be waiting for the bank again.
  const [cheque] = await readRows(`SELECT cheque_details FROM credit_transactions WHERE type = 'cheque'`);
  expect(JSON.parse(String(cheque?.cheque_details))).toMatchObject({ status: 'pending' });
  await expectServerToAgree(server());
});

describe('a cheque that was taken again after a void which the server refuses', () => {
  const waiting = () => readRows("SELECT last_error FROM sync_queue WHERE sync_status <> 'synced'");
  const sync = async () => {
    for (let cycle = 0; cycle < 3; cycle++) await runSyncCycle('manual');
  };
  // Sells twice with the same cheque. The void in between frees the cheque on the till alone: at
  // the server the first sale still holds it, so the second cheque is refused as a duplicate. That
  // refusal is the one outbox row left waiting, as the void has been settled by then.
  const takeTwice = async () => {
    const cheque = cocoaFor(9000, 'cheque', 9000, { chequeDetails: CHEQUE });
    const wrong = await sell(cheque);
    await expectServerToAgree(server());
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'cashier' }));
    await voidTransaction(wrong);
    const right = await sell(cheque);
    await sync();
    const titles = useNoticeStore.getState().notices.map(({ title }) => title);
    expect(titles).toEqual(expect.arrayContaining(['Void not accepted', 'Cheque 000123 was taken twice']));
    expect(await waiting()).toEqual([{ last_error: DUPLICATE_CHEQUE_MESSAGE }]);
    return { wrong, right };
  };

  it('pays the second sale once somebody who may has voided the first', async () => {
    const { wrong } = await takeTwice();
    // With the new role the same void is accepted, which frees the cheque at the server. The
    // refused row doesn't go out again by itself here, so it is retried by its id.
    server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));
    await voidTransaction(wrong);
    await sync();
    const [refused] = await readRows("SELECT id FROM sync_queue WHERE sync_status = 'failed'");
    await syncService.retryOutboundUpload(String(refused?.id));
    await expectServerToAgree(server());
  });

  it('is cancelled where the first sale stands, and the second is owed', async () => {
    const { right } = await takeTwice();
    const [cheque] = await loadSaleChequeLedgerRows(right);
    await cancelReceivedCheque(String(cheque?.id), { userId: cashier.id, reason: 'It paid another sale' });
    await expectServerToAgree(server());
    // Twice the 9000 of one sale: the cancelled cheque pays nothing towards the second.
    expect(await readBalance()).toBe(18_000);
  });
});

it.each([true, false])(
  'a void that the server refuses is taken back on its till (sold before: %s)',
  async (wasSent) => {
    // The older sale leaves a debt of 3000. Of the 9000 in cash, 6000 go to the new sale of 10,000
    // and 3000 clear that debt, so 4000 of the new sale stay owed. The void has to undo both
    // parts, and its refusal has to bring both back.
    const olderId = await sell(cocoaFor(3000, 'on_account'));
    const olderAllocationLines = [{ saleId: olderId, amountCents: 3000 }];
    const payment = { isPartial: true, salePaidCents: 6000, debtCleared: 3000, olderAllocationLines };
    const id = await sell(cocoaFor(10_000, 'cash', 9000, payment));
    if (wasSent) await expectServerToAgree(server());
    // Spreading the sale first keeps the destructuring from throwing where no row is found.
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
    // Without this check, a void that changed nothing would pass the comparison below.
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
