/*
 * Puts orders into pick batches, hands a batch to someone else and marks batches as picked. The
 * checks answer false after telling the person why, and the writes answer true only when they went
 * through, which lets the caller decide whether its dialog may close. For several orders canBatch
 * has to be asked before batchOrders, which checks neither permission nor connection itself. A
 * single order goes through assignSingleOrder, which makes its own checks and can fall back to a
 * claim on the device.
 */
import { router } from 'expo-router';
import type { Assignee } from '@/components/orders/AssignSheet';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { showAlert, showInfo } from '@/components/overlays/alerts';
import { showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { isSlowServer, withinServerWait } from '@/lib/async/server-or-device';
import { isOnline } from '@/lib/network';
import { uniqueBatchIds } from '@/lib/orders/bulk-actions';
import { countOfOrders } from '@/lib/orders/order-texts';
import type { QueueOrder } from '@/lib/orders/queue/order';
import { assignTransaction } from '@/services/orders/assign-sale';
import {
  createFulfillmentBatch,
  getSaleSyncState,
  MIXED_SELECTION_MESSAGE,
  markBatchPicked,
  reassignBatch,
} from '@/services/orders/batches';
import { handleApiError } from '@/services/session/api-errors';

// Who picks which orders. Each step tells the person how it went, and answers whether it is done.

function refuse(title: string, message: string): false {
  showInfo(title, message);
  // Being the literal false, the answer can stand after a return or on the right of ||.
  return false;
}

/**
 * Logs the error, passes it to the shared handling with the name of the action, and answers false
 * so that a catch block can return it directly.
 */
function fail(log: string, action: string, error: unknown): false {
  console.error(`[OrdersScreen] ${log}`, error);
  handleApiError(error, { screen: 'Orders', action });
  return false;
}

/**
 * A refusal shows a message, so this belongs in the answer to a press and not in rendering.
 */
export const mayFulfil = (viewer: OrdersViewer): boolean =>
  viewer.canFulfil || refuse('Permission needed', 'You do not have permission to fulfil orders.');

const idsOf = (orders: readonly QueueOrder[]) => orders.map(({ id }) => id);

/**
 * Checks permission first, then the sync state, and asks for the connection only when all the
 * orders are synced. Orders in the remaining state may be batched without a line.
 */
export async function canBatch(viewer: OrdersViewer, orders: readonly QueueOrder[]): Promise<boolean> {
  if (!mayFulfil(viewer)) return false;
  const state = await getSaleSyncState(viewer.storeId, idsOf(orders));
  // Uploaded orders and orders still on the device cannot share a batch, so a mixed selection
  // stops here.
  if (state === 'mixed') return refuse('Batch & assign', MIXED_SELECTION_MESSAGE);
  return (
    state !== 'all_synced' ||
    (await isOnline()) ||
    refuse('Offline', 'Connect to assign uploaded orders to a pick batch.')
  );
}

/**
 * The callers do not wait for the choice, so their step counts as done whichever button is
 * pressed.
 */
const offerWarehouse = (message: string) =>
  showAlert('Batch created', message, [
    { text: 'Stay here', style: 'cancel' },
    { text: 'Open Warehouse', onPress: () => router.push('/warehouse-list-report') },
  ]);

/**
 * The viewer goes in as cashierId and the person who picks as assignedTo; they are the same only
 * when someone claims an order for themselves.
 */
const createBatch = ({ storeId, userId }: OrdersViewer, saleIds: readonly string[], assignedTo: string) =>
  createFulfillmentBatch({ storeId, saleIds, assignedTo, cashierId: userId, capturePosStock: false });

export async function batchOrders(
  viewer: OrdersViewer,
  orders: readonly QueueOrder[],
  assignee: Assignee,
): Promise<boolean> {
  try {
    // The count in the toast comes from the sale_ids of the answer, not from the number of orders
    // selected.
    const { batch, sale_ids, createdLocally } = await createBatch(viewer, idsOf(orders), assignee.userId);
    showSuccessToast(
      `Batch ${batch.code} created${createdLocally ? ' on this device' : ''} (${countOfOrders(sale_ids.length)})`,
    );
    offerWarehouse(`${batch.code} · Mark picked when ready, or open Warehouse.`);
    return true;
  } catch (error) {
    return fail('Failed staff assign action', 'Batch & assign', error);
  }
}

export async function reassignOrders(
  viewer: OrdersViewer,
  orders: readonly QueueOrder[],
  assignee: Assignee,
): Promise<boolean> {
  // Taking the first two ids is enough to tell whether there is exactly one batch: ['b1'] passes,
  // while [] and ['b1', 'b2'] are refused.
  const [batchId, another] = uniqueBatchIds(orders);
  if (!batchId || another) return refuse('Reassign', 'Select orders from a single batch to reassign.');
  try {
    // Only the batch id is sent; the orders served to find it.
    await reassignBatch(viewer.storeId, batchId, assignee.userId);
    showSuccessToast('Batch reassigned');
    return true;
  } catch (error) {
    return fail('Failed staff assign action', 'Reassign batch', error);
  }
}

/**
 * Turns a server that is too slow into null, which the caller treats like being offline. Any other
 * failure is thrown on.
 */
function nullIfSlow(failure: unknown): null {
  if (isSlowServer(failure)) return null;
  throw failure;
}

export async function assignSingleOrder(viewer: OrdersViewer, saleId: string, assignee: Assignee): Promise<boolean> {
  if (!mayFulfil(viewer)) return false;
  const isSelf = assignee.userId === viewer.userId;
  // Claiming an order for oneself needs only the right to fulfil; giving it to someone else needs
  // canAssignOthers as well.
  if (!isSelf && !viewer.canAssignOthers) return refuse('Assign', 'You can only assign orders to yourself.');
  try {
    const online = await isOnline();
    // Someone else cannot be given an order offline, so past this line a missing connection means
    // a claim for oneself.
    if (!online && !isSelf) return refuse('Offline', 'Connect to assign orders to another staff member.');
    // The request starts here, once; the next step only decides how long to wait for it.
    const making = online ? createBatch(viewer, [saleId], assignee.userId) : null;
    // A line that swallows requests is none for whoever claims an order for themselves.
    const made = isSelf && making ? await withinServerWait(making).catch(nullIfSlow) : await making;
    // Null means either no connection or, for a claim of one's own, a server that was too slow. In
    // both cases the assignee is the viewer, so the order is claimed on the device without a
    // batch.
    if (!made) {
      await assignTransaction(saleId, assignee.userId);
      showInfoToast('Offline — claimed for you locally; sync when online to create a batch.');
      return true;
    }
    const { batch, createdLocally } = made;
    if (isSelf) {
      showSuccessToast(`Batch ${batch.code} created ${createdLocally ? 'on this device' : '— Processing started'}`);
      offerWarehouse(`${batch.code} · Open Warehouse to pick this batch?`);
    } else {
      showSuccessToast(
        `Assigned to ${assignee.name} ${createdLocally ? 'on this device' : `— batch ${batch.code} created`}`,
      );
    }
    return true;
  } catch (error) {
    return fail('Failed to assign order:', isSelf ? 'Assign to me' : 'Assign to staff', error);
  }
}

export async function markPicked(viewer: OrdersViewer, batchIds: readonly string[]): Promise<boolean> {
  try {
    // The batches go one after another, and a failure ends the loop: if the second of three fails,
    // the third is not tried and the step answers false.
    for (const batchId of batchIds) await markBatchPicked(viewer.storeId, batchId);
    showSuccessToast(
      batchIds.length === 1 ? 'Batch picked — ready to pack' : `${batchIds.length} batches picked — ready to pack`,
    );
    return true;
  } catch (error) {
    return fail('Failed to mark picked', 'Mark picked', error);
  }
}
