import { phoneSearch } from '@/lib/customers/phone';
import { matchesSaleOriginFilter, type SaleOriginFilter } from '@/lib/sales/sale-origin';
import type { SalesRecord } from '@/lib/sales/sale-record';
import { isCustomerPaymentRecord } from '@/lib/sales/transaction-metadata';
import { fold } from '@/lib/values/fold';
import { wordOf } from '@/lib/values/words';
import { wasTakenAlong } from '../fulfillment-mode';
import type { FulfillmentStage } from '../fulfillment-stages';
import { type OrdersScope, scopedOrdersListFilter } from '../list-scope';
import { holdsMoney, isSettledOrder, type QueueOrder } from './order';

// Which sales the Orders tab lists.

export interface QueueFilters {
  /** "all", "mine", "unassigned", a stage or "cancelled". */
  active: string;
  /** "pending", "completed", or "org:" and an institution's name. Anything else is every order. */
  payment: string;
  origin: SaleOriginFilter;
  hideSettled: boolean;
}

export const DEFAULT_QUEUE_FILTERS: QueueFilters = { active: 'all', payment: 'all', origin: 'all', hideSettled: true };

export interface QueueViewer {
  userId: string;
  jobRole: string | null;
  canViewAll: boolean;
}

export const INSTITUTION_FILTER = 'org:';
const institutionOf = (payment: string) =>
  payment.startsWith(INSTITUTION_FILTER) ? payment.slice(INSTITUTION_FILTER.length) : null;

function scopeOf(viewer: QueueViewer, active: string): OrdersScope {
  if (!viewer.canViewAll) return scopedOrdersListFilter({ ...viewer, activeFilter: active });
  if (active === 'mine') return { cashierId: viewer.userId };
  return active === 'unassigned' ? { cashierId: 'unassigned' } : {};
}

/** What is asked of the database. The other filters work on what it gave. */
export function queueQueryOf({ active, hideSettled }: QueueFilters, viewer: QueueViewer) {
  return {
    fulfilmentQueueOnly: true,
    // Nothing short of delivered is settled, and saying so spares the query the whole history.
    excludeSettledClean: hideSettled || !['all', 'mine', 'unassigned', 'delivered'].includes(active),
    excludeCancelled: hideSettled && active !== 'cancelled',
    fulfillmentStatus: ['all', 'mine', 'unassigned'].includes(active) ? null : active,
    ...scopeOf(viewer, active),
  };
}

/** The same scope, for an order that is opened by its address. */
export function maySeeOrder({ cashierId, assigneeId }: SalesRecord, viewer: QueueViewer): boolean {
  const scope = scopeOf(viewer, 'all');
  const isOwn = [cashierId, assigneeId].includes(scope.cashierId ?? null);
  return !scope.cashierId || isOwn || (!cashierId && scope.includeUnassigned === true);
}

export const belongsInQueue = (sale: SalesRecord): boolean =>
  !wasTakenAlong(sale) &&
  wordOf(sale.fulfillmentStatus) !== 'not_required' &&
  sale.saleChannel !== 'unknown' &&
  !isCustomerPaymentRecord(sale);

function passesPaymentFilter(order: QueueOrder, payment: string): boolean {
  if (payment === 'pending' || payment === 'completed') return holdsMoney(order) === (payment === 'completed');
  const institution = institutionOf(payment);
  return institution === null || order.institutionName === institution;
}

export function filterQueue(orders: readonly QueueOrder[], filters: QueueFilters, search: string): QueueOrder[] {
  const text = fold(search.trim());
  const hasNumber = phoneSearch(text);
  return orders.filter(
    (order) =>
      !(filters.hideSettled && isSettledOrder(order)) &&
      passesPaymentFilter(order, filters.payment) &&
      matchesSaleOriginFilter(order.origin, filters.origin) &&
      (order.searchText.includes(text) || hasNumber(order.customerPhone)),
  );
}

/** The words that each stage is counted by. A cancelled order counts nowhere. */
export const QUEUE_STAGE_WORDS: Readonly<Record<FulfillmentStage, readonly string[]>> = {
  placed: ['placed', 'pending'],
  processing: ['processing', 'assigned'],
  packing: ['packing'],
  packed: ['packed'],
  shipped: ['shipped'],
  delivered: ['delivered', 'fulfilled'],
};

export const countAtStage = (orders: readonly SalesRecord[], stage: FulfillmentStage): number =>
  orders.filter((order) => QUEUE_STAGE_WORDS[stage].includes(wordOf(order.fulfillmentStatus) || 'placed')).length;
