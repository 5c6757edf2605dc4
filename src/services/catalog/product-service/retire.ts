import { type ReadDb, withLocalDb } from '@/db';
import { markStockReloadOwed } from '@/db/stock';
import { serverOrDevice } from '@/lib/async/server-or-device';
import { nowIso } from '@/lib/dates/time';
import { effectiveCan, type PermissionGrant } from '@/lib/permissions/grant';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { type ApiRequestOptions, apiClient, ofOutlet } from '@/services/api';
import { writeLocally } from '@/services/local-write';
import { RETIRED_PRODUCT_TABLES, writeRetiredCatalogProductLocal } from '../retired-products';
import { dropUnsentPartsOf, takeRefusedCreate } from './refused-create';

export const NO_DELETE_RIGHT = 'You do not have permission to delete products.';

const CLOSED_ORDER_STATUSES = ['completed', 'delivered', 'cancelled', 'canceled', 'refunded', 'rejected', 'failed'];

export interface ProductDeleteImpact {
  salesCount: number;
  /** Wherever it lies, in base units. */
  stockQuantity: number;
  openOrdersCount: number;
  /** The outlets that sell it, by name. Only the server knows them. */
  sellers?: readonly string[];
  /** Why this person can't delete it. */
  refusal?: string | null;
  /** The server couldn't be asked: other outlets may have more. */
  isOfThisDevice?: boolean;
}

export const canDeleteProducts = (role: string | null, grantCache?: PermissionGrant | null): boolean =>
  effectiveCan(grantCache ?? null, role, 'products', 'delete');

const plain = (name: string) => name.trim().replace(/\s+/g, ' ').toLowerCase();

export const deleteNameMatches = (productName: string, typed: string): boolean =>
  plain(productName) !== '' && plain(productName) === plain(typed);

async function count(db: ReadDb, sql: string, binds: string[]): Promise<number> {
  return (await db.getFirstAsync<{ n: number }>(sql, binds).catch(() => null))?.n ?? 0;
}

/**
 * Over all outlets and places, as only the server knows them. Without its answer it is what this device has, which is one
 * outlet's sales; `later` gets the server's after all.
 */
export const getProductDeleteImpact = (
  productId: string,
  storeId: string | undefined,
  later?: (impact: ProductDeleteImpact) => void,
  options?: ApiRequestOptions,
): Promise<ProductDeleteImpact> =>
  serverOrDevice(
    apiClient.get<ProductDeleteImpact>(
      `/products/${encodeURIComponent(productId)}/delete-impact`,
      ofOutlet(storeId),
      options,
    ),
    () => readImpactHere(productId),
    later,
  );

const readImpactHere = (productId: string): Promise<ProductDeleteImpact> =>
  withLocalDb(async (db) => ({
    isOfThisDevice: true,
    // A sale at the till stands in both tables.
    salesCount: Math.max(
      await count(db, 'SELECT COUNT(DISTINCT sale_id) AS n FROM sale_items WHERE product_id = ?', [productId]),
      await count(db, 'SELECT COUNT(DISTINCT transaction_id) AS n FROM transaction_items WHERE product_id = ?', [
        productId,
      ]),
    ),
    stockQuantity: roundBaseQuantity(
      await count(db, 'SELECT TOTAL(quantity_base) AS n FROM inventory_balances WHERE product_id = ?', [productId]),
    ),
    openOrdersCount: await count(
      db,
      `SELECT COUNT(*) AS n FROM (
         SELECT o.id FROM order_items oi JOIN orders o ON o.id = oi.order_id
         WHERE oi.product_id = ?1 AND o.deleted_at IS NULL
           AND LOWER(COALESCE(o.status, 'pending')) NOT IN (SELECT value FROM json_each(?2))
         UNION SELECT s.id FROM sale_items si JOIN sales s ON s.id = si.sale_id
         WHERE si.product_id = ?1 AND s.deleted_at IS NULL AND s.lifecycle_status = 'open')`,
      [productId, JSON.stringify(CLOSED_ORDER_STATUSES)],
    ),
  }));

/** Takes the product off every till for good. Past sales keep its name. */
export async function deleteProductPermanently(input: {
  productId: string;
  storeId: string | null;
  role: string | null;
  grantCache?: PermissionGrant | null;
}): Promise<void> {
  const { productId: id, storeId: store_id } = input;
  if (!canDeleteProducts(input.role, input.grantCache)) throw new Error(NO_DELETE_RIGHT);
  await writeLocally({ reason: 'product-deleted', tables: RETIRED_PRODUCT_TABLES }, async ({ db, enqueue }) => {
    const deleted_at = nowIso();
    await writeRetiredCatalogProductLocal(db, id, deleted_at);
    if (await takeRefusedCreate(db, id)) {
      await dropUnsentPartsOf(db, id);
      // Its sales have been taken all the same.
      if (store_id) await markStockReloadOwed(db, store_id);
    }
    await enqueue({ entityType: 'products', entityId: id, operation: 'delete', payload: { id, store_id, deleted_at } });
  });
}
