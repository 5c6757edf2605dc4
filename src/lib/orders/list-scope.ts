import { isSalesRepJob, type StoreJobKey } from '@/lib/access/job-roles';
import { trimmedText, wordOf } from '@/lib/values/words';

// Whose orders somebody sees who may not see all: a sales rep their own, anybody else also those of nobody.

type Text = string | null | undefined;

/** An empty scope is all orders. */
export interface OrdersScope {
  cashierId?: string;
  includeUnassigned?: boolean;
}

export function scopedOrdersListFilter(viewer: {
  jobRole: Text;
  userId: string;
  activeFilter?: Text;
}): Required<OrdersScope> {
  return {
    cashierId: viewer.userId,
    includeUnassigned: !isSalesRepJob(viewer.jobRole) && viewer.activeFilter !== 'mine',
  };
}

const GIVES_ORDERS: Readonly<Record<StoreJobKey | 'owner' | 'admin', boolean>> = {
  owner: true,
  admin: true,
  manager: true,
  supervisor: true,
  storekeeper: true,
  team_member: true,
  cashier: false,
  agent: false,
};

export const canAssignOrdersToOtherStaff = (role: Text): boolean =>
  Object.entries(GIVES_ORDERS).some(([job, gives]) => gives && job === wordOf(role));

/** A sales rep's sale is their own, whoever was asked for. */
export function resolveOrderAssigneeOnCreate(sale: {
  requestedCashierId?: Text;
  actorUserId?: Text;
  actorRole?: Text;
}): string | null {
  return (isSalesRepJob(sale.actorRole) && trimmedText(sale.actorUserId)) || trimmedText(sale.requestedCashierId);
}

export const fulfilmentQueueIncludeUnassigned = (onlyMine: boolean, role: Text): boolean | undefined =>
  onlyMine ? !isSalesRepJob(role) : undefined;

export function ordersTabBadgeCashierScope(viewer: {
  canViewAllOrders: boolean;
  userId: Text;
  jobRole: Text;
}): OrdersScope {
  const cashierId = trimmedText(viewer.userId);
  if (viewer.canViewAllOrders || !cashierId) return {};
  return isSalesRepJob(viewer.jobRole) ? { cashierId } : { cashierId, includeUnassigned: true };
}
