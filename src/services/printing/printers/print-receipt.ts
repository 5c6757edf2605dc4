import { fiscalDocumentOf, isFiscalStamped } from '@/lib/fiscal/event';
import type { PrintResult } from '@/lib/printing/print-result';
import { type PaperSize, type PrinterRecord, type PrintOptions, receiptPaperOf } from '@/lib/printing/printer';
import type { ReceiptData } from '@/lib/receipts/receipt-data';
import { escposToDriverPage } from '@/lib/receipts/slip/renderings';
import { messageOr } from '@/lib/values/error-message';
import { getElectronApi, isWebBrowser } from '@/platform/app/runtime';
import { createPdfFile, offerAsPdf } from '@/platform/printers/pdf-file';
import { notePrintedSlip } from '../fiscal/local-events';
import { type ReceiptPrintOptions, receiptLayoutOf } from '../receipts/layout';
import { choosePrinter, NO_PRINTER, print } from './print';

/** A slip that can be laid out once the printer, and with it the paper, is known. */
export interface ReceiptLayout {
  /** What a print dialog or a share sheet calls it. */
  jobName?: string;
  /** What a PDF of it is called. */
  fileName?: string;
  format(paper: PaperSize, printer: Pick<PrinterRecord, 'profileId' | 'scaleFactor'>): { escpos: string; html: string };
}

/** Without a printer the slip is offered as a PDF. */
export async function printLayout(layout: ReceiptLayout, options: PrintOptions = {}): Promise<PrintResult> {
  const printer = choosePrinter(options.printerId);
  if (!printer && options.queueIfOffline === false) throw new Error(NO_PRINTER);
  if (!printer) return printLayoutToPDF(layout);
  const { id: printerId, profileId, scaleFactor } = printer;
  const paper = receiptPaperOf(printer);
  const laidOut = (size: PaperSize) => layout.format(size, { profileId, scaleFactor }).escpos;
  const narrow = paper === '58mm' ? undefined : laidOut('58mm');
  return print(laidOut(paper), { ...options, printerId, narrow });
}

/** Opens a dialog or the share sheet. Whether anything is printed from there is not known. */
export async function printHtmlFallback(
  html: string,
  jobName = 'Receipt',
): Promise<{ dialogOnly: true } | { cancelled: true }> {
  const bridge = getElectronApi();
  if (!bridge?.printHtml)
    return (await offerAsPdf(html, jobName)) === 'opened' ? { dialogOnly: true } : { cancelled: true };
  const answer = await bridge.printHtml(html, { jobName, detailed: true });
  const { ok, reason } = typeof answer === 'object' ? answer : { ok: answer, reason: undefined };
  if (ok) return { dialogOnly: true };
  if (reason === 'cancelled') return { cancelled: true };
  throw new Error('Electron print dialog was cancelled or failed');
}

const pageOf = (layout: ReceiptLayout) => layout.format('80mm', {}).html;

/** In a browser's dialog the printer's driver says what paper there is, elsewhere the page. */
export const dialogPageOf = (layout: ReceiptLayout) =>
  isWebBrowser() ? escposToDriverPage((paper) => layout.format(paper, {}).escpos) : pageOf(layout);

function failPdf(error: unknown): never {
  throw new Error(`PDF generation failed: ${messageOr(error, 'Unknown error')}`);
}

export async function printLayoutToPDF(layout: ReceiptLayout): Promise<PrintResult> {
  try {
    const outcome = await printHtmlFallback(dialogPageOf(layout), layout.jobName);
    return { success: 'dialogOnly' in outcome, jobId: `pdf_${Date.now()}`, ...outcome };
  } catch (error) {
    return failPdf(error);
  }
}

/** The file's location; "electron:print-dialog" or "web:print-dialog" where only a dialog can make one. */
export async function generateLayoutPDF(layout: ReceiptLayout): Promise<string> {
  if (!getElectronApi()?.printHtml) return createPdfFile(pageOf(layout), layout.fileName ?? 'Receipt');
  await printHtmlFallback(pageOf(layout), layout.jobName);
  return 'electron:print-dialog';
}

export async function printReceipt(data: ReceiptData, options: ReceiptPrintOptions = {}): Promise<PrintResult> {
  const result = await printLayout(await receiptLayoutOf(data, options), options);
  const { saleId, returnId } = fiscalDocumentOf(data.transaction);
  if (options.evatEnabled && result.success && !returnId)
    await notePrintedSlip(data.transaction.store_id, saleId, isFiscalStamped(options.fiscal ?? data.fiscal));
  return result;
}

export const printToPDF = (data: ReceiptData, options?: ReceiptPrintOptions): Promise<PrintResult> =>
  receiptLayoutOf(data, options).then(printLayoutToPDF, failPdf);

export const generatePDF = (data: ReceiptData, options?: ReceiptPrintOptions): Promise<string> =>
  receiptLayoutOf(data, options).then(generateLayoutPDF);
