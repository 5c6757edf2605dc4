/*
 * Picks the sheet for the dialog kind: cheque, undo and refund are tested in turn, and wallet is
 * what remains. Undo and refund share UndoSale and differ in the step it begins with. Steps that
 * lead out of the dialog go through closeAnd, so it is closed before the timeline or the toast
 * appears.
 */
import { ChequeSheet } from '@/components/cheques/ChequeSheet';
import { useLocalData } from '@/components/data';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { showSuccessToast } from '@/components/overlays/toast';
import { MOMO_PAID_TEXT, WalletSheet } from '@/components/payments/record/WalletSheet';
import { openOrderTimeline } from '@/components/receipts/open-order-timeline';
import { UndoSale } from '@/components/undo/UndoSale';
import { isWalkInCustomerName } from '@/lib/customers/walk-in';
import { outstandingCentsOf } from '@/lib/orders/tickets/money';
import type { FulfilmentTicket } from '@/lib/orders/tickets/types';
import { resolvePendingChequeCreditTransactionIdForSale } from '@/services/orders/tickets';

interface TicketDialogProps {
  kind: 'undo' | 'refund' | 'wallet' | 'cheque';
  /** As it was when the dialog opened: the dialog outlasts its ticket's place in the queue. */
  ticket: FulfilmentTicket;
  viewer: OrdersViewer;
  onClose(): void;
  /** Closes it as well. */
  onPaid(): void;
}

export function TicketDialog({ kind, ticket, viewer, onClose, onPaid }: TicketDialogProps) {
  const { id: saleId, storeId } = ticket;
  // The hook runs for each kind to keep the hook order fixed; the null key marks the kinds that
  // have no cheque to look up.
  const cheque = useLocalData(kind === 'cheque' ? saleId : null, [], () =>
    resolvePendingChequeCreditTransactionIdForSale(saleId),
  );
  // The second argument replaces onClose rather than adding to it: the wallet passes onPaid, which
  // closes the dialog itself, so onClose is not called as well.
  const closeAnd =
    (step: () => void, close = onClose) =>
    () => {
      close();
      step();
    };
  // The sheet gets null both while the id is being read and when no cheque is found.
  if (kind === 'cheque') return <ChequeSheet chequeId={cheque.data ?? null} onlyBankSteps onClose={onClose} />;
  if (kind === 'undo' || kind === 'refund') {
    const onTimeline = closeAnd(() => openOrderTimeline(saleId, storeId));
    return (
      <UndoSale
        saleId={saleId}
        storeId={storeId}
        currencyCode={viewer.currencyCode}
        begunWith={kind === 'refund' ? 'refund_unsupplied' : undefined}
        onClose={onClose}
        onTimeline={onTimeline}
      />
    );
  }
  return (
    <WalletSheet
      saleId={saleId}
      amountCents={outstandingCentsOf(ticket.money)}
      customerId={ticket.customerId}
      customerPhone={ticket.customerPhone}
      isNamedCustomer={ticket.customerId !== null && !isWalkInCustomerName(ticket.customerName)}
      onPaid={closeAnd(() => showSuccessToast(MOMO_PAID_TEXT), onPaid)}
      onCancel={onClose}
    />
  );
}
