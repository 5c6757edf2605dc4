import { type ChangedUnits, type KeptPrice, type PricedUnit, whatStays } from '@/lib/catalog/what-stays';
import { groupBy } from '@/lib/values/group-by';
import { latestResults, type PriceSaveResult } from './batches';
import type { PriceReviewRow } from './review';
import { rowKey } from './rows';
import type { PriceChange, PriceRow } from './saving';

/** What of one product keeps an old price or cost. */
export interface KeptOfProduct {
  productId: string;
  name: string;
  kept: readonly KeptPrice[];
}

/** After a save, by product. Units that somebody left out, or that failed, are known to be old. */
export function pricesAfter(
  rows: readonly PriceRow[],
  { changes, results }: { changes: readonly PriceChange[]; results: readonly PriceSaveResult[] },
  excluded: ReadonlySet<string>,
): { productId: string; units: PricedUnit[]; changed: ChangedUnits }[] {
  const answers = latestResults(results);
  const sent = new Map(changes.map((change) => [rowKey(change), change]));
  const isSaved = (key: string) => ['saved', 'unchanged'].includes(answers.get(key)?.status ?? '');
  const touched = new Set(changes.filter((change) => isSaved(rowKey(change))).map(({ product_id }) => product_id));
  const known = rows.filter(({ product_id, key }) => {
    return touched.has(product_id) && !excluded.has(key) && (!sent.has(key) || isSaved(key));
  });
  return [...groupBy(known, ({ product_id }) => product_id)].map(([productId, units]) => {
    const changed = (field: 'sell_price_cents' | 'buy_cost_cents') =>
      new Set(units.filter(({ key }) => sent.get(key)?.[field] !== undefined).map(({ uom_id }) => uom_id));
    return {
      productId,
      units: units.map(pricedUnit),
      changed: { prices: changed('sell_price_cents'), costs: changed('buy_cost_cents') },
    };
  });
}

const NONE: ReadonlySet<string> = new Set();

/** Before a save: what of the unit itself stays under its new price. */
export function stayingUnder({ row, state, proposed_cents }: PriceReviewRow): KeptPrice[] {
  if (state !== 'changed') return [];
  const repriced = pricedUnit({ ...row, current_cents: proposed_cents });
  return whatStays([repriced], { prices: new Set([row.uom_id]), costs: NONE });
}

const pricedUnit = (row: PriceRow): PricedUnit => ({
  uomId: row.uom_id,
  name: row.unit_label,
  factor: row.conversion_factor,
  priceCents: row.current_cents,
  costCents: row.own_cost_cents,
  volumePrices: row.volume_prices?.map((tier) => ({
    minQuantity: tier.min_quantity,
    maxQuantity: tier.max_quantity,
    unitPriceCents: tier.unit_price_cents,
    channel: tier.channel,
  })),
  outletPrices: row.outlet_prices?.map((price) => ({
    storeId: price.store_id,
    storeName: price.store_name,
    cents: price.sell_price_cents,
    catalogCents: row.current_cents,
  })),
});
