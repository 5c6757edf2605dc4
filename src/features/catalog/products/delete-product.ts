import { deleteCatalogProductMaster } from '@/services/catalog/business-api-service';
import { applyRetiredCatalogProductLocally } from '@/services/sync/sync-apply/retired-products';

/** Takes a product out of every catalog, outlet and warehouse. Only the server can refuse it. */
export async function deleteProduct(merchantId: string, productId: string, typedName: string): Promise<void> {
  await deleteCatalogProductMaster(merchantId, productId, { confirm_name: typedName.trim() });
  await applyRetiredCatalogProductLocally(productId, 'local-write', 'product:retire').catch((error) =>
    console.warn('[MerchantProducts] Local retire apply failed', error),
  );
  // What comes by the sync needn't keep the person waiting.
  import('@/services/local-write')
    .then(({ triggerForegroundSync }) => triggerForegroundSync())
    .catch((error) => console.warn('[MerchantProducts] Foreground sync after retire failed', error));
}
