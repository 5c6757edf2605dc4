/*
 * Reads orders for the Orders tab, either the list of a period or a single opened order. Both take
 * sales records from the sales service, add the money of linked payments, look up the assignees'
 * names and let `queueOrderOf` shape the result. The single order is checked against its viewer
 * here, whereas the list relies on its caller to put the viewer's limits into the query.
 */
import { withLocalDb } from '@/db';
import { personNameSql } from '@/db/sql-helpers';
import { dateFromCalendarYmd } from '@/lib/dates/calendar-date';
import { createStoreDatePresetRange, toStoreFilterInstants } from '@/lib/dates/date-range';
import { type OrderDeliveryAddress, parseOrderDeliveryAddress } from '@/lib/orders/delivery-address';
import { belongsInQueue, maySeeOrder, type QueueViewer } from '@/lib/orders/queue/filters';
import { type OutletFormats, type QueueOrder, queueOrderOf } from '@/lib/orders/queue/order';
import { customRangeOf } from '@/lib/reports/date-range-id';
import type { SaleDetail, SalesRecord } from '@/lib/sales/sale-record';
import { customerService } from '@/services/customers';
import { withLinkedPaymentMoney } from '@/services/receivables/linked-money';
import { type SalesFilter, salesService } from '@/services/sales/records';

// What the Orders tab reads.

export const ORDER_QUEUE_TABLES = [
  'sales',
  'sale_items',
  'transactions',
  'orders',
  'customers',
  'credit_transactions',
  'payment_allocations',
  'fulfillment_batches',
];

/** A preset is turned into days at each read, so that "Today" follows the outlet's calendar. */
export function daysOfPeriod(period: string, timezone: string) {
  // Null for anything but a custom range, whose two calendar days are fixed and need no time zone
  // here.
  const days = customRangeOf(period);
  if (!days) return createStoreDatePresetRange(period, timezone);
  return { startDate: dateFromCalendarYmd(days.start), endDate: dateFromCalendarYmd(days.end) };
}

export async function loadOrderQueue(
  query: SalesFilter,
  period: string,
  formats: OutletFormats,
): Promise<QueueOrder[]> {
  // The instants made from these days are spread after `query`, so they win over any dates it
  // already has.
  const { startDate, endDate } = daysOfPeriod(period, formats.timezone);
  const records = await salesService.getSalesRecords({
    ...query,
    ...toStoreFilterInstants(startDate, endDate, formats.timezone),
  });
  // Filtered first, so that payments are looked up only for orders that stay in the list.
  const linked = await withLinkedPaymentMoney(records.filter(belongsInQueue));
  const assignees = await readAssigneeNames(linked);
  return linked.map((record) => queueOrderOf(record, formats, assignees.get(record.id)));
}

/** By order, where it was given to somebody else than its seller. */
async function readAssigneeNames(orders: readonly SalesRecord[]): Promise<Map<string, string | null>> {
  const given = orders.filter(({ assigneeId, cashierId }) => assigneeId && assigneeId !== cashierId);
  if (given.length === 0) return new Map();
  // One JSON object of order id to user id, such as {"s1":"u7"}, which `json_each` unrolls into a
  // row per order. However many orders there are, the statement takes a single parameter.
  const assignees = JSON.stringify(Object.fromEntries(given.map(({ id, assigneeId }) => [id, assigneeId])));
  const people = await withLocalDb((db) =>
    db.getAllAsync<{ saleId: string; name: string | null }>(
      `SELECT given.key AS saleId, ${personNameSql('u')} AS name FROM json_each(?) given JOIN users u ON u.id = given.value`,
      [assignees],
    ),
  );
  // An assignee without a `users` row drops out in the join, so the order has no entry here.
  return new Map(people.map(({ saleId, name }) => [saleId, name]));
}

export type OpenOrder = QueueOrder<SaleDetail> & { address: OrderDeliveryAddress | null };

/** Null for an order that isn't there, or not this person's to see. */
export async function loadOpenOrder(
  storeId: string,
  saleId: string,
  viewer: QueueViewer,
  formats: OutletFormats,
): Promise<OpenOrder | null> {
  const detail = await salesService.getSaleDetail(storeId, saleId);
  if (!detail || !maySeeOrder(detail, viewer)) return null;
  // Falls back to the record as it was read, should no linked one come back.
  const [linked = detail] = await withLinkedPaymentMoney([detail], { includePaid: true });
  const assignees = await readAssigneeNames([detail]);
  return { ...queueOrderOf(linked, formats, assignees.get(saleId)), address: await readAddress(detail) };
}

/** The order's own address, else the customer's with their pin. */
async function readAddress({ deliveryAddress, customerId }: SaleDetail): Promise<OrderDeliveryAddress | null> {
  // A failed lookup counts as no customer, so the order still opens with its own address.
  const customer = customerId ? await customerService.getCustomerById(customerId).catch(() => null) : null;
  // An order's address that differs from the customer's was meant for this order and is used
  // alone. If it is the same or missing, the customer's record serves better, as it adds the town
  // and coordinates.
  if (!customer || (deliveryAddress && deliveryAddress !== customer.address))
    return parseOrderDeliveryAddress(deliveryAddress);
  const { address, town, latitude, longitude } = customer;
  return parseOrderDeliveryAddress({ line1: address, city: town, latitude, longitude });
}
