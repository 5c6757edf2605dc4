import { API_BASE_URL } from '@/constants/api';
import { withLocalDb } from '@/db';
import { isCatalogListingMode, LEGACY_SELLABLE_SQL, SELLABLE_LISTING_SQL } from '@/db/catalog-listings';
import { isRemoteImageAddress, withServerHost } from '@/lib/catalog/product-images';
import { imageFolder } from '@/platform/files/image-folder';
import { ensureCachedImage, resolveCachedImageUri } from './cache';
import { listVisibleImages } from './download-queue';

const MOST_LISTED = 160;
/** Mobile data is paid for: the rest of the catalogue comes as it is shown. */
const PREFETCH_CAP = 120;

let running: Promise<number> | null = null;

/** Starts the downloads of the outlet's first thumbnails that aren't here yet, and tells how many. */
export function prefetchStoreProductThumbnails(storeId: string | null | undefined): Promise<number> {
  if (!storeId || !imageFolder) return Promise.resolve(0);
  running ??= startDownloads(storeId).finally(() => {
    running = null;
  });
  return running;
}

async function startDownloads(storeId: string): Promise<number> {
  try {
    const addresses = orderImageUrlsForPrefetch(await listOutletListingImageUrls(storeId), listVisibleImages());
    let count = 0;
    for (const address of addresses.slice(0, PREFETCH_CAP)) {
      if (await resolveCachedImageUri(address)) continue;
      void ensureCachedImage(address);
      count += 1;
    }
    if (count > 0) {
      console.info(`[productImageService] Scheduled ${count} product thumbnail downloads for store ${storeId}`);
    }
    return count;
  } catch (error) {
    console.warn('[productImageService] prefetchStoreProductThumbnails failed:', error);
    return 0;
  }
}

/** One address for each product that the outlet sells, by the products' names. */
async function listOutletListingImageUrls(storeId: string): Promise<string[]> {
  const rows = await withLocalDb(async (db) => {
    const sold = (await isCatalogListingMode(db, storeId))
      ? `store_products sp JOIN products p ON p.id = sp.product_id WHERE ${SELLABLE_LISTING_SQL}`
      : `products p WHERE ${LEGACY_SELLABLE_SQL}`;
    return db.getAllAsync<{ address: string }>(
      `SELECT COALESCE(NULLIF(TRIM(p.image_thumbnail_url), ''), TRIM(p.image_url)) AS address
       FROM ${sold} AND address <> '' ORDER BY p.name LIMIT ${MOST_LISTED}`,
      [storeId],
    );
  });
  return rows.map(({ address }) => withServerHost(address, API_BASE_URL)).filter(isRemoteImageAddress);
}

/** What is on the screen comes first, and of that what isn't listed, the last shown foremost. */
function orderImageUrlsForPrefetch(listed: readonly string[], visible: readonly string[]): string[] {
  const shown = visible.filter(isRemoteImageAddress);
  const unlisted = shown.filter((address) => !listed.includes(address)).reverse();
  return [...new Set([...unlisted, ...listed.filter((address) => shown.includes(address)), ...listed])];
}
