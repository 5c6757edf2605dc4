/*
 * Turns the selected outlet and the person's rights into subjects for `useBadge`, and its answers
 * into the counts that screens show. Where a right or the outlet is missing the subject is null,
 * so nothing is counted and the answer stays undefined. Most hooks here make that a 0; the one for
 * fulfilment passes it on.
 */
import { usePermission } from '@/components/access/use-permission';
import { customerDueListScopeForMembership } from '@/lib/customers/owner-book';
import { ordersTabBadgeCashierScope } from '@/lib/orders/list-scope';
import { chequesBadge, debtorsBadge, ordersBadge, stockBadge } from '@/services/device/badges';
import { useAuthStore } from '@/stores/auth-store';
import { useBadge } from './use-badge';

// What the open outlet's badges say to the signed-in person. Nothing is counted that they may not see.

function useViewer() {
  // Selecting bare ids keeps other changes to the store or user from drawing the badges again.
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? null);
  const userId = useAuthStore((state) => state.user?.id);
  const { can, role } = usePermission(storeId);
  return { storeId, userId, can, role };
}

export function useInventoryAlerts() {
  const { storeId, can } = useViewer();
  const counted = can('inventory', 'read') ? storeId : null;
  const counts = useBadge(stockBadge, counted);
  const { lowStockCount = 0, outOfStockCount = 0 } = counts ?? {};
  // Without the right to read stock `counts` stays undefined for good, so testing that alone would
  // mean loading forever.
  const loading = counted !== null && !counts;
  return { lowStockCount, outOfStockCount, totalAlerts: lowStockCount + outOfStockCount, loading };
}

/** Undefined until it is counted, and for somebody who has no part in orders. */
export function useFulfilmentPipelineCounts() {
  const { storeId, userId, can, role } = useViewer();
  const canViewAllOrders = can('orders', 'read_all') || can('sales', 'read_all');
  // The scope becomes part of the subject and so of the key in `useBadge`: when it changes, the
  // earlier count is no longer shown.
  const scope = ordersTabBadgeCashierScope({ canViewAllOrders, jobRole: role, userId });
  const hasOrders = can('orders', 'read') || can('orders', 'fulfill');
  return useBadge(ordersBadge, storeId && hasOrders ? { storeId, ...scope } : null);
}

export const useNewOrderCount = (): number => useFulfilmentPipelineCounts()?.newCount ?? 0;

export function useCollectionsDrawerBadge() {
  const viewer = useViewer();
  const storeId = viewer.can('customers', 'read') ? viewer.storeId : null;
  const bookScope = customerDueListScopeForMembership(viewer.userId, viewer.role);
  // A count that is still out adds 0, so with 2 cheques and 3 debtors the total may read 2 before
  // it reads 5.
  const openCheques = useBadge(chequesBadge, storeId) ?? 0;
  const paymentFollowUp = useBadge(debtorsBadge, storeId ? { storeId, bookScope } : null) ?? 0;
  return { openCheques, paymentFollowUp, total: openCheques + paymentFollowUp };
}
