/*
 * Loads what an order's receipt needs and prints it. loadOrderReceipt comes first, and the
 * transaction it gives is what printOrderReceipt takes. The payment state of a pending marketplace
 * order is reconciled before its details are read. Printing looks for the store's printer, offers
 * setup or a way without one if there is none, and turns known printer errors into advice.
 */
import { showError } from '@/components/overlays/alerts';
import { showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { loadReceiptPrinting } from '@/components/receipts/load-receipt-printing';
import type { QueueOrder } from '@/lib/orders/queue/order';
import { isPosOriginatedSale } from '@/lib/orders/stage-change';
import type { ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { saleLookTransaction } from '@/lib/receipts/source-receipt';
import { messageOr } from '@/lib/values/error-message';
import { requestPrinterSetup } from '@/services/documents/printer-setup';
import { reconcileOrderPaymentState } from '@/services/orders/payment';
import { salesService } from '@/services/sales/records';
import { useAuthStore } from '@/stores/auth-store';

/** A marketplace buyer pays past this outlet, and the receipt must not call that unpaid. */
const shouldReconcilePaymentState = (order: QueueOrder) =>
  !isPosOriginatedSale(order) && order.paymentStatus === 'pending';

/** Null when there is none, which the person has been told. */
export async function loadOrderReceipt(order: QueueOrder): Promise<ReceiptTransaction | null> {
  // The store is taken from the order itself, not from the viewer.
  const { id: saleId, storeId } = order;
  try {
    // The check has to come before the details are read, or they could still hold the old payment
    // state. If it throws, no receipt is loaded.
    if (shouldReconcilePaymentState(order) && (await reconcileOrderPaymentState({ saleId, storeId })).workDone) {
      showInfoToast('Payment status was updated during final check.');
    }
    // A sale that is not found takes the same way out as a failure: a message, then null.
    const detail = await salesService.getSaleDetail(storeId, saleId);
    if (detail) return saleLookTransaction(detail);
    showError('Error', 'Could not load order details for receipt. The order may not exist.');
  } catch (error) {
    console.error('[OrdersScreen] Failed to load receipt details:', error);
    showError('Error', `Failed to load receipt details: ${messageOr(error, 'Unknown error')}`);
  }
  return null;
}

// biome-ignore format: a table
const PRINT_FAILURES: readonly [RegExp, title: string, text: string][] = [
  [/Bluetooth.*disabled|disabled.*Bluetooth/s, 'Bluetooth Disabled', 'Please enable Bluetooth and try again.'],
  [/not connected|Cannot connect/, 'Printer Not Connected', 'Could not connect to printer. Please ensure the printer is turned on and in range.'],
  [/permission/, 'Permission Required', 'Bluetooth permission is required to print. Please grant permission in Settings.'],
  [/timeout|timed out/, 'Connection Timeout', 'Printer connection timed out. Please ensure the printer is turned on and close to the device.'],
  [/No printer/, 'Printer Required', 'Please set up a printer in Settings > Printers.'],
];

/**
 * The first row that matches wins, so the order of the table counts: 'Cannot connect: timed out'
 * is shown as 'Printer Not Connected', not as a timeout. The patterns heed upper and lower case.
 */
function showPrintFailure(message: string): void {
  // Without a match the empty array leaves title and text undefined, and the general wording below
  // steps in.
  const [, title, text] = PRINT_FAILURES.find(([pattern]) => pattern.test(message)) ?? [];
  const otherwise = message
    ? `${message}\n\nPlease check your printer connection.`
    : 'Failed to print receipt. Please try again.';
  showError(title ?? 'Print Error', text ?? otherwise);
}

export async function printOrderReceipt(transaction: ReceiptTransaction, timezone: string): Promise<void> {
  try {
    const { findStorePrinter, loadSaleCopy, reprintSaleReceipt } = await loadReceiptPrinting();
    // The selected store is read from the auth store at the moment of printing, as this is no
    // component and cannot use the hook.
    const copy = { outlet: useAuthStore.getState().selectedStore, timezone };
    // Passed on as a function, so the copy is not loaded on the way to a printer that is there.
    const load = () => loadSaleCopy(transaction, copy);
    // Having no printer is not treated as an error. Setup gets a function that starts the whole
    // print over, looking for the printer again, and a second way that does without one.
    if (!(await findStorePrinter())) {
      const { withoutPrinter } = await import('@/components/receipts/digital-receipt');
      const again = () => void printOrderReceipt(transaction, timezone);
      return requestPrinterSetup(again, withoutPrinter(load));
    }
    const result = await reprintSaleReceipt(transaction, copy);
    // Queued is tested before success, so a receipt that still waits for the printer is not
    // announced as printed.
    if (result.queued) showInfoToast('Receipt queued (printer offline)', { duration: 'long' });
    else if (result.success) showSuccessToast('Receipt printed successfully!');
    else showError('Print Failed', 'Could not print receipt. Please check your printer connection and try again.');
  } catch (error) {
    console.error('[OrdersScreen] Print error:', error);
    // Something thrown that is no Error becomes 'Unknown error', which matches no row and is shown
    // under 'Print Error' with the hint to check the connection.
    showPrintFailure(error instanceof Error ? error.message : 'Unknown error');
  }
}
