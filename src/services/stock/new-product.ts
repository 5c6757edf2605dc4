import { withLocalDb } from '@/db';
import type { CreateProductInput, NewProduct } from '@/lib/catalog/new-product';
import { assertCanAddPersonalProduct, PhotoIdNeededError } from '@/services/access/auth/identity';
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

/** Only for a personal account is the server asked, and at its own outlet alone. Samples don't count. */
async function refuseBeyondPersonalLimit({ storeId }: CreateProductInput): Promise<void> {
  const { user } = useAuthStore.getState();
  if (user?.account_kind !== 'personal') return;
  const own = await withLocalDb((db) =>
    db.getFirstAsync<{ count: number }>(
      `SELECT COUNT(*) AS count FROM products JOIN stores ON stores.id = products.store_id AND stores.owner_id = ?
       WHERE products.store_id = ? AND products.deleted_at IS NULL AND products.is_demo IS NOT 1`,
      [user.id, storeId],
    ),
  );
  if (!own?.count) return;
  const answer = await assertCanAddPersonalProduct(own.count);
  if (!answer.ok) throw new PhotoIdNeededError(answer.message);
}
