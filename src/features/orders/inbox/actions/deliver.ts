/*
 * Takes orders through locking a delivery day, dispatch and delivery to the collection of cash.
 * The steps name the store and the acting person through actorOf, call a service and choose their
 * message from its result. Most answer with a boolean that tells the caller whether its dialog may
 * close. deliverOne answers nothing: when unpaid cash on delivery blocks it, it calls back with
 * the amount owed, and the payment is then taken through confirmCodPayment.
 */
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { confirm, showError, showInfo } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { askPerson } from '@/components/payments/ask-person';
import { isOnline } from '@/lib/network';
import type { CodCollectedTender } from '@/lib/orders/cod-tender';
import { countOfOrders } from '@/lib/orders/order-texts';
import type { QueueOrder } from '@/lib/orders/queue/order';
import { isPosOriginatedSale } from '@/lib/orders/stage-change';
import { OfflineReadOnlyError } from '@/lib/session/session-policy';
import { messageOr } from '@/lib/values/error-message';
import { requestSync } from '@/services/local-write';
import { noteDeliveryFeeTaken } from '@/services/orders/delivery';
import { collectCodPayment } from '@/services/orders/payment';
import {
  bulkDeliveredSummary,
  dispatchOrder,
  lockDeliveryDay,
  markOrderDelivered,
  markOrdersDelivered,
  skippedText,
} from '@/services/orders/stages';
import { mayTakeMoney } from '@/services/sales/online-payments/under-way';

// From the shelf to the customer. Each step tells the person how it went, and answers whether it is done.

const actorOf = ({ storeId, userId }: OrdersViewer) => ({ storeId, actorId: userId });
/**
 * Till and marketplace orders are handled differently, so the origin travels with the id.
 */
const refOf = (order: QueueOrder) => ({ saleId: order.id, isPos: isPosOriginatedSale(order) });

/**
 * A read-only refusal shows its own message, whatever text the caller passed. Other errors show
 * the caller's message under its title, or under 'Error'.
 */
function fail(log: string, error: unknown, message: string, title = 'Error'): false {
  console.error(`[OrdersScreen] ${log}`, error);
  if (error instanceof OfflineReadOnlyError) showError('Read-only', error.message);
  else showError(title, message);
  return false;
}

export async function lockDelivery(viewer: OrdersViewer, orders: readonly QueueOrder[], day: Date): Promise<boolean> {
  try {
    const { locked, skipped } = await lockDeliveryDay({ ...actorOf(viewer), orders: orders.map(refOf), day });
    const done = `Locked delivery for ${countOfOrders(locked.length)}`;
    // With 3 locked and none skipped a toast is enough. With 2 locked and 1 skipped the title is
    // 'Some orders were not locked', and with none locked it is 'Not locked'.
    if (skipped.length === 0) showSuccessToast(done);
    else showInfo(locked.length > 0 ? 'Some orders were not locked' : 'Not locked', `${done}. ${skippedText(skipped)}`);
    // Skipped orders have been reported and do not make the step fail, so the answer is true even
    // when none was locked.
    return true;
  } catch (error) {
    return fail('Bulk lock delivery failed', error, messageOr(error, 'Failed to lock delivery'));
  }
}

export async function dispatch(viewer: OrdersViewer, order: QueueOrder, day: Date): Promise<boolean> {
  const ref = refOf(order);
  try {
    // The moment is sent in UTC, so its date can differ from the local one: midnight in a zone one
    // hour ahead of UTC is written as 23:00 of the day before.
    await dispatchOrder({ ...actorOf(viewer), ...ref, expectedDeliveryAt: day.toISOString() });
    const done = `${ref.isPos ? 'Shipped' : 'Dispatched'} with a proposed delivery date`;
    // In assignment mode the toast also points to the schedule where the date is confirmed.
    showSuccessToast(viewer.mode === 'assignment' ? `${done} — confirm on Delivery Schedule` : done);
    // The sync is asked for only after the dispatch went through, and is not waited for.
    requestSync();
    return true;
  } catch (error) {
    return fail('Failed to dispatch order:', error, messageOr(error, 'Failed to dispatch order'), 'Not dispatched');
  }
}

