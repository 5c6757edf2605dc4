import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { type BulkActionId, isBatchableRecord } from '@/lib/orders/bulk-actions';
import { isEditablePosOrder } from '@/lib/orders/editable-order';
import { type FulfillmentStage, isAtOrPast, isPaidLast, parseStage } from '@/lib/orders/fulfillment-stages';
import type { QueueOrder } from '@/lib/orders/queue/order';
import { isPosOriginatedSale } from '@/lib/orders/stage-change';
import { showCollectPaymentOnOrderSheet } from '@/lib/sales/cod';
import { isCodPaymentMethodName } from '@/lib/sales/payment-methods';
import { isVoidStatus } from '@/lib/sales/void-rules';
import { mayUndoOrder } from '../../may-undo';
import type { OrderActionId } from '../actions/use-order-actions';

export type OfferedAction = { label: string } & ({ one: OrderActionId } | { many: BulkActionId });

const when = (isOffered: unknown, action: OfferedAction) => (isOffered ? [action] : []);

const DISPATCH: OfferedAction = { label: 'Dispatch', one: 'dispatch' };
const DELIVER: OfferedAction = { label: 'Mark delivered', one: 'deliver' };

function teamSteps(order: QueueOrder, stage: FulfillmentStage, viewer: OrdersViewer): OfferedAction[] {
  const isBatchable = isBatchableRecord(order);
  return [
    ...when(isBatchable, { label: 'Assign to me', one: 'assign_to_me' }),
    ...when(isBatchable && viewer.canAssignOthers, { label: 'Assign to staff', one: 'assign' }),
    ...when(stage === 'processing' && order.fulfillmentBatchId, { label: 'Mark picked', many: 'mark_picked' }),
    ...when(stage === 'packing', { label: 'Pack', many: 'pack' }),
    ...when(stage === 'packed', { label: 'Lock delivery', many: 'lock_delivery' }),
  ];
}

/** As beside a deposit. Cash on delivery has a button of its own, and the marketplace takes its money itself. */
const hasRestAtDoor = (order: QueueOrder): boolean =>
  order.owedCents > 0 &&
  isPaidLast(order.fulfillmentStatus, order.paymentMethod) &&
  !isCodPaymentMethodName(order.paymentMethod) &&
  isPosOriginatedSale(order);

/** What moves the order on, the likeliest first. A picked step puts the way straight to it in front. */
export function nextSteps(
  order: QueueOrder,
  picked: FulfillmentStage | null,
  viewer: OrdersViewer,
  hasServe: boolean,
): OfferedAction[] {
  if (isVoidStatus(order.fulfillmentStatus)) return [];
  const stage = parseStage(order.fulfillmentStatus);
  const isTeam = viewer.mode === 'assignment';
  // Whoever was given an order brings it, as in Serve.
  const mayBring = viewer.canFulfil || order.assigneeId === viewer.userId;
  const mayTakeRest = viewer.canTakePayment && hasRestAtDoor(order);
  const hasTicket = !isTeam && hasServe && (!isAtOrPast(stage, 'shipped') || mayTakeRest);
  const steps = [
    ...when(mayBring && picked === 'delivered' && stage !== 'delivered', DELIVER),
    ...when(mayBring && picked === 'shipped' && !isAtOrPast(stage, 'shipped'), DISPATCH),
    ...when(hasTicket, { label: 'Ticket', one: 'ticket' }),
    ...(isTeam && viewer.canFulfil ? teamSteps(order, stage, viewer) : []),
    ...when(mayBring && stage === 'packed', DISPATCH),
    ...when(mayBring && stage === 'shipped', DELIVER),
    ...when(
      showCollectPaymentOnOrderSheet({
        ...viewer,
        paymentMethod: order.paymentMethod,
        balanceDueCents: order.owedCents,
      }),
      { label: 'Collect payment', one: 'collect' },
    ),
    ...when(mayTakeRest && !hasTicket, { label: 'Collect payment', one: 'payment' }),
  ];
  return [...new Set(steps)];
}

export const isUndoable = (order: QueueOrder, viewer: OrdersViewer): boolean =>
  mayUndoOrder(order, viewer) && !isVoidStatus(order.fulfillmentStatus);

export function otherActions(order: QueueOrder, viewer: OrdersViewer): OfferedAction[] {
  return [
    { label: 'Receipt', one: 'receipt' },
    { label: 'Timeline', one: 'timeline' },
    ...when(isEditablePosOrder(order, viewer.userId, viewer.jobRole, viewer.can('orders', 'update')), {
      label: 'Edit order',
      one: 'edit',
    }),
    ...when(isUndoable(order, viewer), { label: 'Undo sale', one: 'undo' }),
  ];
}
