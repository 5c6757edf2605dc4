import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { businessDateInTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { mayOfferUndoSale } from '@/lib/sales/undo/approval';

export function mayUndoOrder(
  order: { cashierId: string | null; createdAt: string },
  { can, role, userId, timezone }: OrdersViewer,
): boolean {
  return mayOfferUndoSale({
    canRefund: can('orders', 'refund'),
    role,
    userId,
    sellerId: order.cashierId,
    repShiftStartedAt: storeLocalDayBounds(businessDateInTimezone(new Date(), timezone), timezone).startIso,
    saleAt: order.createdAt,
  });
}
