import { getSaleDetail, getSalesRecords, listCustomerOutletSales } from './sale-records';
import {
  countFulfilmentPipeline,
  countNewFulfilmentQueueOrders,
  getAggregatedItemsSold,
  getPaymentBreakdown,
  getSalesSummary,
} from './summaries';

export type { SalesFilter } from './filter';
export { getTransactionsByCustomer } from './sale-records';
export type { ItemSoldRow, PaymentBreakdownRow, SalesSummary } from './summaries';

/** An outlet's sales, read from this device alone. */
export const salesService = {
  getSalesSummary,
  getAggregatedItemsSold,
  getPaymentBreakdown,
  listCustomerOutletSales,
  countNewFulfilmentQueueOrders,
  countFulfilmentPipeline,
  getSalesRecords,
  getSaleDetail,
};
