import type { PrintResult } from '@/lib/printing/print-result';
import type { ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { buildReprintReceiptData, type ReceiptOutlet } from '@/lib/receipts/sale-receipt';
import { resolveReceiptPhone } from '@/services/settings/receipt-phone';
import { enhancedPrinterService } from '../printers';
import { findStorePrinter } from './store-printer';

/** A copy of an earlier sale's receipt. No money changes hands, so the drawer stays shut. */
export async function reprintSaleReceipt(
  transaction: ReceiptTransaction,
  { outlet, currencyCode, timezone }: { outlet: ReceiptOutlet | null; currencyCode?: string | null; timezone: string },
): Promise<PrintResult> {
  const printer = await findStorePrinter();
  if (!printer) throw new Error('No printer configured');
  const data = buildReprintReceiptData(transaction, outlet, { phone: await resolveReceiptPhone(outlet), currencyCode });
  const options = { printerId: printer.id, openCashDrawer: false, cutPaper: true, timezone };
  return enhancedPrinterService.printReceipt(data, options);
}
