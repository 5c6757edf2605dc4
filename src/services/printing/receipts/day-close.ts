import type { PrintResult } from '@/lib/printing/print-result';
import { buildDayCloseReceiptText, type DayClosePrint } from '@/lib/reports/day-close/print';
import { enhancedPrinterService } from '../printers';
import { prepareStorePrinter } from './store-printer';

/** Fails unless the day close went to the printer or its queue. */
export async function printDayCloseReceipt(dayClose: DayClosePrint): Promise<PrintResult> {
  const text = buildDayCloseReceiptText(dayClose);
  const { printer } = await prepareStorePrinter();
  const result = await enhancedPrinterService.print(text, { printerId: printer.id, copies: 1, cutPaper: true });
  if (!result.success) throw new Error(result.error || 'Could not print the day close.');
  return result;
}
