/*
 * Reads a merchant's catalogs, warehouses, suppliers and one page of products, and turns them into
 * rows of a common shape. Products are searched and paged by the service; the other lists are read
 * whole and filtered here. Counts, totals and a shared reload are returned beside the rows.
 */
import { type ServerData, useServerData } from '@/components/data';
import { productListOffset } from '@/lib/catalog/product-list';
import { textSearch } from '@/lib/values/fold';
import {
  getMerchantCatalog,
  listMerchantCatalogs,
  listMerchantSuppliers,
  listMerchantWarehouses,
} from '@/services/catalog/business-api-service';
import {
  catalogToAsset,
  type MerchantAsset,
  productToAsset,
  supplierToAsset,
  warehousesToAssets,
} from '@/services/organisation/assets';
import { useLastData } from '../product-pages';

export type AssetKind = MerchantAsset['type'];

export interface ProductQuery {
  /** "all", "none" for products without a catalog, or a catalog's id. */
  catalogId: string;
  search: string;
  page: number;
  size: number;
}

/**
 * Searches name, code and facts as one text; the line breaks keep the end of one from running into
 * the start of the next.
 */
const matches = ({ name, code, facts }: MerchantAsset, search: string) =>
  textSearch(search)([name, code, ...facts].join('\n'));

/** Each list by itself: one that can't be read leaves the others standing. */
export function useAssets(merchantId: string, { catalogId, search, page, size }: ProductQuery) {
  const catalogs = useServerData(`assets:catalogs:${merchantId}`, () => listMerchantCatalogs(merchantId));
  const warehouses = useServerData(`assets:warehouses:${merchantId}`, () => listMerchantWarehouses(merchantId));
  const suppliers = useServerData(`assets:suppliers:${merchantId}`, () => listMerchantSuppliers(merchantId));
  // Only the total of products without a catalog is used, so one product is enough to ask for.
  const loose = useServerData(`assets:loose:${merchantId}`, () =>
    getMerchantCatalog(merchantId, { catalogId: 'none', limit: 1 }),
  );
  // The key holds everything the request depends on, so another page or search is a reading of its
  // own. The search stands last because it is free text and may itself contain a colon.
  const products = useServerData(`assets:products:${[merchantId, catalogId, size, page, search].join(':')}`, () =>
    getMerchantCatalog(merchantId, {
      catalogId: catalogId === 'all' ? null : catalogId,
      search,
      limit: size,
      offset: productListOffset(page, size),
    }),
  );
  // Rows and productTotal come from this, while freshTotal is taken straight from the current
  // reading.
  const shown = useLastData(products.data);
  const found = <Asset extends MerchantAsset>(assets: Asset[]) => assets.filter((asset) => matches(asset, search));
  const readings: Record<AssetKind, ServerData<unknown>> = {
    catalog: catalogs,
    warehouse: warehouses,
    supplier: suppliers,
    product: products,
  };

  // The counts ignore the search. Catalogs of 12 and 30 products with 3 loose ones give 45; until
  // the catalogs are read the product count is undefined, and loose products not yet read add 0.
  return {
    readings,
    /** Null until they are read. */
    catalogs: catalogs.data ?? null,
    suppliers: suppliers.data,
    hasLooseProducts: (loose.data?.total ?? 0) > 0,
    rows: {
      product: (shown?.products ?? []).map((product) =>
        productToAsset(product, {
          merchantId,
          catalog: catalogs.data?.find(({ id }) => id === product.catalog_id),
        }),
      ),
      catalog: found((catalogs.data ?? []).map(catalogToAsset)),
      warehouse: found(warehousesToAssets(warehouses.data ?? [])),
      supplier: found((suppliers.data ?? []).map(supplierToAsset)),
    } satisfies Record<AssetKind, MerchantAsset[]>,
    counts: {
      product: catalogs.data?.reduce((sum, { product_count }) => sum + product_count, loose.data?.total ?? 0),
      catalog: catalogs.data?.length,
      warehouse: warehouses.data?.length,
      supplier: suppliers.data?.length,
    },
    productTotal: shown?.total ?? 0,
    /** Of the page that is asked for, once it is there. */
    freshTotal: products.data?.total,
    reload: () => {
      // The loose reading isn't among the readings, as it is no kind of row, and has to be added
      // here or its count would stay old.
      for (const reading of [...Object.values(readings), loose]) reading.retry();
    },
  };
}

export type Assets = ReturnType<typeof useAssets>;
