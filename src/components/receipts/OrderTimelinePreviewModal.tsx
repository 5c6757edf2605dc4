/*
 * Shows a customer's purchase as a receipt and prints it again. The sale detail comes from the
 * parent and is turned into the transaction that both the modal and the printing use. A press on
 * print goes through `runPrintOrOfferSetup`, which gets the send, the error report and a way
 * without a printer.
 */
import { useState } from 'react';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { showAlert } from '@/components/overlays/alerts';
import { showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { saleLookTransaction } from '@/lib/receipts/source-receipt';
import type { SaleDetail } from '@/lib/sales/sale-record';
import { runPrintOrOfferSetup } from '@/services/documents/printer-setup';
import { useAuthStore } from '@/stores/auth-store';
import { loadReceiptPrinting } from './load-receipt-printing';
import { OpeningReceipt } from './OpeningReceipt';
import { ReceiptModal } from './ReceiptModal';

interface OrderTimelinePreviewModalProps {
  visible: boolean;
  loading?: boolean;
  detail: SaleDetail | null;
  storeId?: string | null;
  currencyCode?: string | null;
  onClose: () => void;
}

function showPrintError(error: unknown): void {
  // The console gets the error itself, the person only a general text.
  console.error('[OrderTimelinePreviewModal] Print error:', error);
  showAlert('Print failed', 'Unable to print the receipt. Please try again.');
}

/** The receipt of one of a customer's purchases. */
export function OrderTimelinePreviewModal(props: OrderTimelinePreviewModalProps) {
  const { visible, detail, currencyCode, onClose } = props;
  const outlet = useAuthStore((state) => state.selectedStore);
  // The store of the purchase goes before the selected one, as its times belong to the place of
  // sale.
  const timezone = useStoreTimezone(props.storeId ?? outlet?.id);
  const [isPrinting, setIsPrinting] = useState(false);
  // Asked before `detail`, so that a detail left from an earlier purchase isn't shown while the
  // next one loads.
  if (visible && props.loading) return <OpeningReceipt onClose={onClose} />;
  if (!detail) return null;

  const transaction = saleLookTransaction(detail);
  const send = async () => {
    const { reprintSaleReceipt } = await loadReceiptPrinting();
    const result = await reprintSaleReceipt(transaction, { outlet, currencyCode, timezone });
    // Queued is checked first: a receipt that still waits must not be announced as sent, even if
    // the result also counts as a success.
    if (result.queued) showInfoToast('Receipt queued. It will print when the printer becomes available.');
    else if (result.success) showSuccessToast('Receipt sent to printer');
    else showAlert('Print Failed', 'Could not print receipt. Check your printer connection.');
  };
  const print = async () => {
    const { withoutPrinter } = await import('./digital-receipt');
    const load = async () => {
      const { loadSaleCopy } = await loadReceiptPrinting();
      return loadSaleCopy(transaction, { outlet, currencyCode, timezone });
    };
    // The busy state covers the sending alone, not the loading of modules before it. `finally`
    // clears it after a failure too and passes the error on, so it can still be reported.
    const start = () => {
      setIsPrinting(true);
      return send().finally(() => setIsPrinting(false));
    };
    await runPrintOrOfferSetup(start, showPrintError, withoutPrinter(load));
  };
  return (
    <ReceiptModal
      visible={visible}
      mode="history"
      transaction={transaction}
      isPrinting={isPrinting}
      onPrint={print}
      onClose={onClose}
    />
  );
}
