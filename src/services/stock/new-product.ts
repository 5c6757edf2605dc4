import { withLocalDb } from '@/db';
import type { CreateProductInput, NewProduct } from '@/lib/catalog/new-product';
import { assertCanAddPersonalProduct } from '@/services/access/auth/identity';
import { createProductWith } from '@/services/catalog/product-service/create';
import { useAuthStore } from '@/stores/auth-store';
import { recordInventoryAdjustment } from './movements';

/** A new product with its listings, its units and its opening stock, all in one transaction and without a network. */
export async function createProduct(input: CreateProductInput): Promise<NewProduct> {
  await refuseBeyondPersonalLimit(input);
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

/** Only for a personal account is the server asked. Samples don't count. */
async function refuseBeyondPersonalLimit({ storeId }: CreateProductInput): Promise<void> {
  if (useAuthStore.getState().user?.account_kind !== 'personal') return;
  const own = await withLocalDb((db) =>
    db.getFirstAsync<{ count: number }>(
      'SELECT COUNT(*) AS count FROM products WHERE store_id = ? AND deleted_at IS NULL AND is_demo IS NOT 1',
      [storeId],
    ),
  );
  const answer = await assertCanAddPersonalProduct(own?.count ?? 0);
  if (!answer.ok) throw new Error(answer.message);
}
