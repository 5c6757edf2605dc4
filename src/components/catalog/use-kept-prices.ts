import { useServerData } from '@/components/data';
import type { ProductContext } from '@/lib/catalog/product-context';
import { recheckKeptPrices } from '@/services/catalog/workspace/kept-prices';
import { OVERVIEW_INVALIDATING_TABLES } from '@/services/catalog/workspace/overview-cache';
import { keptIn, keptListKey, useKeptPricesStore } from '@/stores/kept-prices';

/** What new prices and costs of a product have left at old ones. */
export function useKeptPrices(context: ProductContext | null, productId: string) {
  const key = context && keptListKey(context, productId);
  const kept = useKeptPricesStore(({ lists }) => keptIn(lists, key));
  const list = useKeptPricesStore(({ lists }) => lists.get(key ?? ''));
  useServerData(
    list?.prices.length && !list.isClosed ? `kept-prices:${key}` : null,
    async () => context && recheckKeptPrices(context, productId),
    OVERVIEW_INVALIDATING_TABLES,
  );
  return kept;
}
