import type { ProductRow } from '@/db/schema/rows';
import type { ProductWorkspaceData, WorkspaceUnit } from '@/lib/catalog/workspace/data';
import { readWorkspaceProduct } from '@/lib/catalog/workspace/readers';
import { getProductById } from '../product-service/local-list';
import { updateProduct } from '../product-service/update';
import { getProductUomStack, saveProductUomStack } from '../units/unit-stacks';
import type { ProductWorkspaceAdapter } from './adapter';
import { loadStoreOutletData } from './outlet-data';

const PRODUCT_NOT_FOUND = 'Product not found';

interface Outlet {
  storeId: string;
  merchantId: string | null;
}

export async function workspaceDataAt(
  { storeId, merchantId }: Outlet,
  row: ProductRow & { stock_quantity: number },
  units: WorkspaceUnit[],
): Promise<ProductWorkspaceData> {
  return {
    product: readWorkspaceProduct({ ...row, merchant_id: row.merchant_id ?? merchantId }),
    units,
    ...(await loadStoreOutletData({ storeId, productId: row.id, units, baseUomId: row.base_uom_id })),
    stock: [{ store_id: storeId, quantity: row.stock_quantity }],
    permissions: null,
    source: 'store',
  };
}

export function createStoreAdapter(outlet: Outlet): ProductWorkspaceAdapter {
  return {
    async load(productId) {
      const row = await getProductById(productId, outlet.storeId);
      if (!row) throw new Error(PRODUCT_NOT_FOUND);
      return workspaceDataAt(outlet, row, await getProductUomStack(productId));
    },
    async saveProductFields(id, fields) {
      if (!(await updateProduct(id, fields))) throw new Error(PRODUCT_NOT_FOUND);
    },
    loadUnitStack: getProductUomStack,
    async saveUnitStack(productId, stack, baseUomId) {
      return { success: (await saveProductUomStack(productId, stack, baseUomId)).success !== false };
    },
  };
}
