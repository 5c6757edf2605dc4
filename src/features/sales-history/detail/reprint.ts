/*
 * Prints receipts again from the sales history: that of a sale or return, with its fiscal data, or
 * that of a delivery. Both ways go through `send`, which finds the printer first and only then
 * calls the function that builds the receipt. Its answer has three meanings: null when the person
 * has already been told that no printer is ready, a result that was printed or queued, or a
 * failure that the caller still has to report. Errors thrown along the way end in a message and a
 * console entry, not in the caller.
 */
import { showError } from '@/components/overlays/alerts';
import { showInfoToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { loadReceiptPrinting } from '@/components/receipts/load-receipt-printing';
import type { OrderReportRow } from '@/lib/orders/report/row';
import type { PrintResult } from '@/lib/printing/print-result';
import { buildDeliveryReceiptData } from '@/lib/receipts/delivery-receipt';
import type { ReceiptData, ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { buildReceiptAppInfo } from '@/lib/receipts/receipt-rules';
import { buildReprintReceiptData } from '@/lib/receipts/sale-receipt';
import { requestPrinterSetup } from '@/services/documents/printer-setup';
import { loadFiscalArtifactForReceipt, markFiscalReprintDone } from '@/services/printing/fiscal';
import { resolveReceiptPhone } from '@/services/settings/receipt-phone';
import { useAuthStore } from '@/stores/auth-store';

interface Reprint {
  timezone: string;
  /** Runs once a first printer has been set up. */
  retry(): void;
}

/** Null when there is no printer to send it to, which the person has been told. No money moves, so the drawer stays shut. */
async function send(dataOf: () => Promise<ReceiptData>, { timezone, retry }: Reprint): Promise<PrintResult | null> {
  const { findStorePrinter, printReceipt } = await loadReceiptPrinting();
  const { ensurePrinterConnection } = await import('@/services/printing/printers');
  const printer = await findStorePrinter();
  // Shared by paper and the digital receipt, so both show the same data. E-VAT is switched on
  // exactly when there is fiscal data.
  const load = async () => {
    const data = await dataOf();
    return { data, options: { timezone, evatEnabled: Boolean(data.fiscal), fiscal: data.fiscal } };
  };
  // No printer is known at all: setup is offered, with `retry` to run afterwards and a digital
  // receipt as the way without one.
  if (!printer) {
    const { withoutPrinter } = await import('@/components/receipts/digital-receipt');
    await requestPrinterSetup(retry, withoutPrinter(load));
    return null;
  }
  // Here a printer is known but can't be reached, so a warning is enough.
  if (!(await ensurePrinterConnection())) {
    showWarningToast('No printer connected. Configure a printer before printing this receipt.');
    return null;
  }
  const { data, options } = await load();
  const result = await printReceipt(data, {
    ...options,
    printerId: printer.id,
    openCashDrawer: false,
    cutPaper: true,
  });
  // Queued is tested first, so a waiting receipt is not announced as sent. A plain failure gets no
  // toast here; the callers word it themselves.
  if (result.queued) showInfoToast('Receipt queued. It will print when the printer becomes available.');
  else if (result.success) showSuccessToast('Receipt sent to printer');
  return result;
}

export async function printHistoryReceipt(transaction: ReceiptTransaction, reprint: Reprint & { mayReport: boolean }) {
  const outlet = useAuthStore.getState().selectedStore;
  const storeId = transaction.store_id;
  const receiptType = transaction.metadata?.type === 'return' ? 'Return Receipt' : undefined;
  // Filled in while the receipt is being built, so it stays undefined if `send` gives up before
  // that, or if the fiscal record is not stamped.
  let stampId: string | undefined;
  try {
    const result = await send(async () => {
      const fiscal = await loadFiscalArtifactForReceipt(transaction);
      if (fiscal?.status === 'stamped') stampId = fiscal.id;
      const data = buildReprintReceiptData(transaction, outlet, { phone: await resolveReceiptPhone(outlet) });
      return { ...data, app: buildReceiptAppInfo(), receiptType, fiscal };
    }, reprint);
    // A null result falls through both branches: the person already knows, and nothing was printed
    // that could be marked.
    if (result && !result.success && !result.queued) {
      showError('Print Failed', 'Could not print receipt. Check your printer connection.');
    } else if (result && stampId && reprint.mayReport) {
      // Has its own catch, because the receipt is already out or queued by now; the outer one
      // would wrongly say that printing failed.
      await markFiscalReprintDone(storeId, stampId).catch((error) =>
        console.warn('[OrderReportScreen] Failed to mark the fiscal reprint as done', error),
      );
    }
  } catch (error) {
    console.error('[OrderReportScreen] Failed to print history receipt', error);
    showError('Print failed', 'Unable to print the receipt. Please try again.');
  }
}

export async function printDeliveryReceipt(row: OrderReportRow, reprint: Reprint): Promise<void> {
  const outlet = useAuthStore.getState().selectedStore;
  try {
    const result = await send(
      async () => buildDeliveryReceiptData(row, outlet, await resolveReceiptPhone(outlet)),
      reprint,
    );
    // Thrown so that a refused print and an unexpected error end in the same warning below.
    if (result && !result.success && !result.queued) throw new Error('Print request failed');
  } catch (error) {
    console.error('[OrderReportScreen] Failed to print delivery receipt', error);
    showWarningToast('Failed to print receipt. Please try again.');
  }
}
