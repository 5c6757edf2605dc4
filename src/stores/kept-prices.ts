import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import type { ProductContext } from '@/lib/catalog/product-context';
import { type ChangedUnits, isAmong, type KeptPrice, type PricedUnit, whatStays } from '@/lib/catalog/what-stays';
import { groupBy } from '@/lib/values/group-by';
import { isRecord } from '@/lib/values/guards';
import { storedPreferences } from '@/lib/values/stored-preferences';
import { useAuthStore } from './auth-store';

interface KeptList {
  prices: readonly KeptPrice[];
  /** By the person, until the next new price. */
  isClosed: boolean;
  /** From before a restart, or another page: a page of the product reads first whether they are still so. */
  isUnread?: boolean;
  /** When somebody last changed a price or cost. */
  changedAt?: number;
}

type KeptLists = ReadonlyMap<string, KeptList>;

const MOST_STORED = 500;
/** Whoever changes the prices of a product one after the other has done so by then. */
const ROUND_MS = 24 * 60 * 60_000;
/** Goes with the device's data: it holds costs. */
const storedFor = (userId = '') => `pos:kept-prices:${userId}`;

/** What new prices and costs have left at old ones, by product, for as long as it is true. Each person has their own. */
export const useKeptPricesStore = create<{ lists: KeptLists }>()(
  persist((): { lists: KeptLists } => ({ lists: new Map() }), {
    name: storedFor(useAuthStore.getState().user?.id),
    storage: storedPreferences(),
    partialize: ({ lists }) => ({
      lists: [...lists]
        .filter(([, { prices }]) => prices.length > 0)
        .slice(-MOST_STORED)
        .map(([key, list]) => [key, { ...list, isUnread: true }]),
    }),
    merge: (stored) => ({ lists: new Map(isRecord(stored) && Array.isArray(stored.lists) ? stored.lists : []) }),
  }),
);

/** An outlet charges other prices than the catalog. */
export const keptListKey = (context: ProductContext, productId: string): string =>
  `${context.kind === 'store' ? context.storeId : 'catalog'}:${productId}`;

const NONE: readonly KeptPrice[] = [];

export function keptIn(lists: KeptLists, key: string | null): readonly KeptPrice[] {
  const list = lists.get(key ?? '');
  return list && !list.isClosed && !list.isUnread ? list.prices : NONE;
}

function earlierIn(lists: KeptLists, key: string): readonly KeptPrice[] {
  const { prices = NONE, changedAt = 0 } = lists.get(key) ?? {};
  return Date.now() - changedAt < ROUND_MS ? prices : prices.map((price) => ({ ...price, isPast: true }));
}

/** Before a save. An outlet goes on where the catalog's page has stopped. */
export function knownAsOld(key: string, productId: string): readonly KeptPrice[] {
  const { lists } = useKeptPricesStore.getState();
  return [key, `catalog:${productId}`].flatMap((each) => earlierIn(lists, each));
}

const change = (news: readonly (readonly [string, KeptList])[]) =>
  useKeptPricesStore.setState(({ lists }) => ({ lists: new Map([...lists, ...news]) }));

interface ProductPrices {
  key: string;
  units: readonly PricedUnit[];
  changed: ChangedUnits;
  /** What stayed before the save, where a reading may have come in between. */
  earlier?: readonly KeptPrice[];
}

/** Of each product the prices as they are, and whose are new. */
export function notePrices(products: readonly ProductPrices[]): void {
  const { lists } = useKeptPricesStore.getState();
  change(
    products.map(({ key, units, changed, earlier = earlierIn(lists, key) }) => {
      const { isClosed = false, changedAt } = lists.get(key) ?? {};
      const isNews = changed.prices.size + changed.costs.size > 0;
      const prices = whatStays(units, changed, earlier);
      return [key, { prices, isClosed: isClosed && !isNews, changedAt: isNews ? Date.now() : changedAt }];
    }),
  );
}

/** Costs that a delivery came with others than, found still so by the product's pages before these name them. */
export function noteKeptCosts(storeId: string, costs: readonly (KeptPrice & { productId: string })[]): void {
  const { lists } = useKeptPricesStore.getState();
  const news = [...groupBy(costs, ({ productId }) => productId)].flatMap(([id, kept]) =>
    [keptListKey({ kind: 'store', storeId, merchantId: null }, id), `catalog:${id}`].map((key) => {
      const before = (lists.get(key)?.prices ?? NONE).filter((price) => !isAmong(kept, price));
      const prices = [...before, ...kept.map((cost) => ({ ...cost, isPast: true }))];
      return [key, { ...lists.get(key), prices, isClosed: false, isUnread: true }] as const;
    }),
  );
  change(news);
}

export function closeKeptList(key: string): void {
  const list = useKeptPricesStore.getState().lists.get(key);
  if (list) change([[key, { ...list, isClosed: true }]]);
}

/** These outlets follow the catalog again. */
export function dropKeptPrices(products: readonly { key: string; kept: readonly KeptPrice[] }[]): void {
  const { lists } = useKeptPricesStore.getState();
  change(
    products.flatMap(({ key, kept }) => {
      const list = lists.get(key);
      return list ? [[key, { ...list, prices: list.prices.filter((price) => !isAmong(kept, price)) }] as const] : [];
    }),
  );
}

useAuthStore.subscribe((auth, before) => {
  if (auth.user?.id === before.user?.id) return;
  const { persist: stored } = useKeptPricesStore;
  stored.setOptions({ name: storedFor(auth.user?.id) });
  void stored.rehydrate();
});
