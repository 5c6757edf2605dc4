/*
 * Hands over a receipt as a PDF to share or as a page to print. Both ways take a function that
 * loads the receipt, so a failed load lands in their own error handling. Printing falls back to
 * sharing when something throws.
 */
import { showAlert } from '@/components/overlays/alerts';
import { showErrorToast, showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { hasReceiptDialog } from '@/lib/receipts/digital-delivery';
import type { ReceiptData } from '@/lib/receipts/receipt-data';
import type { ReceiptFormatOptions } from '@/lib/receipts/slip/blocks';
import { messageOr } from '@/lib/values/error-message';
import { sharePdfFile } from '@/platform/printers/pdf-file';
import { dropPreviewWindow, holdPreviewWindow } from '@/platform/printers/preview-window';
import { dialogPageOf, enhancedPrinterService as printers } from '@/services/printing/printers';
import { receiptLayoutOf } from '@/services/printing/receipts/layout';
import { printReceiptViaWindow } from './browser-print';

// A receipt for somebody who has no receipt printer.

interface DigitalReceipt {
  data: ReceiptData;
  options: ReceiptFormatOptions;
}

/**
 * May run twice for one tap, as the fallback to sharing loads again, so it must be repeatable.
 */
type Load = () => Promise<DigitalReceipt>;

export async function shareReceipt(load: Load, notePrinted?: () => Promise<void>): Promise<void> {
  try {
    const { data, options } = await load();
    const file = await printers.generatePDF(data, options);
    // Runs once the PDF exists, whatever becomes of the sharing after it.
    await notePrinted?.();
    // The result is either a file or a marker with this ending, for which there is nothing to
    // share.
    if (file.endsWith(':print-dialog')) showInfoToast('Print dialog opened');
    else if (await sharePdfFile(file, 'Share Receipt')) showSuccessToast('Receipt ready to share');
    else showAlert('PDF ready', `Saved to: ${file}`);
  } catch (error) {
    console.error('Share PDF error:', error);
    showErrorToast(messageOr(error, 'Failed to share PDF'));
  }
}

export async function printReceiptPage(load: Load, notePrinted?: () => Promise<void>): Promise<void> {
  const isOverTill = hasReceiptDialog();
  // Comes before the first `await`, while the browser still counts the tap; a window asked for
  // after a slow load could be blocked.
  if (!isOverTill) holdPreviewWindow();
  try {
    const { data, options } = await load();
    if (isOverTill) {
      const { success } = await printers.printToPDF(data, options);
      if (success) await notePrinted?.();
      return;
    }
    const html = dialogPageOf(await receiptLayoutOf(data, options));
    // No fallback here: when the page did not open, the person has already been told why.
    if (!(await printReceiptViaWindow(html, 'Receipt'))) return;
    await notePrinted?.();
    showInfoToast('Opening print dialog…');
  } catch (error) {
    // Lets go of the held window first, since sharing has no use for it.
    dropPreviewWindow();
    console.error('AirPrint error:', error);
    await shareReceipt(load, notePrinted);
  }
}

/** For the printer setup that a receipt has opened. */
export const withoutPrinter = (load: Load) => ({
  share: () => void shareReceipt(load),
  print: () => printReceiptPage(load),
  isReceipt: true,
});
