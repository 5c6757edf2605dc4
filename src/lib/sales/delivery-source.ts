import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';

// A sale is handed over at the till or delivered later. Its source record says which, under both spellings of each key.

export type FulfillmentMode = 'take_now' | 'deliver_later';

/** Where goods leave from: the shop floor, a warehouse, or a sales rep's van. */
export type StockSourceType = 'floor' | 'warehouse' | 'agent_bag';

export const toFulfillmentMode = (value: unknown): FulfillmentMode =>
  typeof value === 'string' && value.toLowerCase() === 'deliver_later' ? 'deliver_later' : 'take_now';

export interface DeliveryFields {
  fulfillment_mode: FulfillmentMode;
  /** A van reads back as the floor: whoever delivers from one says so. */
  fulfillment_source_type: Exclude<StockSourceType, 'agent_bag'>;
  fulfillment_source_location_id: string | null;
  stock_captured_at: string | null;
}

export function readDeliveryFieldsFromSource(record?: Readonly<Record<string, unknown>> | null): DeliveryFields {
  const fields = { ...(isRecord(record?.source) ? record.source : {}), ...record };
  const text = (snake: string, camel: string) => filledText(fields[snake]) ?? filledText(fields[camel]);
  const sourceType = text('fulfillment_source_type', 'fulfillmentSourceType');
  return {
    fulfillment_mode: toFulfillmentMode(text('fulfillment_mode', 'fulfillmentMode')),
    fulfillment_source_type: sourceType?.toLowerCase() === 'warehouse' ? 'warehouse' : 'floor',
    fulfillment_source_location_id: text('fulfillment_source_location_id', 'fulfillmentSourceLocationId'),
    stock_captured_at: text('stock_captured_at', 'stockCapturedAt'),
  };
}

export interface SaleFulfillment {
  fulfillmentStatus: 'placed' | 'delivered' | 'not_required';
  lifecycleStatus: 'open' | 'completed';
  /** The goods leave stock when they are packed. */
  skipInventory: boolean;
}

export function resolveFulfillmentForSale(sale: { fulfillmentMode?: unknown; walkIn?: boolean }): SaleFulfillment {
  if (toFulfillmentMode(sale.fulfillmentMode) === 'deliver_later') {
    return { fulfillmentStatus: 'placed', lifecycleStatus: 'open', skipInventory: true };
  }
  return {
    fulfillmentStatus: sale.walkIn ? 'delivered' : 'not_required',
    lifecycleStatus: 'completed',
    skipInventory: false,
  };
}

/** Where a sale's goods leave from and when, as its source record says it. */
export type DeliverySource = {
  fulfillment_mode?: FulfillmentMode;
  fulfillmentMode?: FulfillmentMode;
  fulfillment_source_type?: StockSourceType;
  fulfillmentSourceType?: StockSourceType;
  fulfillment_source_location_id?: string | null;
  fulfillmentSourceLocationId?: string | null;
  expected_delivery_at?: string;
  expectedDeliveryAt?: string;
};

/** Only what is given changes; a location of null clears it. */
export function buildDeliverySourcePatch(change: {
  fulfillmentMode?: FulfillmentMode | null;
  fulfillmentSourceType?: StockSourceType | null;
  fulfillmentSourceLocationId?: string | null;
  expectedDeliveryAt?: string | null;
}): DeliverySource {
  const { fulfillmentMode, fulfillmentSourceType, fulfillmentSourceLocationId = null, expectedDeliveryAt } = change;
  return {
    ...(fulfillmentMode && { fulfillment_mode: fulfillmentMode, fulfillmentMode }),
    ...(fulfillmentSourceType && { fulfillment_source_type: fulfillmentSourceType, fulfillmentSourceType }),
    ...('fulfillmentSourceLocationId' in change && {
      fulfillment_source_location_id: fulfillmentSourceLocationId,
      fulfillmentSourceLocationId,
    }),
    ...(expectedDeliveryAt && { expected_delivery_at: expectedDeliveryAt, expectedDeliveryAt }),
  };
}
