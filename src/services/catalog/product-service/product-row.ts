import { type LocalDb, type ReadDb, type SqlValue, withLocalDb } from '@/db';
import type { ProductRow } from '@/db/schema/rows';
import {
  buildProductSyncPayload,
  layOverProduct,
  type ProductPayload,
  productUpdatePayload,
  withChangedFields,
} from '@/lib/catalog/product-payload';
import type { LocalWrite } from '@/services/local-write';
import { useAuthStore } from '@/stores/auth-store';
import { takeRefusedCreate } from './refused-create';

export function readProductRow(db: ReadDb, productId: string): Promise<ProductRow | null> {
  return db.getFirstAsync<ProductRow>('SELECT * FROM products WHERE id = ?', [productId]);
}

/** Sets the columns that have a value, null included. The version stays the one last seen: the server compares it. */
export async function setProductColumns(
  db: LocalDb,
  productId: string,
  columns: Partial<Record<keyof ProductRow, SqlValue | undefined>> & { updated_at: string },
): Promise<void> {
  const given = Object.entries(columns).filter(([, value]) => value !== undefined);
  await db.runAsync(`UPDATE products SET ${given.map(([name]) => `${name} = ?`).join(', ')} WHERE id = ?`, [
    ...given.map(([, value]) => value ?? null),
    productId,
  ]);
}

/**
 * Queues what leads from one row to the other, in the name of the open outlet. The outbox sends only that outlet's
 * changes: under the name of the product's home, it would wait until somebody opens that outlet on this device.
 */
export async function queueProductUpdate(
  { db, enqueue }: LocalWrite,
  before: ProductRow,
  after: ProductRow,
  { leaveOut }: { leaveOut?: keyof ProductRow } = {},
): Promise<void> {
  const update = productUpdatePayload(before, after);
  if (!update) return;
  const outlet = useAuthStore.getState().selectedStore?.id ?? after.store_id;
  const payload = { ...update, store_id: outlet, tenant_id: outlet, ...(leaveOut && { [leaveOut]: undefined }) };
  const queue = (operation: 'create' | 'update', sent: ProductPayload) =>
    enqueue({ entityType: 'products', entityId: after.id, operation, payload: sent });

  // The server has no such product yet. It may take it now, under the barcode that was free.
  const refused = await takeRefusedCreate(db, after.id);
  const changes = update.changed_fields.map((name) => [name, update[name]]);
  if (refused) await queue('create', { ...refused, ...Object.fromEntries(changes) });
  else await queue('update', payload);
}

async function readProductPayload(productId: string): Promise<ProductPayload | null> {
  const row = await withLocalDb((db) => readProductRow(db, productId));
  return row && buildProductSyncPayload(row);
}

/** A queued change with every field that the server asks for. */
export async function hydrateProductSyncQueuePayload(
  productId: string,
  queued: ProductPayload,
): Promise<ProductPayload> {
  const base = await readProductPayload(productId);
  return base ? layOverProduct(base, queued) : queued;
}

/** The same for an update, which must also name what it changes. Null when there is nothing to send. */
export async function repairProductPushPayload(
  productId: string,
  queued: ProductPayload,
): Promise<ProductPayload | null> {
  const base = await readProductPayload(productId);
  return withChangedFields(base ?? {}, base ? layOverProduct(base, queued) : queued);
}
