import { belowCostText } from '@/lib/catalog/following-costs';
import type { ProductContext } from '@/lib/catalog/product-context';
import { type KeptPrice, keptText, whatStays } from '@/lib/catalog/what-stays';
import { buildPriceSources, isForEverySale } from '@/lib/catalog/workspace/price-sources';
import { pricesSince } from '@/lib/catalog/workspace/prices-since';
import { formatCurrency } from '@/lib/money';
import { dropKeptPrices, keptIn, keptListKey, knownAsOld, notePrices, useKeptPricesStore } from '@/stores/kept-prices';
import { followCatalogPrices } from '../business-api-service/price-update';
import { clearOutletUnitPrice } from '../outlet-price';
import { createProductWorkspaceAdapter } from '.';

/**
 * Asked before a save; what it gives notes afterwards which prices and costs the save has left as they were, and tells all
 * that are. The save counts, whatever becomes of these readings.
 */
export async function watchKeptPrices(
  context: ProductContext | null,
  productId: string,
): Promise<() => Promise<readonly KeptPrice[]>> {
  if (!context) return async () => [];
  const key = keptListKey(context, productId);
  const read = () => createProductWorkspaceAdapter(context).load(productId).catch(notKnown);
  const before = await read();
  const earlier = knownAsOld(key, productId);
  return async () => {
    const now = before && (await read());
    if (now) notePrices([{ key, earlier, ...pricesSince(before, now) }]);
    return keptIn(useKeptPricesStore.getState().lists, key);
  };
}

/** Asked before single outlets get prices of their own; what it gives says what else each of them sells as before. */
export async function watchOutlets(merchantId: string, productId: string): Promise<() => Promise<string[]>> {
  const catalog = createProductWorkspaceAdapter({ kind: 'catalog', merchantId, catalogId: null });
  const before = await catalog.load(productId).catch(notKnown);
  return async () => {
    const now = before && (await catalog.load(productId).catch(notKnown));
    if (!now) return [];
    return now.listings.flatMap(({ store_id, store_name, currency_code }) => {
      const { units, changed } = pricesSince(before, now, store_id);
      const money = (cents: number) => formatCurrency(cents, currency_code);
      const charged = buildPriceSources(now, { storeId: store_id }).filter(isForEverySale);
      const losses = units.flatMap(({ uomId, name, costCents = null }) => {
        const paid = changed.prices.has(uomId) && charged.find((price) => price.uomId === uomId);
        return (paid && belowCostText(name, paid.priceCents, costCents, money)) || [];
      });
      const text = [...losses, keptText(whatStays(units, changed), money)].filter(Boolean).join(' ');
      return text ? `${store_name}: ${text}` : [];
    });
  };
}

const notKnown = (error: unknown) => {
  console.warn('[KeptPrices] What keeps its price is not known', error);
  return null;
};

/** What has been changed elsewhere is no longer said. */
export async function recheckKeptPrices(context: ProductContext, productId: string): Promise<void> {
  const now = await createProductWorkspaceAdapter(context).load(productId);
  notePrices([{ key: keptListKey(context, productId), ...pricesSince(now, now) }]);
}

/** The outlets follow the catalog again. */
export async function giveUpOutletPrices(
  context: ProductContext,
  productId: string,
  kept: readonly KeptPrice[],
): Promise<void> {
  const given = kept.filter(({ storeId }) => storeId);
  const own = given.flatMap(({ storeId, uomId }) => (storeId ? [{ storeId, productId, uomId }] : []));
  if (context.kind === 'catalog') await followCatalogPrices(context.merchantId, own);
  else for (const price of own) await clearOutletUnitPrice(price);
  dropKeptPrices([{ key: keptListKey(context, productId), kept: given }]);
}
