/*
 * Loads and saves a catalog's product straight through the server, with nothing written on this
 * device. Both ways of loading ask for the whole product and map the answer for the screens.
 * Saving renames the fields to the server's keys first, while units go out as one list under the
 * product's path.
 */
import { mapReaderPricing, mapReaderUnits, readWorkspaceProduct } from '@/lib/catalog/workspace/readers';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { getMerchantProduct } from '../business-api-service/product-units';
import { CATEGORY_SERVER_KEYS, type ProductFieldChanges, type ProductWorkspaceAdapter, SERVER_KEYS } from './adapter';

const productPath = (productId: string) => `/products/${encodeURIComponent(productId)}`;

function serverFields({ category, ...fields }: ProductFieldChanges): ServerRow {
  const given: ServerRow = { ...fields, ...category };
  // Undefined means unchanged and is left out, but null goes out and so can clear a field. With
  // `priceCents: 5000` alone the result is `price_cents: 5000`. A field without a key in either
  // map is dropped.
  const pairs = Object.entries({ ...SERVER_KEYS, ...CATEGORY_SERVER_KEYS }).map(([field, key]) => [key, given[field]]);
  return Object.fromEntries(pairs.filter(([, value]) => value !== undefined));
}

export function createCatalogAdapter(catalog: {
  merchantId: string;
  catalogId: string | null;
}): ProductWorkspaceAdapter {
  const fetchProduct = (productId: string) => getMerchantProduct(catalog.merchantId, productId, catalog.catalogId);
  return {
    async load(productId) {
      const answer = await fetchProduct(productId);
      return {
        product: readWorkspaceProduct(answer.product),
        units: mapReaderUnits(answer.units),
        listings: answer.listings ?? [],
        stock: answer.stock ?? [],
        ...mapReaderPricing(answer.pricing),
        permissions: answer.permissions ?? null,
        source: 'catalog',
      };
    },
    async saveProductFields(productId, fields, version) {
      // A version of 0 is sent too; just null and undefined leave it out.
      await apiClient.put(productPath(productId), { ...serverFields(fields), ...(version != null && { version }) });
    },
    loadUnitStack: async (productId) => mapReaderUnits((await fetchProduct(productId)).units),
    async saveUnitStack(productId, stack, baseUomId) {
      const body = { stack, ...(baseUomId && { base_uom_id: baseUomId }) };
      const answer = await apiClient.post<{ success?: boolean } | undefined>(
        `${productPath(productId)}/uom-stack`,
        body,
      );
      // An empty answer counts as saved; a failed request rejects before this.
      return { success: answer?.success !== false };
    },
  };
}
