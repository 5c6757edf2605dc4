import { formatCatalogProductCount } from './product-counts';

interface CountedCatalog {
  /** The outlets that sell from it. */
  assignedStoreIds: readonly string[];
  /** Null when it couldn't be counted. */
  productCount: number | null | undefined;
}

/** Those that an outlet sells from which the warehouse serves. */
export const catalogsServingWarehouse = <Catalog extends Pick<CountedCatalog, 'assignedStoreIds'>>(
  storeIds: readonly string[],
  catalogs: readonly Catalog[],
): Catalog[] => catalogs.filter(({ assignedStoreIds }) => assignedStoreIds.some((id) => storeIds.includes(id)));

/** What a warehouse may hold: the products of the catalogs of the outlets it serves. Null when one isn't counted. */
export function warehouseCatalogProductCount(
  storeIds: readonly string[],
  catalogs: readonly CountedCatalog[],
): number | null {
  const counts = catalogsServingWarehouse(storeIds, catalogs).map(({ productCount }) => productCount);
  if (!counts.every((count): count is number => Number.isFinite(count))) return null;
  return counts.reduce((sum, count) => sum + Math.max(0, Math.trunc(count)), 0);
}

export function warehouseOutletRowHint({
  code,
  isDefault,
  productCount,
  counting,
}: {
  code?: string | null;
  isDefault?: boolean;
  productCount?: number | null;
  counting?: boolean;
}): string {
  const products = productCount == null ? 'Products unavailable' : formatCatalogProductCount(productCount);
  return [
    code && code !== '—' ? code : null,
    isDefault ? 'Default warehouse' : null,
    counting ? 'Counting products' : products,
  ]
    .filter(Boolean)
    .join(' · ');
}
