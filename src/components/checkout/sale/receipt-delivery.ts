import { showPrintResultFeedback } from '@/components/documents/print-feedback';
import { showAlert } from '@/components/overlays/alerts';
import { showErrorToast, showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { printReceiptViaWindow } from '@/components/receipts/browser-print';
import type { CompletedSale } from '@/lib/checkout/checkout-sale';
import { prefersDigitalReceiptDelivery } from '@/lib/receipts/digital-delivery';
import { receiptFormatter } from '@/lib/receipts/formatter';
import { buildSaleReceiptData } from '@/lib/receipts/sale-receipt';
import type { ReceiptFormatOptions } from '@/lib/receipts/slip/blocks';
import { messageOr } from '@/lib/values/error-message';
import { sharePdfFile } from '@/platform/printers/pdf-file';
import { enhancedPrinterService as printers } from '@/services/printing/printers';
import { applyReceiptTenderFromLedger } from '@/services/printing/receipts/tender-from-ledger';
import type { SelectedStore } from '@/stores/session-state';

export interface ReceiptJob {
  sale: CompletedSale;
  outlet: SelectedStore | null;
  phone: string | null | undefined;
  options: ReceiptFormatOptions;
  /** Counts the print of a stamped invoice. */
  notePrinted(): Promise<void>;
}

const receiptData = ({ sale, outlet, phone, options }: ReceiptJob) =>
  buildSaleReceiptData(sale, outlet, phone, options.fiscal);

const chosenPrinter = () => printers.getDefaultPrinter() ?? printers.getPrinters()[0];

export async function printReceipt(job: ReceiptJob, setUpPrinter: () => void): Promise<void> {
  if (prefersDigitalReceiptDelivery()) return shareReceiptPdf(job);
  await printers.initialize();
  if (!chosenPrinter()) await printers.reloadPrinters();
  const printer = chosenPrinter();
  return printer ? printOn(job, printer.id) : setUpPrinter();
}

/** The wizard has saved its answers on the printer. */
export async function printOnNewPrinter(job: ReceiptJob, printerId: string): Promise<void> {
  await printers.initialize();
  if (!printers.getPrinter(printerId)) throw new Error('Printer configuration not found in enhanced service');
  await printers.setDefaultPrinter(printerId);
  await printOn(job, printerId);
}

async function printOn(job: ReceiptJob, printerId: string): Promise<void> {
  const openCashDrawer = job.sale.payment_method === 'cash';
  const result = await printers.printReceipt(receiptData(job), {
    ...job.options,
    printerId,
    openCashDrawer,
    cutPaper: true,
  });
  if (!result.success)
    return showAlert('Print Failed', 'Could not print receipt. Please check your printer connection.');
  await job.notePrinted();
  showPrintResultFeedback(result);
}

export async function shareReceiptPdf(job: ReceiptJob): Promise<void> {
  try {
    const file = await printers.generatePDF(receiptData(job), job.options);
    await job.notePrinted();
    if (file.endsWith(':print-dialog')) showInfoToast('Print dialog opened');
    else if (await sharePdfFile(file, 'Share Receipt')) showSuccessToast('Receipt ready to share');
    else showAlert('PDF ready', `Saved to: ${file}`);
  } catch (error) {
    console.error('Share PDF error:', error);
    showErrorToast(messageOr(error, 'Failed to share PDF'));
  }
}

export async function printThroughDialog(job: ReceiptJob): Promise<void> {
  try {
    const receipt = { ...receiptData(job), transaction: await applyReceiptTenderFromLedger(job.sale) };
    printReceiptViaWindow(receiptFormatter.formatReceipt(receipt, '80mm', job.options).html, 'Receipt');
    await job.notePrinted();
    showInfoToast('Opening print dialog…');
  } catch (error) {
    console.error('AirPrint error:', error);
    await shareReceiptPdf(job);
  }
}
