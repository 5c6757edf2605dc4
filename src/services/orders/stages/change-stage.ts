import { withLocalDb } from '@/db';
import { isMembershipLossReason } from '@/lib/access/device-access';
import { refusedWith } from '@/lib/api/api-error';
import { withinServerWait } from '@/lib/async/server-or-device';
import { isAtOrPast, orderStatusForStage } from '@/lib/orders/fulfillment-stages';
import { standingOf } from '@/lib/orders/stage-change';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { ApiError, apiClient } from '@/services/api';
import { useAuthStore } from '@/stores/auth-store';
import { readOrderRecords } from './records';
import {
  gateCodDelivered,
  type SaleTransitionRequest,
  type SaleTransitionResult,
  writeSaleTransition,
} from './write-stage';

export interface MarketplaceStatus
  extends Pick<
    SaleTransitionRequest,
    'saleId' | 'storeId' | 'stage' | 'orderStatus' | 'expectedDeliveryAt' | 'deliveredAt'
  > {
  notifyPickupReady?: boolean;
  codOverrideReason?: string | null;
}

export async function patchMarketplaceStatus(status: MarketplaceStatus): Promise<void> {
  await apiClient.patch(`/orders/${status.saleId}/status`, {
    store_id: status.storeId,
    status: status.orderStatus ?? orderStatusForStage(status.stage),
    fulfillment_status: status.stage,
    expected_delivery_at: status.expectedDeliveryAt || undefined,
    delivered_at: status.deliveredAt,
    notify_pickup_ready: status.notifyPickupReady,
    cod_override_reason: status.codOverrideReason || undefined,
  });
}

/**
 * The server read the request and said no. No answer, some network's page, a failure and "not now" are no refusals, nor is a
 * session that couldn't be renewed. One that has ended is: a change without an author would be sent by the next person. So is
 * the news that somebody has left the outlet.
 */
export function isServerRefusal(error: unknown): error is ApiError {
  const { statusCode: status = 0, reason }: Partial<ApiError> = error instanceof ApiError ? error : {};
  const isUnrenewed = status === 401 && !isMembershipLossReason(reason) && useAuthStore.getState().isAuthenticated;
  return refusedWith(error, status) && status >= 400 && status < 500 && ![408, 429].includes(status) && !isUnrenewed;
}

export interface StageChange extends Omit<SaleTransitionRequest, 'push'> {
  isPos: boolean;
  notifyPickupReady?: boolean;
  /** Another marketplace order of the same run has waited for the server: on a silent line this one needn't. */
  isFollower?: boolean;
}

/**
 * Moves an order of either kind. A till order is written and queued. Of a marketplace order the server hears first: its
 * refusal is thrown and nothing changes, and only when it can't be reached or fails is the change queued.
 */
export async function changeOrderStage({ isPos, isFollower, ...request }: StageChange): Promise<SaleTransitionResult> {
  if (isPos || !(await isWorthAsking(request))) return writeSaleTransition({ ...request, push: { kind: 'outbox' } });
  await assertCanMutateOffline();
  try {
    const told = patchMarketplaceStatus({ ...request, codOverrideReason: request.cod?.overrideReason });
    await (isFollower ? withinServerWait(told) : told);
  } catch (error) {
    if (isServerRefusal(error)) throw error;
    return writeSaleTransition({ ...request, push: { kind: 'outbox' } });
  }
  return writeSaleTransition({ ...request, push: { kind: 'none' } });
}

/** The server must not do what this device would then leave undone. */
function isWorthAsking(request: Omit<SaleTransitionRequest, 'push'>): Promise<boolean> {
  return withLocalDb(async (db) => {
    const standing = standingOf(await readOrderRecords(db, request.saleId));
    if (standing === 'cancelled' || (request.guard && isAtOrPast(standing, request.stage))) return false;
    await gateCodDelivered(db, request, standing);
    return true;
  });
}
