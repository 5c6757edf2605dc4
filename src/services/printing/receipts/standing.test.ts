/*
 * Follows sales through payment, return, voiding and short delivery, and checks what their
 * receipts say when printed again. The tests run the real services on a test till and compare a
 * receipt flattened into one line of text. Amounts go in as cents and are read back as cedis, so
 * 9000 shows as GH₵90.00. The last test makes PDFs through the phone's code with the file system
 * faked.
 */
import { expect, it, vi } from 'vitest';
import { newId } from '@/lib/ids';
import { describeReceiptMoney } from '@/lib/receipts/receipt-rows';
import { receiptCustomerDisplayName } from '@/lib/receipts/receipt-rules';
import { buildReprintReceiptData } from '@/lib/receipts/sale-receipt';
import { mapSaleDetailToTransaction, saleLookTransaction } from '@/lib/receipts/source-receipt';
import { commitShortPick } from '@/services/orders/short-pick';
import { recordCustomerPaymentWithAllocations } from '@/services/receivables';
import { salesService } from '@/services/sales/records';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../server/testing';
import { undo } from '../../../../test/undo';
import { generatePDF } from '.';
import { applyReceiptTenderFromLedger } from './tender-from-ledger';

// Puts the phone's version in place of the one for the web, which the test would otherwise load.
vi.mock('@/platform/printers/pdf-file', () => import('@/platform/printers/pdf-file.native'));
vi.mock('expo-sharing', () => ({}));
// Each print gets a fresh temporary address, as two prints of one receipt would.
vi.mock('expo-print', () => ({
  printToFileAsync: async () => ({ uri: `file:///cache/Print/${crypto.randomUUID()}.pdf` }),
}));
// Only joins paths and touches no disk, so the test can read the final address from the uri.
vi.mock('expo-file-system', () => {
  class Entry {
    uri: string;
    constructor(...parts: (string | Entry)[]) {
      this.uri = parts.map((part) => (typeof part === 'string' ? part : part.uri)).join('/');
    }
    create() {}
    async move() {}
  }
  return { Directory: Entry, File: Entry };
});

const { storeId, customerId, cashier } = TINY;
withOpenTill();

/**
 * Joins the customer, the payment rows after the first, the notes and the status with commas. The
 * tender is read from the ledger at each call, so the same sale reads differently once something
 * has been paid.
 */
async function reprint(saleId: string): Promise<string> {
  const detail = await salesService.getSaleDetail(storeId, saleId);
  if (!detail) throw new Error('No such sale');
  const transaction = await applyReceiptTenderFromLedger(saleLookTransaction(detail));
  const { payment, notes } = describeReceiptMoney(transaction);
  const customer = receiptCustomerDisplayName(buildReprintReceiptData(transaction, null, {}).customer);
  return [customer, ...payment.slice(1).map((row) => row.join(' ')), ...notes, transaction.status].join(', ');
}

/** Gives the id of the return. */
async function takeBack(saleId: string, quantity: number): Promise<string> {
  const undoId = newId();
  const approval = { userId: cashier.id, role: 'manager', label: 'Kofi' } as const;
  const actor = { ...approval, name: 'Kofi' };
  // Loaded anew at each call, so a second return starts from what the first one left.
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  if (!sale) throw new Error('No such sale');
  // Takes from the sale's first line only, which is enough for these sales of one product.
  const line = { lineId: sale.lines[0]?.id ?? '', quantity, condition: 'sellable', staffPlaceId: null } as const;
  const answers = { option: 'return_some', picks: [line], reasonCode: 'wrong_item', refundMethod: 'cash' } as const;
  await postUndoSale(storeId, { undoId, sale, answers, approval });
  return undoId;
}

