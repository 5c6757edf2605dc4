/*
 * Opens the receipt of a past sale from its local record and lets it be printed again. Until the
 * record is there an opening state is shown; if it can't be read, a toast says so and the receipt
 * closes itself. Undo is offered only when the caller passes `onUndo`.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useLocalData } from '@/components/data';
import { showErrorToast } from '@/components/overlays/toast';
import { OpeningReceipt } from '@/components/receipts/OpeningReceipt';
import { ReceiptModal } from '@/components/receipts/ReceiptModal';
import type { OrderReportRow } from '@/lib/orders/report/row';
import { saleLookTransaction } from '@/lib/receipts/source-receipt';
import { salesService } from '@/services/sales/records';
import type { OrderReport } from '../frame/use-order-report';
import { printHistoryReceipt } from './reprint';

interface SaleReceiptProps {
  report: OrderReport;
  row: OrderReportRow;
  onUndo?: () => void;
  onClose(): void;
}

export function SaleReceipt({ report: { gate, timezone }, row, onUndo, onClose }: SaleReceiptProps) {
  const [isPrinting, setIsPrinting] = useState(false);
  const { data: transaction, error } = useLocalData(row.id, ['sales', 'transactions'], async () => {
    const detail = await salesService.getSaleDetail(row.storeId, row.id);
    // A missing sale has to become an error: an empty result would leave the opening state on
    // screen for good.
    if (!detail) throw new Error('Sale not found');
    return saleLookTransaction(detail);
  });
  // An effect event sees the latest `onClose` without being a dependency, so a parent passing a
  // new function on each render does not set off the toast again.
  const giveUp = useEffectEvent(() => {
    showErrorToast('Could not open this receipt');
    onClose();
  });
  useEffect(() => {
    if (error) giveUp();
  }, [error]);
  if (!transaction) return <OpeningReceipt onClose={onClose} />;

  const print = async () => {
    setIsPrinting(true);
    await printHistoryReceipt(transaction, {
      timezone,
      // Once a printer has been set up this starts over from the top, busy state included.
      retry: () => void print(),
      mayReport: gate.can('settings', 'update'),
    });
    // Also reached after a failed print, since `printHistoryReceipt` catches printing errors
    // itself.
    setIsPrinting(false);
  };
  return (
    <ReceiptModal
      visible
      mode="history"
      transaction={transaction}
      isPrinting={isPrinting}
      onPrint={print}
      showUndoSale={Boolean(onUndo)}
      onUndoSale={onUndo}
      onClose={onClose}
    />
  );
}
