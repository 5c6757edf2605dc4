/*
 * Wraps receipt or label markup in a print page and opens it. Every way in ends in `show`, which
 * turns the outcome into a message for the person and a boolean for the caller. True says that the
 * page opened, not that anything came out on paper.
 */
import { showAlert } from '@/components/overlays/alerts';
import { showWarningToast } from '@/components/overlays/toast';
import { generateReceiptHTML, testReceiptContent } from '@/lib/receipts/browser-receipt';
import { labelPrintPage, type PrintPage, printFailureText, receiptPrintPage } from '@/lib/receipts/print-pages';
import { markupOfElement } from '@/platform/printers/preview-window';
import { openPrintPage } from '@/services/printing/receipts/print-window';

/** Gives whether it opened. The person has been told why not. */
async function show(page: PrintPage): Promise<boolean> {
  const outcome = await openPrintPage(page);
  if (outcome === 'blocked') showAlert(page.blockedText);
  if (outcome === 'failed') showWarningToast(printFailureText(page), { duration: 'long', position: 'top' });
  return outcome === 'opened';
}

export const printReceiptViaWindow = (bodyHtml: string, jobName?: string) => show(receiptPrintPage(bodyHtml, jobName));

export const printLabelViaWindow = (labelsHtml: string, jobName?: string) => show(labelPrintPage(labelsHtml, jobName));

export const testPrint = (storeName?: string | null) =>
  printReceiptViaWindow(generateReceiptHTML(testReceiptContent(storeName)), 'Test Receipt');

/**
 * Nobody gets the result: the promise is dropped, and a missing element leaves a line in the
 * console without a message on screen.
 */
export function printElementById(elementId: string): void {
  const markup = markupOfElement(elementId);
  if (markup === null) console.error(`[WebPrint] Element with id '${elementId}' not found`);
  else void printReceiptViaWindow(markup, 'Print');
}