export async function deliverOne(
  viewer: OrdersViewer,
  order: QueueOrder,
  askForMoney: (owedCents: number | null) => void,
): Promise<void> {
  try {
    const result = await markOrderDelivered({ ...actorOf(viewer), ...refOf(order) });
    // Being blocked is a normal result and not an error.
    if (result.status === 'blocked') {
      // For cash on delivery the caller is asked to collect the amount, which may be null; any
      // other reason is shown as it is.
      return result.reason === 'cod' ? askForMoney(result.owedCents) : showInfo('Not delivered', result.message);
    }
    // What a till order does is always queued, and sent at once where there is a line.
    if (result.queued && isPosOriginatedSale(order) && (await isOnline()))
      showSuccessToast('Order marked as Delivered');
    else if (result.queued) showInfo('Queued for Sync', 'Order marked as Delivered (will sync when online)');
    else showInfo('Success', 'Order marked as Delivered');
  } catch (error) {
    // Unlike the other steps, this one shows a fixed text and leaves the error's own message to
    // the log, except for a read-only refusal.
    fail('Failed to mark delivered:', error, 'Failed to update status');
  }
}

/**
 * Declining the question answers false, just as a failure does, so the caller keeps the selection.
 */
export async function deliverMany(viewer: OrdersViewer, orders: readonly QueueOrder[]): Promise<boolean> {
  if (
    !(await confirm('Mark delivered', `Mark ${countOfOrders(orders.length)} as delivered?`, {
      confirmText: 'Mark delivered',
    }))
  )
    return false;
  try {
    // The service asks by id, so the order is looked up again in the selection to learn where it
    // came from.
    const isPos = (saleId: string) => isPosOriginatedSale(orders.find(({ id }) => id === saleId));
    const result = await markOrdersDelivered({ ...actorOf(viewer), saleIds: orders.map(({ id }) => id), isPos });
    const summary = bulkDeliveredSummary(result);
    // A summary, when there is one, replaces the plain toast; either way the step counts as done.
    if (summary) showInfo(summary.title, summary.message);
    else showSuccessToast(`Marked ${result.delivered.length} delivered`);
    return true;
  } catch (error) {
    return fail('Bulk mark delivered failed', error, messageOr(error, 'Failed to mark delivered'));
  }
}

/**
 * Three checks come before any money is noted: the right to take payment, a connection for orders
 * that are not from the till, and mayTakeMoney. The first that fails ends the step with false.
 */
export async function confirmCodPayment(
  viewer: OrdersViewer,
  order: QueueOrder,
  tender: CodCollectedTender,
  expectedOwedCents: number | null,
  isFeeTaken: boolean,
): Promise<boolean> {
  const ref = refOf(order);
  if (!viewer.canTakePayment) {
    showInfo('Permission needed', 'You need permission to take payment.');
    return false;
  }
  // Till orders skip this check and can be confirmed without a connection.
  if (!ref.isPos && !(await isOnline())) {
    showInfo('Offline', 'Connect to the internet to confirm CoD payment.');
    return false;
  }
  try {
    const { storeId } = viewer;
    // This may put a question to the person through askPerson. A no ends the step without a
    // further message from here.
    if (!(await mayTakeMoney({ storeId, saleId: order.id, customerId: order.customerId }, askPerson))) return false;
    await collectCodPayment({ ...actorOf(viewer), ...ref, tender, expectedOwedCents });
    // The fee is noted only after the payment went through, so a failed collection leaves no note
    // of a fee.
    if (isFeeTaken) await noteDeliveryFeeTaken(order.id);
    showInfo('Success', 'CoD payment confirmed and revenue recognized.');
    return true;
  } catch (error) {
    return fail(
      'Failed to confirm CoD payment:',
      error,
      messageOr(error, 'Failed to confirm payment'),
      'Payment Confirmation Failed',
    );
  }
}
