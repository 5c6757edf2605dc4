/*
 * Lays out the slip for received stock at the width of the chosen printer's paper and prints it.
 */
import { PAPER_CONFIG } from '@/constants/printing';
import type { PrintResult } from '@/lib/printing/print-result';
import { receiptPaperOf } from '@/lib/printing/printer';
import { buildReceiveStockEscpos, type ReceiveSlip } from '@/lib/stock/receive';
import { enhancedPrinterService } from '../printers';
import { prepareStorePrinter } from './store-printer';

/** Fails unless the slip went to the printer or its queue. */
export async function printReceiveStockReceipt(slip: Omit<ReceiveSlip, 'width'>): Promise<PrintResult> {
  const { printer } = await prepareStorePrinter();
  // The width depends on the printer, so callers leave it out and the printer must be known before
  // the slip is built.
  const width = PAPER_CONFIG[receiptPaperOf(printer)].charactersPerLine;
  const result = await enhancedPrinterService.print(buildReceiveStockEscpos({ ...slip, width }), {
    printerId: printer.id,
    cutPaper: true,
  });
  if (!result.success) throw new Error(result.error || 'Failed to print receipt');
  return result;
}
