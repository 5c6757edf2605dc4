/*
 * Turns the id of an action into its step, for a selection through onMany and for one order
 * through onOne. A step either runs at once, leads to another screen or opens a dialog, of which
 * there is at most one. Dialogs that confirm a step do so through confirm, which closes them when
 * the step answers true and then clears a selection they worked on. All steps share one run, and
 * the key given to it shows in running which of them is under way.
 */
import { router } from 'expo-router';
import { type ReactNode, useState } from 'react';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { AssignSheet } from '@/components/orders/AssignSheet';
import { CodOverrideReasonModal } from '@/components/orders/CodOverrideReasonModal';
import { DeliveryDaySheet } from '@/components/orders/DeliveryDaySheet';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { showInfo } from '@/components/overlays/alerts';
import { RecordSalePayment } from '@/components/payments/RecordSalePayment';
import { openOrderTimeline } from '@/components/receipts/open-order-timeline';
import { ReceiptModal } from '@/components/receipts/ReceiptModal';
import { RepBookingEditModal } from '@/components/undo/booking/RepBookingEditModal';
import { UndoSale } from '@/components/undo/UndoSale';
import { type BulkActionId, uniqueBatchIds } from '@/lib/orders/bulk-actions';
import { countOfOrders } from '@/lib/orders/order-texts';
import { packingPageHref } from '@/lib/orders/packing/pages';
import { customerOf, type QueueOrder } from '@/lib/orders/queue/order';
import { ticketsHref } from '@/lib/orders/tickets/queue';
import type { ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { DEFAULT_PACKING_FILTERS, setPackingFilters } from '../../packing/packing-store';
import { assignSingleOrder, batchOrders, canBatch, markPicked, mayFulfil, reassignOrders } from './assign';
import { confirmCodPayment, deliverMany, deliverOne, dispatch, lockDelivery } from './deliver';
import { exportSelectedOrdersCsv } from './export';
import { MarkPickedSheet } from './MarkPickedSheet';
import { loadOrderReceipt, printOrderReceipt } from './receipt';

/**
 * Kinds that hold orders work on a selection, and confirm tells them from the rest by that very
 * field. The collect kind carries its own amount, as the one found on delivery may differ from the
 * order's, and receipt carries a transaction that is already loaded.
 */
type Dialog =
  | { kind: 'batch' | 'reassign' | 'pick' | 'lock'; orders: readonly QueueOrder[] }
  | { kind: 'assign' | 'dispatch' | 'payment' | 'edit' | 'undo' | 'refund'; order: QueueOrder }
  | { kind: 'collect'; order: QueueOrder; owedCents: number | null }
  | { kind: 'receipt'; transaction: ReceiptTransaction };

/**
 * Ids without a case of their own in onOne double as the kind of the dialog they open, such as
 * 'dispatch' or 'edit'. A new id therefore needs either a case there or a dialog of the same name.
 */
export type OrderActionId =
  | 'assign_to_me'
  | 'assign'
  | 'ticket'
  | 'dispatch'
  | 'deliver'
  | 'collect'
  | 'payment'
  | 'receipt'
  | 'timeline'
  | 'edit'
  | 'undo'
  | 'refund';

/** All that the tab does with orders, and the dialog that is open for it. The list follows the writes by itself. */
export function useOrderActions(viewer: OrdersViewer, clearSelection: () => void) {
  const screenExists = useScreenExists();
  // The first value is left out, since callers compare running with the key of their own action.
  const [, run, running] = useOneAtATime();
  const [dialog, setDialog] = useState<Dialog | null>(null);
  const close = () => setDialog(null);

  function onMany(id: BulkActionId, orders: readonly QueueOrder[]): unknown {
    switch (id) {
      case 'batch_assign':
        // The check can wait for the sync state and the connection, so it runs under the action's
        // key, and the dialog opens only if it passes.
        return run(async () => (await canBatch(viewer, orders)) && setDialog({ kind: 'batch', orders }), id);
      case 'reassign':
        // This check answers at once and needs no run. Whether the orders share one batch is
        // tested later, when the reassignment is confirmed.
        return mayFulfil(viewer) && setDialog({ kind: 'reassign', orders });
      case 'mark_picked':
        // Without a batch there would be nothing to mark, so the person is told before a dialog
        // opens.
        if (uniqueBatchIds(orders).length === 0)
          return showInfo('Mark picked', 'Selected orders are not in a batch yet.');
        return setDialog({ kind: 'pick', orders });
      case 'pack': {
        // The selection is dropped before leaving, so it is not still there on the way back.
        clearSelection();
        // Where the packing screen does not exist, the warehouse screen takes its place.
        if (!screenExists('/packing-list-report')) return router.push('/warehouse-list-report');
        const [order, ...others] = orders;
        // Exactly one order goes on to its own packing page; none or several lead to the packing
        // list.
        if (!order || others.length > 0) return router.push('/packing-list-report');
        // Whatever the list was narrowed to last could hide it.
        setPackingFilters(viewer.storeId, DEFAULT_PACKING_FILTERS);
        return router.push(packingPageHref(order.id));
      }
      case 'lock_delivery':
        return setDialog({ kind: 'lock', orders });
      case 'mark_delivered':
        // The selection is cleared only after a true answer, so declining the question or a
        // failure keeps it for another try.
        return run(async () => (await deliverMany(viewer, orders)) && clearSelection(), id);
      case 'export':
        return run(() => exportSelectedOrdersCsv(orders), id);
    }
  }

  function onOne(id: OrderActionId, order: QueueOrder): unknown {
    switch (id) {
      case 'assign_to_me':
        // The name appears only in the message for assigning someone else, so 'you' is never shown
        // from here.
        return run(() => assignSingleOrder(viewer, order.id, { userId: viewer.userId, name: 'you' }), id);
      case 'ticket':
        return router.push(ticketsHref(order.id, Date.now()));
      case 'deliver':
        // If delivery is blocked by unpaid cash, the callback opens the collect dialog with the
        // amount the service reported.
        return run(
          () => deliverOne(viewer, order, (owedCents) => setDialog({ kind: 'collect', order, owedCents })),
          id,
        );
      case 'collect':
        // No delivery was tried here, so the amount is the one the order already carries.
        return setDialog({ kind: 'collect', order, owedCents: order.owedCents });
      case 'receipt':
        return run(async () => {
          const transaction = await loadOrderReceipt(order);
          // Null means that the person has already been told why there is no receipt, so no dialog
          // opens.
          if (transaction) setDialog({ kind: 'receipt', transaction });
        }, id);
      case 'timeline':
        return openOrderTimeline(order.id, order.storeId);
      default:
        // TypeScript accepts this only as long as each id left over is also a kind of dialog that
        // holds a single order.
        return setDialog({ kind: id, order });
    }
  }

  /** The dialog stays open until its step is done. */
  const confirm = (step: () => Promise<boolean>) =>
    run(async () => {
      // After a false answer the dialog stays as it is, so the person can change something and try
      // again.
      if (!(await step())) return;
      close();
      // Closing does not change the dialog seen here, which is still the one of the render that
      // made this function. Batch, reassign, pick and lock clear the selection; dialogs for a
      // single order leave it alone.
      if (dialog && 'orders' in dialog) clearSelection();
    }, 'dialog');

  // Builds the element for the open dialog, and the switch narrows the type so that each case sees
  // only the fields of its kind.
  function draw(open: Dialog): ReactNode {
    // Only a step confirmed in a dialog makes the sheet busy; a running export or delivery has
    // another key.
    const sheet = { busy: running === 'dialog', onClose: close };
    switch (open.kind) {
      case 'batch':
        return (
          <AssignSheet
            {...sheet}
            viewer={viewer}
            title="Batch & assign"
            subtitle={`Who picks ${countOfOrders(open.orders.length)}?`}
            confirmLabel="Create batch"
            onConfirm={(to) => confirm(() => batchOrders(viewer, open.orders, to))}
          />
        );
      case 'reassign':
        return (
          <AssignSheet
            {...sheet}
            viewer={viewer}
            title="Reassign"
            subtitle="Who takes over the whole batch?"
            confirmLabel="Reassign batch"
            onConfirm={(to) => confirm(() => reassignOrders(viewer, open.orders, to))}
          />
        );
      case 'assign':
        return (
          <AssignSheet
            {...sheet}
            viewer={viewer}
            title="Assign to staff"
            subtitle={`Who picks the order of ${customerOf(open.order)}?`}
            confirmLabel="Assign"
            onConfirm={(to) => confirm(() => assignSingleOrder(viewer, open.order.id, to))}
          />
        );
      case 'pick': {
        // Worked out once for both uses, so the batches that get marked are the ones previewed.
        const batchIds = uniqueBatchIds(open.orders);
        return (
          <MarkPickedSheet
            {...sheet}
            storeId={viewer.storeId}
            batchIds={batchIds}
            onConfirm={() => confirm(() => markPicked(viewer, batchIds))}
          />
        );
      }
      case 'lock':
        return (
          <DeliveryDaySheet
            {...sheet}
            title="Lock delivery"
            subtitle={`${countOfOrders(open.orders.length, 'packed order')} → Out for delivery`}
            confirmLabel="Confirm & lock"
            onConfirm={(day) => confirm(() => lockDelivery(viewer, open.orders, day))}
          />
        );
      case 'dispatch':
        return (
          <DeliveryDaySheet
            {...sheet}
            title="Dispatch"
            subtitle={`Propose a delivery day for ${customerOf(open.order)}`}
            confirmLabel="Dispatch order"
            onConfirm={(day) => confirm(() => dispatch(viewer, open.order, day))}
          />
        );
      case 'collect':
        // A null amount falls back to the order's own, while 0 is kept as 0. What the modal
        // collects, the tender, the expected amount and whether the fee was taken, goes on to
        // confirmCodPayment in that order.
        return (
          <CodOverrideReasonModal
            visible
            saleId={open.order.id}
            busy={sheet.busy}
            owedLabel={viewer.money(open.owedCents ?? open.order.owedCents)}
            formatCents={viewer.money}
            canCollect={viewer.canTakePayment}
            onCancel={close}
            onCollect={(...taken) => confirm(() => confirmCodPayment(viewer, open.order, ...taken))}
          />
        );
      case 'payment':
        // This dialog gets only the means to close and does not pass through confirm; the same
        // holds for edit, undo and refund.
        return <RecordSalePayment saleId={open.order.id} onClose={close} />;
      case 'edit':
        return (
          <RepBookingEditModal
            visible
            order={open.order}
            storeId={viewer.storeId}
            currencyCode={viewer.currencyCode}
            onClose={close}
          />
        );
      case 'receipt':
        // Printing has its own key, so the modal can show it, and nothing here closes the modal
        // afterwards: the receipt can be printed again.
        return (
          <ReceiptModal
            visible
            mode="history"
            transaction={open.transaction}
            isPrinting={running === 'print'}
            onPrint={() => run(() => printOrderReceipt(open.transaction, viewer.timezone), 'print')}
            onClose={close}
          />
        );
      case 'undo':
      // Both kinds open the same component; refund only makes it begin with 'refund_unsupplied'.
      case 'refund': {
        const showTimeline = () => {
          // The dialog is closed first, so that it does not stay open over the timeline.
          close();
          openOrderTimeline(open.order.id, viewer.storeId);
        };
        return (
          <UndoSale
            saleId={open.order.id}
            storeId={viewer.storeId}
            currencyCode={viewer.currencyCode}
            begunWith={open.kind === 'refund' ? 'refund_unsupplied' : undefined}
            onClose={close}
            onTimeline={showTimeline}
          />
        );
      }
    }
  }

  // The dialog is drawn anew at each render, which keeps its busy state current, and is null when
  // none is open. The caller has to place it in its own layout.
  return { running, run, onMany, onOne, dialog: dialog && draw(dialog) };
}

export type OrderActions = ReturnType<typeof useOrderActions>;
