import type { CreateProductInput, NewProduct } from '@/lib/catalog/new-product';
import { createProductWith } from '@/services/catalog/product-service/create';
import { useAuthStore } from '@/stores/auth-store';
import { recordInventoryAdjustment } from './movements';

/** A new product with its listings, its units and its opening stock, all in one transaction and without a network. */
export function createProduct(input: CreateProductInput): Promise<NewProduct> {
  return createProductWith(input, (write, product) =>
    recordInventoryAdjustment(
      {
        storeId: product.store_id,
        productId: product.id,
        delta: product.stock_quantity,
        adjustmentType: 'received',
        reason: 'Opening stock',
        referenceType: 'opening',
        referenceId: product.id,
        adjustedBy: useAuthStore.getState().user?.id,
      },
      write,
    ),
  );
}
