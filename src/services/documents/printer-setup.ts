import { usePrinterSetupPrompt, type WithoutPrinter } from '@/stores/printer-setup-prompt';
import { hasSavedThermalPrinter, isReceiptDialogChosen } from './saved-printers';

export function isMissingPrinterError(error: unknown): boolean {
  const text = error instanceof Error ? error.message : String(error ?? '');
  return /no printer configured/i.test(text);
}

export async function requestPrinterSetup(retry?: () => void, withoutPrinter?: WithoutPrinter): Promise<void> {
  if (withoutPrinter?.isReceipt && (await isReceiptDialogChosen())) await withoutPrinter.print();
  else usePrinterSetupPrompt.getState().open(retry, withoutPrinter);
}

/** Without a printer the setup opens, and the same work runs again after it. Ends with the first attempt. */
export async function runPrintOrOfferSetup(
  work: () => unknown,
  onError: (error: unknown) => void,
  withoutPrinter?: WithoutPrinter,
): Promise<void> {
  try {
    await work();
  } catch (error) {
    const again = () => void runPrintOrOfferSetup(work, onError, withoutPrinter);
    if (isMissingPrinterError(error)) await requestPrinterSetup(again, withoutPrinter);
    else onError(error);
  }
}

/** True when there is no printer, and the setup was opened. */
export async function offerPrinterSetupIfMissing(retry?: () => void): Promise<boolean> {
  if (await hasSavedThermalPrinter()) return false;
  await requestPrinterSetup(retry);
  return true;
}
