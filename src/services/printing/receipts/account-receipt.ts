import type { PrintResult } from '@/lib/printing/print-result';
import { type AccountReceiptInput, buildCustomerAccountReceiptData } from '@/lib/receipts/account-receipt';
import { resolveReceiptPhone } from '@/services/settings/receipt-phone';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { enhancedPrinterService } from '../printers';
import { prepareStorePrinter } from './store-printer';

/** Fails unless the receipt went to the printer or its queue. */
export async function printCustomerAccountReceipt(input: AccountReceiptInput): Promise<PrintResult> {
  const { receiptData, customFooter } = buildCustomerAccountReceiptData(input);
  const store = { ...receiptData.store, phone: await resolveReceiptPhone(input.selectedStore) };
  const timezone = await loadStoreTimezone(receiptData.transaction.store_id);
  const { printer } = await prepareStorePrinter();
  const options = { customFooter, timezone, printerId: printer.id, cutPaper: true };
  const result = await enhancedPrinterService.printReceipt({ ...receiptData, store }, options);
  if (!result.success) throw new Error(result.error || 'Failed to print receipt');
  return result;
}
