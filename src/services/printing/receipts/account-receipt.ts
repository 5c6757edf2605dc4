/*
 * Turns a customer's account entry into receipt data and sends it to the store's printer. The
 * phone and the time zone are read separately and added to what the builder gives. Loading comes
 * before the printer is prepared, so a receipt that can't be loaded never gets that far.
 */
import type { PrintResult } from '@/lib/printing/print-result';
import { type AccountReceiptInput, buildCustomerAccountReceiptData } from '@/lib/receipts/account-receipt';
import { resolveReceiptPhone } from '@/services/settings/receipt-phone';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { enhancedPrinterService } from '../printers';
import { prepareStorePrinter } from './store-printer';

export async function loadCustomerAccountReceipt(input: AccountReceiptInput) {
  const { receiptData, customFooter } = buildCustomerAccountReceiptData(input);
  // Only the phone is replaced; the store's other fields stay as the builder made them.
  const store = { ...receiptData.store, phone: await resolveReceiptPhone(input.selectedStore) };
  const timezone = await loadStoreTimezone(receiptData.transaction.store_id);
  return { data: { ...receiptData, store }, options: { customFooter, timezone } };
}

/** Fails unless the receipt went to the printer or its queue. */
export async function printCustomerAccountReceipt(input: AccountReceiptInput): Promise<PrintResult> {
  const { data, options } = await loadCustomerAccountReceipt(input);
  const { printer } = await prepareStorePrinter();
  const result = await enhancedPrinterService.printReceipt(data, { ...options, printerId: printer.id, cutPaper: true });
  if (!result.success) throw new Error(result.error || 'Failed to print receipt');
  return result;
}
