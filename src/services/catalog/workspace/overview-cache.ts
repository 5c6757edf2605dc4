import type { ProductContext } from '@/lib/catalog/product-context';
import type { ProductWorkspaceData, UnitRules } from '@/lib/catalog/workspace/data';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';

export interface OverviewSnapshot {
  model: ProductWorkspaceData;
  rules: UnitRules | null;
}

export type OverviewVersion = string | number | null | undefined;

export const OVERVIEW_INVALIDATING_TABLES = [
  'store_products',
  'store_product_sell_options',
  'product_uom_stacks',
  'product_price_tiers',
  'products',
];

const MOST_ENTRIES = 60;

/** Least recently used first. */
const entries = new Map<string, { version: string; snapshot: OverviewSnapshot }>();

export const versionKey = (version: OverviewVersion) => String(version ?? '');

export const overviewCacheKey = (context: ProductContext, productId: string) =>
  context.kind === 'catalog'
    ? `catalog:${context.merchantId}:${context.catalogId ?? ''}:${productId}`
    : `store:${context.storeId}:${productId}`;

export function readOverviewCache(key: string, version: OverviewVersion): OverviewSnapshot | null {
  const entry = entries.get(key);
  if (entry?.version !== versionKey(version)) return null;
  writeOverviewCache(key, version, entry.snapshot);
  return entry.snapshot;
}

export function writeOverviewCache(key: string, version: OverviewVersion, snapshot: OverviewSnapshot): void {
  entries.delete(key);
  entries.set(key, { version: versionKey(version), snapshot });
  for (const oldest of [...entries.keys()].slice(0, -MOST_ENTRIES)) entries.delete(oldest);
}

/** Without a key, all of it. */
export function invalidateOverviewCache(key?: string): void {
  if (key === undefined) entries.clear();
  else entries.delete(key);
}

/** Tells whether the event concerns overviews at all. */
export function invalidateOverviewCacheForEvent(event: {
  tables: readonly string[];
  productIds?: readonly string[];
}): boolean {
  if (!event.tables.some((table) => OVERVIEW_INVALIDATING_TABLES.includes(table))) return false;
  const ids = event.productIds ?? [];
  for (const key of entries.keys()) {
    if (ids.length === 0 || ids.some((id) => key.endsWith(`:${id}`))) entries.delete(key);
  }
  return true;
}

// Also while no overview is on a screen. And a catalog's entry holds the permissions of whoever loaded it.
localDataEvents.subscribe(invalidateOverviewCacheForEvent);
useAuthStore.subscribe((auth, before) => {
  if (auth.user?.id !== before.user?.id) entries.clear();
});
