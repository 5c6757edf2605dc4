import { isSalesRepJob } from '@/lib/access/job-roles';
import { fulfillmentModeFromSource } from './fulfillment-mode';
import { NEW_FULFILMENT_STATUSES } from './pipeline-buckets';

export interface EditableOrder {
  cashierId?: string | null;
  visitId?: string | null;
  saleChannel?: string | null;
  customerId?: string | null;
  metadata?: unknown;
  fulfillmentStatus?: string | null;
  shortSupplyGoodsCents?: number;
}

/** A sales rep edits what they booked on a visit, everybody else what was booked at the till; nobody once it is taken up or came short. */
export function isEditablePosOrder(
  order: EditableOrder | null | undefined,
  userId: string | null | undefined,
  jobRole: string | null | undefined,
  mayUpdateOrders: boolean,
): boolean {
  if (!order || !userId || !jobRole || !mayUpdateOrders) return false;
  const isTheirs = isSalesRepJob(jobRole) ? order.cashierId === userId && Boolean(order.visitId) : !order.visitId;
  return (
    isTheirs &&
    order.saleChannel === 'pos' &&
    Boolean(order.customerId) &&
    !order.shortSupplyGoodsCents &&
    fulfillmentModeFromSource(order.metadata) === 'deliver_later' &&
    NEW_FULFILMENT_STATUSES.includes(order.fulfillmentStatus?.toLowerCase() ?? '')
  );
}
