import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { mayOfferUndoSale } from '@/lib/sales/undo/approval';

export function mayUndoOrder(
  order: { cashierId: string | null; createdAt: string },
  { can, role, userId, timezone, today }: OrdersViewer,
): boolean {
  return mayOfferUndoSale({
    canRefund: can('orders', 'refund'),
    role,
    userId,
    sellerId: order.cashierId,
    repShiftStartedAt: storeLocalDayBounds(today, timezone).startIso,
    saleAt: order.createdAt,
  });
}
