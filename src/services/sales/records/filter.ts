import {
  cameBackWholeSql,
  isAccountPaymentSql,
  isReturnSql,
  isSettledCleanSql,
  jsonKeySql,
  returnsTableSql,
} from '@/db/sale-sql';
import { fulfilmentStatusInSql } from '@/lib/orders/pipeline-buckets';
import { QUEUE_STAGE_WORDS } from '@/lib/orders/queue/filters';

export interface SalesFilter {
  storeId: string;
  /** Both inclusive. */
  startDate?: Date | null;
  endDate?: Date | null;
  /** "shipped" also moves the period onto the expected delivery time. */
  fulfillmentStatus?: string | null;
  /** "unassigned" selects the sales of nobody. */
  cashierId?: string | null;
  includeUnassigned?: boolean;
  fulfilmentQueueOnly?: boolean;
  /** Leaves out what is delivered and fully settled. */
  excludeSettledClean?: boolean;
  excludeCancelled?: boolean;
  customerId?: string | null;
  /** Leaves out payments on account. */
  purchasesOnly?: boolean;
  includeReturnDocuments?: boolean;
  limit?: number;
}

export interface Condition {
  sql: string;
  params: string[];
}

export const condition = (sql: string, ...params: string[]): Condition => ({ sql, params });

export function allOf(conditions: readonly (Condition | false | null | undefined)[]): Condition {
  const given = conditions.flatMap((part) => (part ? [part] : []));
  return { sql: given.map(({ sql }) => `(${sql})`).join(' AND '), params: given.flatMap(({ params }) => params) };
}

// The conditions are on `sales s`. Only those that ask for it look into the till's record, so that a sum over a long
// period parses no JSON.

const METADATA = '(SELECT metadata FROM transactions WHERE transactions.id = s.id)';

/** The first of the keys that the till's metadata, or the sale's source, has. */
function saidSql(...keys: string[]): string {
  const values = keys.flatMap((key) => [
    jsonKeySql(METADATA, key),
    jsonKeySql('s.source', key.replace(/^source\./, '')),
  ]);
  return `COALESCE(${values.join(', ')})`;
}

const STATUS = "LOWER(TRIM(COALESCE(s.fulfillment_status, '')))";
const IS_DELIVERED = `${STATUS} IN ('fulfilled', 'delivered')`;
const EXPECTED_AT = `COALESCE(${saidSql('expectedDeliveryAt', 'expected_delivery_at')},
  (SELECT expected_delivery_at FROM orders WHERE orders.id = s.id))`;

export const IS_PURCHASE = `s.id NOT IN (
  SELECT paid.id FROM transactions paid INDEXED BY idx_transactions_account_payments WHERE ${isAccountPaymentSql('paid')})`;

const IS_NO_RETURN = `COALESCE(s.total_cents, 0) >= 0
  AND s.id NOT IN (SELECT back.id FROM ${returnsTableSql('back')} WHERE ${isReturnSql('back')})`;

const ONLINE_CHANNELS = "'b2c', 'b2b', 'online_b2c', 'online_b2b', 'marketplace'";

const IS_QUEUE_ORDER = `${STATUS} <> 'not_required' AND ${IS_PURCHASE} AND (
  ${STATUS} IN ('placed', 'pending', 'processing', 'packing', 'assigned', 'packed', 'shipped', 'cancelled', 'canceled')
  OR LOWER(s.origin_platform) = 'marketplace' OR LOWER(s.channel) IN (${ONLINE_CHANNELS})
  OR LOWER(${saidSql('source.platform', 'platform')}) = 'marketplace'
  OR LOWER(${jsonKeySql(METADATA, 'source.channel')}) IN (${ONLINE_CHANNELS})
  OR LOWER(${saidSql('channel')}) IN (${ONLINE_CHANNELS})
  OR ${saidSql('order_id')} IS NOT NULL OR ${saidSql('is_shadow_transaction')} = 1
  OR LOWER(${saidSql('fulfillmentMode', 'fulfillment_mode')}) = 'deliver_later' OR ${EXPECTED_AT} <> '')`;

export function buildWhereClause(filter: SalesFilter): Condition {
  const { fulfillmentStatus: status, customerId } = filter;
  return allOf([
    // One customer's sales are far fewer than the outlet's: the plus keeps the outlet's index out of the choice.
    condition(`${customerId ? '+' : ''}s.store_id = ? AND s.deleted_at IS NULL`, filter.storeId),
    ...periodOf(filter, status === 'shipped' ? EXPECTED_AT : 's.created_at'),
    filter.fulfilmentQueueOnly ? whoseOrder(filter) : applyCashierFilter(filter, 's'),
    status ? statusCondition(status, filter) : null,
    filter.excludeSettledClean && condition(`NOT (${isSettledCleanSql('s')}) AND NOT (${cameBackWholeSql('s')})`),
    filter.excludeCancelled && condition(`${STATUS} <> 'cancelled'`),
    filter.fulfilmentQueueOnly && condition(IS_QUEUE_ORDER),
    customerId ? condition('s.customer_id = ?', customerId) : null,
    filter.purchasesOnly && condition(IS_PURCHASE),
    !filter.includeReturnDocuments && condition(IS_NO_RETURN),
  ]);
}

/** A date that is none gives no bound. */
export function periodOf({ startDate, endDate }: SalesFilter, time: string): Condition[] {
  const bound = (operator: string, date?: Date | null) =>
    date && !Number.isNaN(date.getTime()) ? [condition(`${time} ${operator} ?`, date.toISOString())] : [];
  return [...bound('>=', startDate), ...bound('<=', endDate)];
}

export function applyCashierFilter({ cashierId, includeUnassigned }: SalesFilter, table: string): Condition | null {
  if (!cashierId) return null;
  const isNobodys = `${table}.cashier_id IS NULL`;
  if (cashierId === 'unassigned') return condition(isNobodys);
  return condition(`${table}.cashier_id = ?${includeUnassigned ? ` OR ${isNobodys}` : ''}`, cashierId);
}

/** Who was given an order. */
export const ASSIGNEE = `COALESCE(${saidSql('assignedTo')}, (SELECT assigned_to FROM fulfillment_batches WHERE id = s.fulfillment_batch_id))`;

/** An order is also theirs who were given it, whoever sold it. */
function whoseOrder(filter: SalesFilter): Condition | null {
  const sold = applyCashierFilter(filter, 's');
  const { cashierId } = filter;
  if (!sold || !cashierId || cashierId === 'unassigned') return sold;
  return condition(`${sold.sql} OR ${ASSIGNEE} = ?`, ...sold.params, cashierId);
}

/** Outside the queue, a sale without a customer counts as delivered: it was handed over at the till. */
function statusCondition(status: string, { fulfilmentQueueOnly }: SalesFilter): Condition {
  if (fulfilmentQueueOnly && (status === 'placed' || status === 'processing')) {
    return condition(fulfilmentStatusInSql('s.fulfillment_status', QUEUE_STAGE_WORDS[status]));
  }
  if (status !== 'fulfilled' && status !== 'delivered') return condition('s.fulfillment_status = ?', status);
  return condition(fulfilmentQueueOnly ? IS_DELIVERED : `${IS_DELIVERED} OR s.customer_id IS NULL`);
}
