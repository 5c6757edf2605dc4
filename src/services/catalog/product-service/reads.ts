/*
 * Reads an outlet's products for lists, search, the register and a single product. Lists and
 * search take the device's rows first and turn to the server when that read throws or comes back
 * empty; a single product goes the other way, server first. When the server fails and no local
 * copy may stand in, the error is logged and passed on to the caller.
 */
import { ApiError } from '@/lib/api/api-error';
import type { CatalogProduct } from '@/lib/catalog/product';
import { apiClient } from '@/services/api';
import { getProductsLocal, readOutletProducts } from './local-list';
import { enrichLocalSellOptions } from './sell-options';

/** From this device; from the server, without tiers, only when nothing can be read here. */
export async function getProducts(storeId: string): Promise<CatalogProduct[]> {
  try {
    const local = await getProductsLocal(storeId);
    // An empty result counts as nothing read, so an outlet without products asks the server too,
    // and offline gets an error instead of an empty list.
    if (local.length > 0) return local;
    console.log('[productService] No products in local database, trying API...');
  } catch (error) {
    console.warn('[productService] Local database query failed, falling back to API:', error);
  }
  return fetchProducts(storeId);
}

async function fetchProducts(storeId: string): Promise<CatalogProduct[]> {
  try {
    const answer = await apiClient.get<CatalogProduct[] | null>(`/products?store_id=${encodeURIComponent(storeId)}`);
    const sent = Array.isArray(answer) ? answer : [];
    // The flag may come as a number or a boolean, and a missing or null one counts as active: of
    // 1, 0 and undefined, two stay.
    const active = sent.filter(({ is_active }) => is_active !== 0 && is_active !== false);
    if (active.length < sent.length)
      console.log('[productService] Inactive products left out:', sent.length - active.length);
    if (active.length === 0) console.warn('[productService] No products found for store:', storeId);
    return active;
  } catch (error) {
    console.error('[productService] getProducts() FAILED ✗', error, error instanceof ApiError ? error.statusCode : '');
    throw error;
  }
}

/** What the register sells, with sell options and tiers. It never waits for a network. A number gives the first by name, a list those products. */
export async function loadRegisterCatalog(
  storeId: string,
  which?: number | readonly string[],
): Promise<CatalogProduct[]> {
  return enrichLocalSellOptions(storeId, await readOutletProducts(storeId, which));
}

export async function searchProducts(storeId: string, query: string): Promise<CatalogProduct[]> {
  const wanted = query.trim().toLowerCase();
  const products = await getProducts(storeId).catch((error) => {
    console.error('[productService] Failed to search products:', error);
    throw error;
  });
  // Every string includes the empty one, so a blank query keeps each product that has text in any
  // of these fields. Metadata is matched as raw text, key names included, and skipped when it
  // isn't a string.
  return products.filter(({ name, sku, barcode, metadata }) =>
    [name, sku, barcode, metadata].some((text) => typeof text === 'string' && text.toLowerCase().includes(wanted)),
  );
}

/** The server's copy; this device's for a product that the server doesn't know yet. */
export async function getProduct(storeId: string, productId: string): Promise<CatalogProduct> {
  try {
    const product = await apiClient.get<CatalogProduct | null>(`/products/${encodeURIComponent(productId)}`);
    if (!product) throw new Error('Product not found');
    return product;
  } catch (error) {
    console.error('[productService] Failed to get product:', error);
    // Only a 404 opens the way to the local copy. A dropped connection, or the error thrown above
    // for an empty answer, goes straight to the caller.
    const isUnknown = error instanceof ApiError && error.statusCode === 404;
    // With no local rows this asks the server again for the whole list, and a failure there
    // replaces the 404.
    const own = isUnknown ? (await getProducts(storeId)).find(({ id }) => id === productId) : undefined;
    if (!own) throw error;
    return own;
  }
}
