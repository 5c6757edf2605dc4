import type { PrintResult } from '@/lib/printing/print-result';
import { DEFAULT_PROFILE_ID } from '@/lib/printing/printer';
import { getProfileById } from '@/lib/printing/profiles';
import { buildDayCloseReceiptText, type DayClosePrint } from '@/lib/reports/day-close/print';
import { enhancedPrinterService } from '../printers';
import { prepareStorePrinter } from './store-printer';

/** Fails unless the day close went to the printer or its queue. */
export async function printDayCloseReceipt(dayClose: DayClosePrint): Promise<PrintResult> {
  const text = buildDayCloseReceiptText(dayClose);
  const { printer } = await prepareStorePrinter();
  // Or the last lines would stay inside the printer, on top of the next customer's receipt.
  const { lineFeed, cut } = getProfileById(printer.profileId ?? DEFAULT_PROFILE_ID).commands;
  const result = await enhancedPrinterService.print(text + lineFeed.repeat(3) + cut, {
    printerId: printer.id,
    copies: 1,
  });
  if (!result.success) throw new Error(result.error || 'Could not print the day close.');
  return result;
}
