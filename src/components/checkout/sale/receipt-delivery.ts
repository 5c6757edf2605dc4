import { showPrintResultFeedback } from '@/components/documents/print-feedback';
import { showAlert } from '@/components/overlays/alerts';
import { printReceiptPage, shareReceipt } from '@/components/receipts/digital-receipt';
import type { CompletedSale } from '@/lib/checkout/checkout-sale';
import { prefersDigitalReceiptDelivery } from '@/lib/receipts/digital-delivery';
import { buildSaleReceiptData } from '@/lib/receipts/sale-receipt';
import type { ReceiptFormatOptions } from '@/lib/receipts/slip/blocks';
import { isReceiptDialogChosen } from '@/services/documents/saved-printers';
import { enhancedPrinterService as printers } from '@/services/printing/printers';
import type { SelectedStore } from '@/stores/session-state';

export interface ReceiptJob {
  sale: CompletedSale;
  outlet: SelectedStore | null;
  phone: string | null | undefined;
  options: ReceiptFormatOptions;
  /** Counts the print of a stamped invoice. */
  notePrinted(): Promise<void>;
  /** Whether the drawer was opened ahead of the slip. */
  drawerOpened?: Promise<boolean>;
}

const receiptData = ({ sale, outlet, phone, options }: ReceiptJob) =>
  buildSaleReceiptData(sale, outlet, phone, options.fiscal);

const chosenPrinter = () => printers.getDefaultPrinter() ?? printers.getPrinters()[0];

/** For cash whose slip waits. Nobody waits here for a printer that is away: the slip tries to reach it. */
export async function openDrawerAhead({ payment_method }: CompletedSale): Promise<boolean> {
  if (payment_method !== 'cash' || prefersDigitalReceiptDelivery()) return false;
  await printers.initialize();
  const printer = chosenPrinter();
  return printer && printers.isConnected(printer.id) ? (await printers.openCashDrawer(printer.id)).success : false;
}

export async function printReceipt(job: ReceiptJob, setUpPrinter: () => void): Promise<void> {
  if (prefersDigitalReceiptDelivery()) return shareReceiptPdf(job);
  await printers.initialize();
  if (!chosenPrinter()) await printers.reloadPrinters();
  const printer = chosenPrinter();
  if (printer) return printOn(job, printer.id);
  return (await isReceiptDialogChosen()) ? printThroughDialog(job) : setUpPrinter();
}

/** The wizard has saved its answers on the printer. */
export async function printOnNewPrinter(job: ReceiptJob, printerId: string): Promise<void> {
  await printers.initialize();
  if (!printers.getPrinter(printerId)) throw new Error('Printer configuration not found in enhanced service');
  await printers.setDefaultPrinter(printerId);
  await printOn(job, printerId);
}

async function printOn(job: ReceiptJob, printerId: string): Promise<void> {
  const openCashDrawer = job.sale.payment_method === 'cash' && !(await job.drawerOpened);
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

export const shareReceiptPdf = (job: ReceiptJob): Promise<void> =>
  shareReceipt(async () => ({ data: receiptData(job), options: job.options }), job.notePrinted);

export const printThroughDialog = (job: ReceiptJob): Promise<void> =>
  printReceiptPage(async () => ({ data: receiptData(job), options: job.options }), job.notePrinted);
