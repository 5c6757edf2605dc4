/*
 * Picks which stored price tiers apply to an outlet and gives them the shape that the rest of the
 * program uses, with defaults for missing values.
 */
import type { PriceTier } from './product';

export interface StoredPriceTier {
  id: string;
  product_id: string | null;
  store_id?: string | null;
  uom_id: string | null;
  channel: string | null;
  min_quantity: number | null;
  max_quantity: number | null;
  unit_price_cents: number | null;
  display_order: number | null;
}

/** Of the rows of one product and unit: a ladder of the catalog hides the outlet's own. */
export function pickEffectivePriceTierRows<Row extends { store_id?: string | null }>(
  rows: readonly Row[],
  storeId: string | null | undefined,
): Row[] {
  // A single catalog row is enough to hide all of the outlet's rows; the two are never mixed. With
  // no catalog rows and no storeId the result is empty.
  const ofCatalog = rows.filter((row) => row.store_id == null);
  return ofCatalog.length > 0 ? ofCatalog : rows.filter((row) => row.store_id === storeId);
}

/**
 * Fractions of a cent are cut off, not rounded: 1250.9 gives 1250. An unknown or missing channel
 * counts as b2b, and a null max_quantity stays null.
 */
export function toPriceTier(row: StoredPriceTier): PriceTier {
  return {
    id: row.id,
    product_id: row.product_id ?? '',
    uom_id: row.uom_id,
    min_quantity: row.min_quantity ?? 0,
    max_quantity: row.max_quantity,
    unit_price_cents: Math.trunc(row.unit_price_cents ?? 0),
    channel: row.channel === 'b2c' || row.channel === 'both' ? row.channel : 'b2b',
    display_order: row.display_order ?? 0,
  };
}
