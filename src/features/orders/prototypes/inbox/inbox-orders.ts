/*
 * Loads the inbox orders for a viewer and supplies demo orders of the same shape. The sales
 * service narrows the records by store and view, then the queue and permission filters decide
 * which are returned. Demo orders are recognised by their id prefix alone.
 */
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { parseStage } from '@/lib/orders/fulfillment-stages';
import { belongsInQueue, maySeeOrder } from '@/lib/orders/queue/filters';
import type { SalesRecord } from '@/lib/sales/sale-record';
import { salesService } from '@/services/sales/records';

export type InboxOrder = Pick<
  SalesRecord,
  'id' | 'createdAt' | 'customerName' | 'totalCents' | 'fulfillmentStatus' | 'buyerPaid' | 'paymentMethod'
>;

export type InboxView = 'today' | 'open';

export const isDelivered = (order: InboxOrder): boolean => parseStage(order.fulfillmentStatus) === 'delivered';

/**
 * Drops everything but letters and digits, then keeps the last six: `sample-order-000101` becomes
 * `#000101`. An id with nothing left shows a dash.
 */
export const referenceOf = (id: string): string =>
  `#${
    id
      .replace(/[^a-z0-9]/gi, '')
      .slice(-6)
      .toUpperCase() || '—'
  }`;

export async function loadInboxOrders(viewer: OrdersViewer, view: InboxView): Promise<InboxOrder[]> {
  // The day runs in the device's own time zone, from 00:00:00.000 to 23:59:59.999.
  const today = {
    startDate: new Date(new Date().setHours(0, 0, 0, 0)),
    endDate: new Date(new Date().setHours(23, 59, 59, 999)),
  };
  const records = await salesService.getSalesRecords({
    storeId: viewer.storeId,
    fulfilmentQueueOnly: true,
    excludeCancelled: true,
    ...(view === 'today' ? today : { excludeSettledClean: true }),
  });
  // The query does not apply the viewer's own scope, so `maySeeOrder` has to stay.
  return records.filter((record) => belongsInQueue(record) && maySeeOrder(record, viewer));
}

/**
 * Shared by the builder and the test below; a real sale id must not start with it.
 */
const SAMPLE_PREFIX = 'sample-order-';

export const isSampleOrderId = (id: string): boolean => id.startsWith(SAMPLE_PREFIX);

// biome-ignore format: a table
export const SAMPLE_ORDERS: InboxOrder[] = [
  { customerName: 'Sample Kiosk', totalCents: 26_700, fulfillmentStatus: 'placed', buyerPaid: false, paymentMethod: 'cod' },
  { customerName: 'Sample Canteen', totalCents: 7200, fulfillmentStatus: 'packed', buyerPaid: true, paymentMethod: 'mobile_money' },
  { customerName: null, totalCents: 4200, fulfillmentStatus: 'delivered', buyerPaid: true, paymentMethod: 'cash' },
].map((order, index) => ({ ...order, id: `${SAMPLE_PREFIX}00010${index}`, createdAt: new Date().toISOString() }));
