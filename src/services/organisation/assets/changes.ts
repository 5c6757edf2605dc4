import { apiClient } from '@/services/api';
import {
  archiveMerchantCatalog,
  deleteCatalogProductMaster,
  deleteMerchantSupplier,
  deleteMerchantWarehouse,
  setMerchantWarehouseActive,
} from '@/services/catalog/business-api-service';
import { mirrorProductActive } from '@/services/catalog/product-active';
import type { MerchantAsset, ProductAsset, WarehouseAsset } from './asset';

// What a row of the library can be asked to do. Each answers what was done, in words.

/** What a row's own step is called: a product is only switched off. */
export const removeLabelOf = (asset: MerchantAsset): string =>
  ({
    product: asset.isActive ? 'Deactivate' : 'Activate',
    catalog: 'Archive',
    warehouse: 'Delete',
    supplier: 'Delete',
  })[asset.type];

export async function removeAsset(merchantId: string, asset: MerchantAsset): Promise<string> {
  const { entityId, name } = asset;
  switch (asset.type) {
    case 'product': {
      const isActive = !asset.isActive;
      await apiClient.put(`/products/${encodeURIComponent(entityId)}`, { is_active: isActive });
      // The server has it: what this device couldn't note comes with the next sync.
      await mirrorProductActive(entityId, isActive).catch((error) =>
        console.warn('[AssetHub] Local product status apply failed', error),
      );
      return `Product “${name}” ${isActive ? 'activated' : 'deactivated'}.`;
    }
    case 'catalog':
      await archiveMerchantCatalog(merchantId, entityId);
      return `Catalog “${name}” archived.`;
    case 'warehouse':
      if (asset.deleteBlockReason) throw new Error(asset.deleteBlockReason);
      await deleteMerchantWarehouse(merchantId, entityId);
      return `Warehouse “${name}” deleted.`;
    case 'supplier':
      await deleteMerchantSupplier(merchantId, entityId);
      return `Supplier “${name}” deleted.`;
  }
}

export async function toggleWarehouseAsset(merchantId: string, asset: WarehouseAsset): Promise<string> {
  if (asset.toggleBlockReason) throw new Error(asset.toggleBlockReason);
  await setMerchantWarehouseActive(merchantId, asset.entityId, !asset.isActive);
  return `Warehouse “${asset.name}” ${asset.isActive ? 'disabled' : 'enabled'}.`;
}

/** Takes the product out of every catalog, shop and warehouse. */
export async function retireProductAsset(merchantId: string, { entityId, name }: ProductAsset): Promise<string> {
  await deleteCatalogProductMaster(merchantId, entityId, { confirm_name: name });
  return `Product “${name}” deleted from the catalog.`;
}
