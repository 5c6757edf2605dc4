/*
 * Sends orders out for delivery. dispatchOrder takes one order with a proposed day: a till order
 * is written and queued, any other goes to the server first and its answer is written here.
 * lockDeliveryDay takes several orders with an agreed day and reports which were locked and which
 * skipped, so one that can't be moved doesn't undo the others.
 */
import type { OrderRow } from '@/db/schema/rows';
import { noonOf } from '@/lib/orders/delivery-days';
import { parseStage } from '@/lib/orders/fulfillment-stages';
import { ORDER_CANCELLED_MESSAGE } from '@/lib/orders/stage-change';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { ApiError, apiClient } from '@/services/api';
import { type SkippedOrder, skippedOrder, tryStageChange } from './mark-delivered';
import { type SaleTransitionRequest, writeSaleTransition } from './write-stage';

// The two ways out of the door: with a day that is only proposed, or with one that is agreed.

const NEEDS_CONNECTION =
  'Dispatch requires an internet connection so the buyer confirmation code can be generated securely.';

interface Dispatch {
  saleId: string;
  storeId: string;
  actorId: string | null;
  isPos: boolean;
  expectedDeliveryAt: string;
}

export async function dispatchOrder({ isPos, ...order }: Dispatch): Promise<void> {
  const proposed = { ...order, stage: 'shipped', deliveryDate: { kind: 'proposed' } } as const;
  // The server's answer is spread after the proposal, so its stage and day win. Nothing is queued
  // then, because the server already knows.
  const result = await writeSaleTransition(
    isPos
      ? { ...proposed, push: { kind: 'outbox' } }
      : { ...proposed, ...(await dispatchAtServer(order)), push: { kind: 'none' } },
  );
  if (!result.applied) throw new Error(ORDER_CANCELLED_MESSAGE);
}

async function dispatchAtServer({
  saleId,
  storeId,
  expectedDeliveryAt,
}: Omit<Dispatch, 'isPos'>): Promise<Partial<SaleTransitionRequest>> {
  await assertCanMutateOffline();
  const body = { store_id: storeId, expected_delivery_at: expectedDeliveryAt };
  console.log('[OrdersScreen] Sending dispatch request:', saleId, body);
  const { order = {} } = await apiClient
    .patch<{ order?: Partial<OrderRow> }>(`/orders/${saleId}/dispatch`, body)
    .catch((error: unknown) => {
      // An error with a status is the server's own and keeps its words. Without one there was no
      // answer, and the user is told to connect.
      throw error instanceof ApiError && error.statusCode ? error : new Error(NEEDS_CONNECTION);
    });
  // Where the answer leaves a field out, the order counts as shipped on the day that was asked
  // for.
  return {
    stage: parseStage(order.fulfillment_status ?? 'shipped'),
    orderStatus: order.status ?? 'shipped',
    expectedDeliveryAt: order.expected_delivery_at ?? expectedDeliveryAt,
    remoteEcho: {
      escrowStatus: order.escrow_status,
      payoutStatus: order.payout_status,
      buyerConfirmationRequired: order.buyer_confirmation_required,
      buyerConfirmedAt: order.buyer_confirmed_at,
      buyerConfirmedBy: order.buyer_confirmed_by,
      deliveryConfirmationStatus: order.delivery_confirmation_status,
      deliveryConfirmationExpiresAt: order.delivery_confirmation_expires_at,
    },
  };
}

export async function lockDeliveryDay(request: {
  orders: readonly { saleId: string; isPos: boolean }[];
  storeId: string;
  actorId: string | null;
  day: Date;
}): Promise<{ locked: string[]; skipped: SkippedOrder[] }> {
  const { orders, day, ...actor } = request;
  const step = {
    stage: 'shipped',
    expectedDeliveryAt: noonOf(day).toISOString(),
    deliveryDate: { kind: 'locked' },
  } as const;
  const [locked, skipped]: [string[], SkippedOrder[]] = [[], []];
  for (const order of orders) {
    // True once an earlier order in the list is no till order. For till, marketplace, marketplace
    // this gives false, false, true: only the last needn't wait long.
    const isFollower = orders.slice(0, orders.indexOf(order)).some(({ isPos }) => !isPos);
    // One at a time, in the order given, so that an earlier marketplace order has had its wait
    // before a follower starts.
    const result = await tryStageChange({ ...actor, ...order, ...step, isFollower });
    if (result.status === 'done') locked.push(order.saleId);
    else skipped.push(skippedOrder(order.saleId, result));
  }
  return { locked, skipped };
}
