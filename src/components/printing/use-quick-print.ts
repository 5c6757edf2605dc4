// No caller yet.

import { useState } from 'react';
import { showPrintResultFeedback } from '@/components/documents/print-feedback';
import { showAlert } from '@/components/overlays/alerts';
import type { PrintResult } from '@/lib/printing/print-result';
import { messageOr } from '@/lib/values/error-message';
import type { enhancedPrinterService } from '@/services/printing/printers';
import { loadPrinterService } from './use-printer';

/** Prints a receipt and tells the person how it went. */
export function useQuickPrint() {
  const [isPrinting, setIsPrinting] = useState(false);
  // Keeps the latest result the service answered with, also an unsuccessful one. A print that
  // rejects leaves it as it was.
  const [lastResult, setLastResult] = useState<PrintResult | null>(null);

  const quickPrint: typeof enhancedPrinterService.printReceipt = (receipt, options) => {
    setIsPrinting(true);
    // Both handlers go into one call, so the error alert covers loading and printing, but not an
    // error thrown while the result itself is being shown.
    return loadPrinterService()
      .then((service) => service.printReceipt(receipt, options))
      .then(
        (result) => {
          setLastResult(result);
          showPrintResultFeedback(result, 'alert');
          return result;
        },
        (error) => {
          showAlert('Print Error', messageOr(error, 'Print failed'));
          // Thrown again after the alert, so a caller has to handle the rejection although the
          // person has been told.
          throw error;
        },
      )
      .finally(() => setIsPrinting(false));
  };
  return { quickPrint, isPrinting, lastResult };
}
