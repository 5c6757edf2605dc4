/*
 * Adds up per product what paid orders, not yet packed, will still take from one place. The query
 * narrows the lines to live pipeline sales of the store; source type, place, mark and payment are
 * judged in code, from the sale's JSON and status columns. A product for which nothing is kept has
 * no entry in the map.
 */
import { withLocalDb } from '@/db';
import { isInPipelineSql, LIVE_SALE_PRED } from '@/db/sale-sql';
import { isAtOrPast, parseStage } from '@/lib/orders/fulfillment-stages';
import { addBaseQuantities } from '@/lib/quantities/base';
import { readDeliveryFieldsFromSource } from '@/lib/sales/delivery-source';
import { stampedCredit } from '@/lib/sales/sale-paid-state';
import { type CaptureLine, captureBaseQuantity } from '@/lib/sales/stock-shortfall';
import { readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';

interface OrderedLine extends CaptureLine {
  buyer_payment_status: string | null;
  fulfillment_status: string | null;
  source: string | null;
  metadata: string | null;
}

/** Any money counts, a deposit and store credit too. */
const isPaidOn = (status: string | null, source: Readonly<Record<string, unknown>>) =>
  ['paid', 'partially_paid', 'partially_refunded'].includes(wordOf(status)) || stampedCredit(source) > 0;

/**
 * In base units, what lies on the floor, or in that warehouse, for customers who have paid on their orders: those take their
 * stock only when they are packed.
 */
export async function readKeptStock(of: {
  storeId: string;
  /**
   * Null matches the orders whose source type is anything but `warehouse`.
   */
  warehouseId: string | null;
  productIds: readonly string[];
  /** Who may be collecting their own order. */
  buyerId: string | null;
}): Promise<Map<string, number>> {
  // `IS NOT` also compares nulls, so sales without a customer stay in. A null buyer becomes '',
  // which excludes no null customer. `INDEXED BY` makes the statement fail if that index is gone
  // or can't serve the query.
  const lines = await withLocalDb((db) =>
    db.getAllAsync<OrderedLine>(
      `SELECT i.id, i.product_id, i.quantity, i.base_quantity, i.conversion_factor, i.fulfilled_selected_quantity,
         s.buyer_payment_status, s.fulfillment_status, s.source, (SELECT metadata FROM transactions WHERE id = s.id) AS metadata
       FROM sales s INDEXED BY idx_sales_pipeline JOIN sale_items i ON i.sale_id = s.id
       WHERE s.store_id = ? AND ${isInPipelineSql('s')} AND ${LIVE_SALE_PRED} AND s.customer_id IS NOT COALESCE(?, '')
         AND COALESCE(i.deleted_at, '') = '' AND i.product_id IN (SELECT value FROM json_each(?))`,
      [of.storeId, of.buyerId, JSON.stringify(of.productIds)],
    ),
  );
  const kept = new Map<string, number>();
  for (const line of lines) {
    const source = readRecord(line.source) ?? readRecord(line.metadata) ?? {};
    const delivery = readDeliveryFieldsFromSource(source);
    // The mark and the stage are both asked: either one is enough to say that the goods have left
    // the shelf.
    const isHere =
      delivery.fulfillment_mode === 'deliver_later' &&
      !delivery.stock_captured_at &&
      !isAtOrPast(parseStage(line.fulfillment_status), 'packed');
    const { fulfillment_source_type: type, fulfillment_source_location_id: placeId } = delivery;
    const isFromThere = (type === 'warehouse' ? placeId : null) === of.warehouseId;
    // Lines of one product add up over all orders: 4 in one and 2 in another keep 6.
    if (line.product_id && isHere && isFromThere && isPaidOn(line.buyer_payment_status, source))
      kept.set(line.product_id, addBaseQuantities([kept.get(line.product_id), captureBaseQuantity(line)]));
  }
  return kept;
}
