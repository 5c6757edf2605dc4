/*
 * Reads one rep's van stock and reduces it to a place and two counts, which useOwnVan offers to
 * components under a key made of store and user. An empty user id gives a null key.
 */
import { useLocalData } from '@/components/data/use-local-data';
import { vanStockUnitCount } from '@/lib/field/van-inventory';
import { loadVanStock } from '@/services/stock/vans/van-stock';

export interface OwnVan {
  /** Null without one. */
  placeId: string | null;
  products: number;
  units: number;
}

async function readVan(storeId: string, userId: string): Promise<OwnVan> {
  const { van, lines } = await loadVanStock({ storeId, userId, seesAll: false, chosenId: null });
  // Lines at zero or below are dropped before both counts: quantities 5, 0 and -2 give one
  // product, and the units are counted from that line alone.
  const held = lines.filter((line) => line.quantity_base > 0);
  return { placeId: van?.id ?? null, products: held.length, units: vanStockUnitCount(held) };
}

/** What the rep carries. */
export const useOwnVan = (storeId: string, userId: string) =>
  useLocalData(userId ? `own-van:${storeId}:${userId}` : null, ['inventory_locations', 'inventory_balances'], () =>
    readVan(storeId, userId),
  );
