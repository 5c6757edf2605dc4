import { expect, it } from 'vitest';
import { describeReceiptMoney } from '@/lib/receipts/receipt-rows';
import { receiptCustomerDisplayName } from '@/lib/receipts/receipt-rules';
import { buildReprintReceiptData } from '@/lib/receipts/sale-receipt';
import { saleLookTransaction } from '@/lib/receipts/source-receipt';
import { recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { salesService } from '@/services/sales/records';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { applyReceiptTenderFromLedger } from './tender-from-ledger';

const { storeId, customerId } = TINY;
withOpenTill();

async function reprint(saleId: string): Promise<string> {
  const detail = await salesService.getSaleDetail(storeId, saleId);
  if (!detail) throw new Error('No such sale');
  const transaction = await applyReceiptTenderFromLedger(saleLookTransaction(detail));
  const { payment, notes } = describeReceiptMoney(transaction);
  const customer = receiptCustomerDisplayName(buildReprintReceiptData(transaction, null, {}).customer);
  return [customer, ...payment.slice(1).map((row) => row.join(' ')), ...notes].join(', ');
}

it('a receipt that is printed again names who owes, and says what is paid and due by then', async () => {
  const saleId = await sell(cocoaFor(9000, 'on_account'));
  const name = (await reprint(saleId)).split(',')[0];
  expect(name).not.toBe('Walk-in Customer');
  expect(await reprint(saleId)).toBe(`${name}, Paid GH₵0.00, Still due GH₵90.00`);
  const pay = (amountCents: number) =>
    recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents, type: 'payment' });
  await pay(4000);
  expect(await reprint(saleId)).toContain('Paid GH₵40.00, Still due GH₵50.00');
  await pay(5000);
  expect(await reprint(saleId)).toContain('Paid GH₵90.00, Still due GH₵0.00');
  expect((await reprint(await sell(cocoaFor(9000, 'cash')))).match(/due|charged/)).toBeNull();
});
