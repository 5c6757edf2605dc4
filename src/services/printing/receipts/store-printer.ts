import type { PrinterRecord } from '@/lib/printing/printer';
import { enhancedPrinterService } from '../printers';

/** The default printer, else the first; null when none is saved. */
export async function findStorePrinter(): Promise<PrinterRecord | null> {
  // While it knows no printer, this reads the saved ones anew.
  await enhancedPrinterService.initialize();
  return enhancedPrinterService.getDefaultPrinter() ?? enhancedPrinterService.getPrinters()[0] ?? null;
}

/** Its error is the one that opens the printer setup. A printer that can't be reached is no error: the job waits for it. */
export async function prepareStorePrinter(): Promise<{ printer: PrinterRecord }> {
  const printer = await findStorePrinter();
  if (!printer) throw new Error('No printer configured. Pair a printer in Settings, then try again.');
  return { printer };
}
