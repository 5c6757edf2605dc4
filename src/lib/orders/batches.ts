/*
 * Names picking batches and works out what has to be fetched for them. Order lines enter through
 * `pickLinesOf`, which turns each into a pick line in base units, has `mergePickLines` join those
 * of the same product, drops products with nothing to fetch and sorts the rest by name. The batch
 * code takes its time and random number from the caller, so the same input gives the same code.
 */
import { addBaseQuantities } from '@/lib/quantities/base';
import { type CaptureLine, captureBaseQuantity } from '@/lib/sales/stock-shortfall';

// Orders that one person picks and packs together.

export const ACTIVE_BATCH_STATUSES = ['processing', 'packing', 'packed'] as const;
export type BatchStage = (typeof ACTIVE_BATCH_STATUSES)[number];

export interface FulfillmentBatch {
  id: string;
  store_id: string;
  code: string;
  status: string;
  assigned_to: string | null;
  assigned_at: string | null;
  picked_at?: string | null;
  packed_at?: string | null;
  created_by: string | null;
  version: number;
  created_at: string;
  updated_at: string;
  /** Lists have these too. */
  order_count?: number;
  assigned_to_name?: string | null;
  assigned_to_username?: string | null;
}

export interface BatchSkuLine {
  product_key: string;
  product_name: string;
  total_base_qty: number;
  /**
   * In the unit sold: a base quantity of 24 with a conversion factor of 12 gives 2.
   */
  total_selected_qty?: number;
  order_count: number;
}

/** When, a random byte, and two letters of the outlet: "2612171705-A3-CE". */
export function buildLocalBatchCode(outletName: string | null | undefined, at: Date, random: number): string {
  // ISO text is in UTC, so the code doesn't depend on the device's time zone. The slice drops the
  // century and everything after the minute.
  const time = at.toISOString().replace(/\D/g, '').slice(2, 12);
  // Expects a number from 0 up to but not including 1, since 1 would give 256 and a third hex
  // digit. 0.01 gives 2, padded to "02".
  const byte = Math.floor(random * 256)
    .toString(16)
    .padStart(2, '0');
  // ST is for a missing or empty name; a name without Latin letters or digits is stripped bare and
  // becomes XX.
  const letters = (outletName || 'ST')
    .replace(/[^a-z0-9]/gi, '')
    .slice(0, 2)
    .padEnd(2, 'X');
  return `${time}-${byte}-${letters}`.toUpperCase();
}

/** One line a product, in the order in which they were first met. */
export function mergePickLines(lines: readonly BatchSkuLine[]): BatchSkuLine[] {
  const merged = new Map<string, BatchSkuLine>();
  for (const line of lines) {
    const key = line.product_key || line.product_name;
    const kept = merged.get(key);
    // Setting a key that a Map already holds keeps its place, which preserves the order of first
    // meeting.
    merged.set(
      key,
      kept
        ? {
            ...kept,
            total_base_qty: addBaseQuantities([kept.total_base_qty, line.total_base_qty]),
            total_selected_qty: addBaseQuantities([kept.total_selected_qty, line.total_selected_qty]),
            order_count: kept.order_count + line.order_count,
          }
        : line,
    );
  }
  return [...merged.values()];
}

export type OrderedLine = CaptureLine & { sale_id: string; product_name: string | null };

/** What is to be fetched for these lines. An order that has a product twice counts once. */
export function pickLinesOf(lines: readonly OrderedLine[]): BatchSkuLine[] {
  // A second line of the same order and product adds 0 to `order_count`, while its quantity still
  // adds up.
  const counted = new Set<string>();
  const picks = lines.map((line) => {
    const product_key = line.product_id ?? line.product_name ?? '';
    const isCounted = counted.has(`${line.sale_id}:${product_key}`);
    counted.add(`${line.sale_id}:${product_key}`);
    const total_base_qty = captureBaseQuantity(line);
    return {
      product_key,
      product_name: line.product_name ?? 'Item',
      total_base_qty,
      total_selected_qty: total_base_qty / (line.conversion_factor || 1),
      order_count: isCounted ? 0 : 1,
    };
  });
  return mergePickLines(picks)
    .filter(({ total_base_qty }) => total_base_qty > 0)
    .sort((a, b) => a.product_name.localeCompare(b.product_name));
}