it('a receipt that is printed again names who owes, and says what is paid and due by then', async () => {
  const saleId = await sell(cocoaFor(9000, 'on_account'));
  const name = (await reprint(saleId)).split(',')[0];
  expect(name).not.toBe('Walk-in Customer');
  // Nothing is paid yet, so the full 90.00 is due and the sale is pending.
  expect(await reprint(saleId)).toBe(`${name}, Paid GH₵0.00, Still due GH₵90.00, pending`);
  const pay = (amountCents: number) =>
    recordCustomerPaymentWithAllocations({ storeId, customerId, amountCents, type: 'payment' });
  // 90.00 less 40.00 leaves 50.00. The second payment of 50.00 brings it to zero and completes the
  // sale.
  await pay(4000);
  expect(await reprint(saleId)).toContain('Paid GH₵40.00, Still due GH₵50.00');
  await pay(5000);
  expect(await reprint(saleId)).toContain('Paid GH₵90.00, Still due GH₵0.00, completed');
  // A sale paid in cash must not mention a debt at all.
  expect((await reprint(await sell(cocoaFor(9000, 'cash')))).match(/due|charged/)).toBeNull();
});

it('and what came back of it, so that nobody pays for that or for a voided sale', async () => {
  const saleId = await sell(cocoaFor(9000, 'on_account'));
  await takeBack(saleId, 1);
  // One piece is worth 45.00, so half of the 90.00 is returned and the other half stays due.
  expect(await reprint(saleId)).toContain(', Returned GH₵45.00, Paid GH₵0.00, Still due GH₵45.00, pending');
  const returnId = await takeBack(saleId, 1);
  // The pattern is anchored at both ends: once all is returned, no row about paid or due may
  // remain.
  expect(await reprint(saleId)).toMatch(/^[^,]*, Returned GH₵90.00, returned$/);
  const back = await salesService.getSaleDetail(storeId, returnId);
  // The return has a receipt of its own, on which its total and its line are negative.
  expect(back && mapSaleDetailToTransaction(back)).toMatchObject({
    total_amount_cents: -4500,
    items: [{ subtotal_cents: -4500 }],
  });
  await sell(cocoaFor(3000, 'on_account'));
  // Of the 90.00 in cash, 60.00 pays for this sale and 30.00 clears the older debt made just
  // above.
  const older = { isPartial: true, salePaidCents: 6000, debtCleared: 3000 };
  const voidedId = await sell(cocoaFor(9000, 'cash', 9000, older));
  expect(await reprint(voidedId)).toContain('GH₵30.00 paid toward earlier balance');
  await voidTransaction(voidedId);
  // After the void only the 60.00 of the sale itself is shown, without the note about the earlier
  // balance.
  expect(await reprint(voidedId)).toMatch(/, Cash GH₵60.00, Status VOIDED, voided$/);
});

it('and what of the rest is for goods that never came, until that is taken off', async () => {
  const saleId = await sell(cocoaFor(9000, 'on_account', 9000, { fulfillmentMode: 'deliver_later' }));
  const item = await readRow('sale_items', `sale_id = '${saleId}'`);
  // One piece is supplied and the other, worth 45.00, is not.
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  // Recording the short pick alone doesn't lower the debt: 90.00 stays due, and the receipt says
  // that 45.00 of it is for missing goods.
  expect(await reprint(saleId)).toContain('Still due GH₵90.00, Of it for goods not supplied GH₵45.00, pending');
  await undo('refund_unsupplied', saleId, null, 1);
  // With the refund 90.00 - 45.00 = 45.00 is due. The status follows directly, which proves that
  // the row about missing goods is gone.
  expect(await reprint(saleId)).toMatch(/Still due GH₵45.00, pending$/);
});

it('as a PDF of a phone it is called by its number, and takes the place of no other', async () => {
  const detail = await salesService.getSaleDetail(storeId, await sell(cocoaFor(9000, 'cash')));
  if (!detail) throw new Error('No such sale');
  // A sale that comes from the server may bring the name of its kind.
  const data = { ...buildReprintReceiptData(saleLookTransaction(detail), null, {}), receiptType: 'Invoice/Receipt' };
  // Both come from the same data, so the second must get a path of its own without help from the
  // receipt's number.
  const [first, again] = [await generatePDF(data), await generatePDF(data)];
  // The slash in the receipt's kind has become a hyphen; left in, it would read as a folder.
  expect(first).toMatch(/\/Invoice-Receipt \w{6}\.pdf$/);
  expect(again).not.toBe(first);
});
