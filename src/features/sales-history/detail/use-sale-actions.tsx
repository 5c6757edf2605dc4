/*
 * Works out from a report row what may be done with that sale, and holds the dialog in which it is
 * done. `actionsOf` is a plain function, so one call of the hook serves every row of a list. Most
 * actions only store a dialog name and its row in `open`; the returned `dialog` is built from
 * that, so the caller has to draw it or those buttons seem dead. Permissions come from the
 * report's gate, and debts from the money in its snapshot.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import type { IconName } from '@/components/base/Icon';
import { Sheet } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { OrderSalePaymentsSection } from '@/components/payments/OrderSalePaymentsSection';
import { RecordCustomerPayment } from '@/components/payments/RecordCustomerPayment';
import { RecordSalePayment } from '@/components/payments/RecordSalePayment';
import { openOrderTimeline } from '@/components/receipts/open-order-timeline';
import { RepBookingEditModal } from '@/components/undo/booking/RepBookingEditModal';
import { useShiftStart } from '@/components/undo/shift';
import { UndoSale } from '@/components/undo/UndoSale';
import { isWalkInCustomerName } from '@/lib/customers/walk-in';
import { isEditablePosOrder } from '@/lib/orders/editable-order';
import { orderMoneyFigures } from '@/lib/orders/linked-money';
import type { OrderReportRow } from '@/lib/orders/report/row';
import { canRecordPaymentFollowUp } from '@/lib/receivables/follow-up/tickets';
import { salesTicketOwedByBuyerCents } from '@/lib/sales/cover';
import { isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { mayOfferUndoSale } from '@/lib/sales/undo/approval';
import type { OrderReport } from '../frame/use-order-report';
import { SaleReceipt } from './SaleReceipt';

export interface SaleAction {
  label: string;
  icon: IconName;
  accessibilityLabel?: string;
  run(): void;
}

type Dialog = 'receipt' | 'undo' | 'payment' | 'accountPayment' | 'payments' | 'edit';

/**
 * Stages for which "Open in Orders" is not offered. Cancelled is listed in both spellings, because
 * the comparison is exact.
 */
const FINISHED_STAGES = ['', 'not_required', 'cancelled', 'canceled', 'delivered', 'fulfilled'];

