import type { ReceiptOutlet } from '@/lib/receipts/sale-receipt';
import { loadReprintNeededEvents, markFiscalReprintDone } from '../fiscal';
import { enhancedPrinterService } from '../printers';
import { prepareStorePrinter } from './store-printer';
import { saleToReceiptData } from './stored-sale';

/** Prints again the slips that were handed over before their stamp came. Says how many; null when none was waiting. */
export async function reprintStampedSlips(
  outlet: ReceiptOutlet & { id: string },
  { timezone, mayReport }: { timezone: string; mayReport: boolean },
): Promise<number | null> {
  const events = await loadReprintNeededEvents(outlet.id);
  if (events.length === 0) return null;
  const { printer } = await prepareStorePrinter();
  let reprinted = 0;
  for (const fiscal of events) {
    // The stamp of a refund or a credit note doesn't belong on the sale's receipt.
    const receipt = fiscal.doc_type === 'sale' && fiscal.sale_id && (await saleToReceiptData(fiscal.sale_id, outlet));
    if (!receipt) continue;
    const options = { printerId: printer.id, timezone, evatEnabled: true, fiscal };
    const result = await enhancedPrinterService.printReceipt({ ...receipt, fiscal }, options);
    if (!result.success || result.dialogOnly) continue;
    reprinted++;
    if (mayReport) await markFiscalReprintDone(outlet.id, fiscal.id);
  }
  return reprinted;
}
