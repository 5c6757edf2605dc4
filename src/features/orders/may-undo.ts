/*
 * Decides whether to offer undoing an order's sale, by handing the viewer's rights and the order's
 * facts to the shared sales rule.
 */
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { wholeCents } from '@/lib/sales/cents';
import { mayOfferUndoSale } from '@/lib/sales/undo/approval';

interface UndoableOrder {
  cashierId: string | null;
  createdAt: string;
  fulfillmentStatus: string | null;
  paymentMethod: string | null;
  totalCents: number;
  unpaidShortSupplyCents?: number;
  owedCents: number;
}

/**
 * The paid amount is worked out, not stored: a total of 10,000 cents with 1,500 of unpaid short
 * supply and 2,000 owed counts as 6,500 paid.
 */
export function mayUndoOrder(order: UndoableOrder, { can, role, userId, shiftStartedAt }: OrdersViewer): boolean {
  return mayOfferUndoSale({
    canRefund: can('orders', 'refund'),
    role,
    userId,
    sellerId: order.cashierId,
    repShiftStartedAt: shiftStartedAt,
    saleAt: order.createdAt,
    fulfillmentStatus: order.fulfillmentStatus,
    paymentMethod: order.paymentMethod,
    paidCents: order.totalCents - wholeCents(order.unpaidShortSupplyCents) - order.owedCents,
  });
}
