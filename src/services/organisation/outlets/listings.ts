import { throwIfAborted } from '@/lib/async/abort';
import { fetchOutletCatalogListings, patchOutletCatalogListings } from '@/services/catalog/business-api-service';

/** Of the list as it is drawn, and of a change to all of it. */
export const LISTING_PAGE_SIZE = 500;

interface ListingFilter {
  search?: string;
  shelf_label_id?: string | null;
}

export interface ListingChange {
  merchantId: string;
  storeId: string;
  filter: ListingFilter;
  isListed: boolean;
  onProgress?: (done: number, total: number) => void;
  signal?: AbortSignal;
}

/**
 * Turns every product that matches on or off, also those that aren't on the screen, and gives their ids. What was sent
 * before a failure stays changed. The tills hear of each batch by itself, so none of them takes up thousands at once.
 */
export async function changeAllListings(change: ListingChange): Promise<string[]> {
  const { merchantId, storeId, isListed, onProgress, signal } = change;
  const ids = await matchingProducts(change);
  for (let start = 0; start < ids.length; start += LISTING_PAGE_SIZE) {
    throwIfAborted(signal);
    onProgress?.(start, ids.length);
    const product_ids = ids.slice(start, start + LISTING_PAGE_SIZE);
    await patchOutletCatalogListings(merchantId, storeId, { product_ids, is_listed: isListed });
  }
  return ids;
}

async function matchingProducts({ merchantId, storeId, filter, signal }: ListingChange): Promise<string[]> {
  const ids: string[] = [];
  for (;;) {
    throwIfAborted(signal);
    const page = { ...filter, limit: LISTING_PAGE_SIZE, offset: ids.length };
    const { products, total } = await fetchOutletCatalogListings(merchantId, storeId, page);
    ids.push(...products.map(({ product_id }) => product_id));
    if (products.length === 0 || ids.length >= total) return ids;
  }
}
