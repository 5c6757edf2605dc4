/*
 * Builds the day close as text, wraps it in the printer's own start and cut commands and sends it
 * as one job. The text is made first, so a failure there leaves the printer alone.
 */
import { ESCPOS } from '@/constants/printing';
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
  const { init, cut } = getProfileById(printer.profileId ?? DEFAULT_PROFILE_ID).commands;
  // The feed moves the last lines past the blade before the cut, which is part of the data here.
  const result = await enhancedPrinterService.print(init + text + ESCPOS.FEED_TO_BLADE + cut, {
    printerId: printer.id,
    copies: 1,
  });
  if (!result.success) throw new Error(result.error || 'Could not print the day close.');
  return result;
}
