import { listMerchantCatalogs } from './business-api-service/catalogs';

// The ways into a merchant's catalogs.

type Id = string | null | undefined;

export const STORE_TILL_CREATE_PRODUCT_HREF = '/product/create';

export const catalogProductsHref = (catalogId?: Id): string =>
  catalogId ? `/merchant/catalogs/${encodeURIComponent(catalogId)}` : '/merchant/catalogs';

/** In place of "merchant-catalog": the catalog is the main one, and nobody's choice. */
export const FROM_MENU = 'menu';

/** The outlet that is named will sell the product. */
export const addProductMasterHref = (catalogId: string, merchantId: string, storeId?: string) => ({
  pathname: STORE_TILL_CREATE_PRODUCT_HREF,
  params: { mode: 'master', catalogId, merchantId, ...(storeId && { storeId }), from: 'merchant-catalog' },
});

export function pickDefaultCatalog<Catalog extends { is_default?: unknown; code?: Id; name?: Id }>(
  catalogs: readonly Catalog[],
): Catalog | null {
  const main = (field: 'code' | 'name') => catalogs.find((catalog) => catalog[field]?.toLowerCase() === 'main');
  return catalogs.find((catalog) => catalog.is_default) ?? main('code') ?? main('name') ?? catalogs[0] ?? null;
}

const catalogsOf = async (merchantId: Id) => (merchantId ? listMerchantCatalogs(merchantId).catch(() => []) : []);

/** Straight into the catalog when there is only one. */
export async function resolveCatalogsEntryHref(merchantId?: Id): Promise<string> {
  const catalogs = await catalogsOf(merchantId);
  return catalogProductsHref(catalogs.length === 1 ? catalogs[0]?.id : null);
}

export async function resolveAddProductMasterHref(merchantId?: Id) {
  const catalog = pickDefaultCatalog(await catalogsOf(merchantId));
  return catalog && merchantId ? addProductMasterHref(catalog.id, merchantId) : catalogProductsHref();
}
