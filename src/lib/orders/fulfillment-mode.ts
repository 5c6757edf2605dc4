/*
 * Reads the fulfilment mode from a record and decides whether a sale was handed over on the spot.
 * A stored sale gets its mode from its metadata first and then goes through the same test as one
 * that carries the mode itself.
 */
import { type FulfillmentMode, toFulfillmentMode } from '@/lib/sales/delivery-source';
import { isRecord } from '@/lib/values/guards';
import { trimmedText, wordOf } from '@/lib/values/words';

export function fulfillmentModeFromSource(record: unknown): FulfillmentMode {
  // Without a readable record, the sale counts as taken along.
  if (!isRecord(record)) return 'take_now';
  const source = isRecord(record.source) ? record.source : {};
  return toFulfillmentMode(
    record.fulfillment_mode ?? record.fulfillmentMode ?? source.fulfillment_mode ?? source.fulfillmentMode,
  );
}

/** The same of a sale as it is stored. */
export const wasTakenAlong = (sale: Parameters<typeof isImmediateTillHandover>[0] & { metadata: unknown }): boolean =>
  isImmediateTillHandover({ ...sale, fulfillmentMode: fulfillmentModeFromSource(sale.metadata) });

/** Handed over at the till: such a sale never enters the delivery queue. */
export function isImmediateTillHandover(sale: {
  saleChannel?: string | null;
  fulfillmentMode?: string | null;
  expectedDeliveryAt?: string | null;
  fulfillmentStatus?: string | null;
}): boolean {
  if (['marketplace_b2c', 'marketplace_b2b'].includes(wordOf(sale.saleChannel))) return false;
  // A delivery date alone rules out a handover, even if the status already says "delivered".
  if (toFulfillmentMode(sale.fulfillmentMode) === 'deliver_later' || trimmedText(sale.expectedDeliveryAt)) return false;
  return ['not_required', 'delivered', 'fulfilled'].includes(wordOf(sale.fulfillmentStatus));
}