/** What this person may do with a sale, and the dialogs in which it is done. The list follows their writes by itself. */
export function useSaleActions(report: OrderReport) {
  const { gate } = report;
  const { can, role, userId, currencyCode } = gate;
  const shiftStartedAt = useShiftStart(gate.storeId, userId);
  const screenExists = useScreenExists();
  // Holds one dialog at a time, so opening another replaces it. The row is kept as it was when the
  // button was pressed, so the dialog does not depend on the row still being in the list.
  const [open, setOpen] = useState<{ dialog: Dialog; row: OrderReportRow } | null>(null);
  const close = () => setOpen(null);

  // Asked both for the "Undo sale" button and for the undo inside the receipt, so the two can't
  // disagree. What was paid is derived: with a total of 10 000 cents, 5000 unpaid for goods not
  // supplied and 2000 still owed, 3000 counts as paid.
  const mayUndo = (row: OrderReportRow) =>
    !row.isReturn &&
    row.displayStatusKey !== 'cancelled' &&
    mayOfferUndoSale({
      canRefund: can('orders', 'refund'),
      role,
      userId,
      sellerId: row.cashierId,
      repShiftStartedAt: shiftStartedAt,
      saleAt: row.createdAt,
      fulfillmentStatus: row.fulfillmentStatus,
      paymentMethod: row.paymentMethod,
      paidCents:
        row.totalCents - row.unpaidShortSupplyCents - orderMoneyFigures(row, { settled: row.buyerPaid }).owedCents,
    });

  function actionsOf(row: OrderReportRow) {
    const opens = (dialog: Dialog) => () => setOpen({ dialog, row });
    // Gives a list of one action or of none, ready to be spread into a larger list or
    // destructured. The condition may be any truthy value, such as a customer id.
    const when = (isPossible: unknown, action: SaleAction) => (isPossible ? [action] : []);
    const accounts = report.snapshot.data?.money;
    // Shows 0 until the snapshot has its money, so no debt is claimed before the accounts are
    // known.
    const dueCents = accounts ? salesTicketOwedByBuyerCents(row, accounts.ledgers, accounts.covers) : 0;
    const isPayable = !row.isReturn && canRecordPaymentFollowUp(row);
    // A sale of which goods came back takes no payment of its own: what it still owes is paid on the account.
    const isOwedOnAccount = !isPayable && dueCents > 0 && accounts?.dueById.has(row.customerId ?? '');
    // Undefined when the person may not process payments or nothing can be paid. A sale that can
    // take its own payment goes to that dialog; otherwise one with, say, 3000 cents due, whose
    // customer is among the accounts that owe, goes to the account dialog. Only a payable sale not
    // sold on account reads "Confirm payment".
    const [payment] = when(can('payments', 'process') && (isPayable || isOwedOnAccount), {
      label: isOwedOnAccount || isOnAccountPaymentMethod(row.paymentMethod) ? 'Record payment' : 'Confirm payment',
      icon: 'cash-outline',
      run: opens(isPayable ? 'payment' : 'accountPayment'),
    });
    // A return with a payment reference opens the timeline under that reference; anything else
    // uses its own id.
    const timelineId = (row.isReturn && row.paymentRef) || row.id;
    const common: SaleAction[] = [
      ...when(mayUndo(row), { label: 'Undo sale', icon: 'arrow-undo-outline', run: opens('undo') }),
      {
        label: 'Timeline',
        accessibilityLabel: 'Open timeline',
        icon: 'time-outline',
        run: () => openOrderTimeline(timelineId, row.storeId),
      },
      { label: 'Receipt', accessibilityLabel: 'View receipt', icon: 'receipt-outline', run: opens('receipt') },
    ];
    // Any of these may be missing, and with all three missing the "more" button is not drawn.
    const rare = [
      ...when(isEditablePosOrder(row, userId, role, can('orders', 'update')), {
        label: 'Edit order',
        icon: 'create-outline',
        run: opens('edit'),
      }),
      ...when(!FINISHED_STAGES.includes(row.fulfillmentStatus) && screenExists('/(tabs)/orders'), {
        label: 'Open in Orders',
        icon: 'open-outline',
        // The time makes the address differ on each press, even for the same order.
        run: () => router.push(`/(tabs)/orders?openOrderId=${encodeURIComponent(row.id)}&openedAt=${Date.now()}`),
      }),
      ...when(row.customerId && !isWalkInCustomerName(row.customerName) && !row.isReturn, {
        label: 'Payments',
        icon: 'wallet-outline',
        run: opens('payments'),
      }),
    ];
    return { dueCents, payment, common, rare };
  }

  function dialogOf(dialog: Dialog, row: OrderReportRow) {
    const { id, storeId } = row;
    switch (dialog) {
      case 'receipt': {
        // Undo takes the receipt's place in `open`, so the two are not stacked. Undefined hides
        // the undo button in the receipt.
        const undo = mayUndo(row) ? () => setOpen({ dialog: 'undo', row }) : undefined;
        return <SaleReceipt report={report} row={row} onUndo={undo} onClose={close} />;
      }
      case 'undo': {
        // The undo dialog is closed first, so that it does not stay open over the timeline.
        const showTimeline = () => {
          close();
          openOrderTimeline(id, storeId);
        };
        return (
          <UndoSale
            saleId={id}
            storeId={storeId}
            currencyCode={currencyCode}
            onClose={close}
            onTimeline={showTimeline}
          />
        );
      }
      case 'edit':
        return (
          <RepBookingEditModal visible order={row} storeId={storeId} currencyCode={currencyCode} onClose={close} />
        );
      case 'payment':
        return <RecordSalePayment saleId={id} onClose={close} />;
      // Paid on the customer's account, hence the customer's id instead of the sale's as above.
      case 'accountPayment':
        return <RecordCustomerPayment customerId={row.customerId} onClose={close} />;
      case 'payments':
        return (
          <Sheet visible scroll title="Payments" onClose={close}>
            <OrderSalePaymentsSection
              saleId={id}
              currencyCode={currencyCode}
              emptyText="No payments on account. The receipt says what was paid at the till."
            />
          </Sheet>
        );
    }
  }

  return { actionsOf, dialog: open && dialogOf(open.dialog, open.row) };
}

/**
 * Derived from what `actionsOf` returns, so a change there reaches the detail view's props by
 * itself.
 */
export type SaleActions = ReturnType<ReturnType<typeof useSaleActions>['actionsOf']>;
