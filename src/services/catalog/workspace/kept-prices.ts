import type { ProductContext } from '@/lib/catalog/product-context';
import type { KeptPrice } from '@/lib/catalog/what-stays';
import { keptSince } from '@/lib/catalog/workspace/kept-since';
import { followCatalogPrices } from '../business-api-service/price-update';
import { clearOutletUnitPrice } from '../outlet-price';
import { createProductWorkspaceAdapter } from '.';

/**
 * Asked before a save; what it gives tells afterwards which prices and costs the save has left as they were. The save
 * counts, whatever becomes of these readings.
 */
export async function watchKeptPrices(
  context: ProductContext | null,
  productId: string,
  may: { canViewCosts: boolean },
): Promise<() => Promise<KeptPrice[]>> {
  const read = () => (context ? createProductWorkspaceAdapter(context).load(productId).catch(notKnown) : null);
  const before = await read();
  return async () => {
    const now = before && (await read());
    if (!now) return [];
    const { kept, prices, costs } = keptSince(before, now, may);
    const isGoingOn = lastSave.productId === productId && Date.now() - lastSave.at < ONE_TASK_MS;
    const earlier = new Set(isGoingOn ? lastSave.units : []);
    lastSave = { productId, at: Date.now(), units: new Set([...earlier, ...prices, ...costs]) };
    return kept.filter(({ uomId }) => prices.has(uomId) || !earlier.has(uomId));
  };
}

const ONE_TASK_MS = 10 * 60_000;

/** Whoever changes the bottle and then its crate isn't told that the bottle stays. */
let lastSave: { productId: string; at: number; units: ReadonlySet<string> } = {
  productId: '',
  at: 0,
  units: new Set(),
};

const notKnown = (error: unknown) => {
  console.warn('[KeptPrices] What keeps its price is not known', error);
  return null;
};

/** The outlets follow the catalog again. */
export async function giveUpOutletPrices(
  context: ProductContext,
  productId: string,
  kept: readonly KeptPrice[],
): Promise<void> {
  const own = kept.flatMap(({ storeId, uomId }) => (storeId ? [{ storeId, productId, uomId }] : []));
  if (context.kind === 'catalog') await followCatalogPrices(context.merchantId, own);
  else for (const price of own) await clearOutletUnitPrice(price);
}
