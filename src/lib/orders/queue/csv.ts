import { csvText } from '@/lib/documents/csv';
import type { SalesRecord } from '@/lib/sales/sale-record';

/** A hand-over list for a courier or a spreadsheet, with the values as they are stored. */
export const buildSelectedOrdersCsv = (orders: readonly SalesRecord[]): string =>
  csvText([
    ['Order ID', 'Date', 'Status', 'Customer', 'Payment', 'Due', 'Amount (cents)', 'Batch', 'Cashier'],
    ...orders.map((order) => [
      order.id,
      order.createdAt,
      order.fulfillmentStatus,
      order.customerName,
      order.paymentMethod,
      order.expectedDeliveryAt,
      order.totalCents,
      order.fulfillmentBatchCode ?? order.fulfillmentBatchId,
      order.cashierName,
    ]),
  ]);
