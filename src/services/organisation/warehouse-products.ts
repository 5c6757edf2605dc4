import { planProductWindow, productListOffset } from '@/lib/catalog/product-list';
import { catalogsServingWarehouse } from '@/lib/organisation/warehouse-counts';
import { formatGroupedQuantity } from '@/lib/quantities/base';
import {
  listCatalogDetailProducts,
  listMerchantCatalogs,
  listMerchantWarehouses,
  listWarehouseOnHand,
  type MerchantWarehouse,
  type WarehouseOnHandRow,
} from '@/services/catalog/business-api-service';

interface ServingCatalog {
  id: string;
  name: string;
  currencyCode: string | null;
  productCount: number;
  assignedStoreIds: string[];
}

export interface WarehouseStock {
  /** Null when the organisation has no such warehouse. */
  warehouse: MerchantWarehouse | null;
  /** Those that its outlets sell from, and those whose products lie there all the same. */
  catalogs: ServingCatalog[];
  /** Null when it couldn't be read. */
  onHand: ReadonlyMap<string, string> | null;
}

const whereStockIs = (rows: readonly WarehouseOnHandRow[]) =>
  new Set(rows.flatMap(({ catalog_id, quantity_base }) => (quantity_base && catalog_id) || []));

const onHandByProduct = (rows: readonly WarehouseOnHandRow[]): ReadonlyMap<string, string> =>
  new Map(
    rows.map(({ product_id, quantity_base, quantity_base_label: label }) => [
      product_id,
      label ?? formatGroupedQuantity(quantity_base),
    ]),
  );

/** Read once a visit: the whole stock is asked for neither with every page nor with every letter of a search. */
export async function loadWarehouseStock(merchantId: string, warehouseId: string): Promise<WarehouseStock> {
  const [warehouses, catalogs, lying] = await Promise.all([
    listMerchantWarehouses(merchantId),
    listMerchantCatalogs(merchantId),
    listWarehouseOnHand(merchantId, warehouseId).catch(() => null),
  ]);
  const warehouse = warehouses.find(({ id }) => id === warehouseId) ?? null;
  const known = catalogs.map((catalog) => ({
    id: catalog.id,
    name: catalog.name,
    currencyCode: catalog.currency_code,
    productCount: catalog.product_count,
    assignedStoreIds: catalog.assigned_stores.map(({ id }) => id),
  }));
  const storeIds = warehouse?.assigned_stores.map(({ id }) => id) ?? [];
  const serving = catalogsServingWarehouse(storeIds, known);
  const stocked = whereStockIs(lying ?? []);
  return {
    warehouse,
    catalogs: [...serving, ...known.filter((catalog) => !serving.includes(catalog) && stocked.has(catalog.id))],
    onHand: lying && onHandByProduct(lying),
  };
}

export interface WarehouseProductLine {
  id: string;
  name: string;
  sku: string | null;
  priceCents: number | null;
  catalog: ServingCatalog;
}

/** One page of the catalogs' products, one catalog after the other. A product of two catalogs has two lines. */
export async function loadWarehouseProducts(
  merchantId: string,
  catalogs: readonly ServingCatalog[],
  { search, page, size }: { search: string; page: number; size: number },
): Promise<{ lines: WarehouseProductLine[]; total: number }> {
  const counts = search
    ? await Promise.all(
        catalogs.map(async ({ id }) => (await listCatalogDetailProducts(merchantId, id, { search, limit: 1 })).total),
      )
    : catalogs.map(({ productCount }) => productCount);
  const windows = planProductWindow(counts, productListOffset(page, size), size);
  const parts = await Promise.all(
    windows.map(async ({ index, offset, limit }) => {
      const catalog = catalogs[index];
      if (!catalog) return [];
      const { products } = await listCatalogDetailProducts(merchantId, catalog.id, { search, offset, limit });
      return products.map(({ id, name, sku, price_cents }) => ({ id, name, sku, priceCents: price_cents, catalog }));
    }),
  );
  return { lines: parts.flat(), total: counts.reduce((sum, count) => sum + count, 0) };
}
