import { type ReadDb, withLocalDb } from '@/db';
import { SCHEMA_TABLES } from '@/db/schema/columns';
import { secureStorage } from '@/lib/access/secure-storage';
import { normalizeId } from '@/lib/ids/normalize-id';
import { getSessionTokenStoreId } from '@/lib/session/session-token';
import { queueRecordId } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { type OwnedRow, queuedRowOwnerStoreId } from '@/lib/sync/outbox/row-owner';

/**
 * The outlet that this device syncs now. The session's token and the open outlet must agree: between two outlets
 * nothing is sent rather than to the wrong one.
 */
export async function currentSyncStoreId(): Promise<string | null> {
  const [token, openStoreId] = await Promise.all([secureStorage.getAuthToken(), secureStorage.getCurrentStoreId()]);
  const tokenStore = normalizeId(getSessionTokenStoreId(token));
  const openStore = normalizeId(openStoreId);
  if (tokenStore && openStore && tokenStore !== openStore) return null;
  return tokenStore ?? openStore;
}

/** Parts of a product, which belong to the outlet of their product. */
const PRODUCT_PART_TYPES: readonly string[] = ['product_images', 'product_uom_stacks', 'product_price_tiers'];

/** An adjustment is filed under the record whose delivery it corrects. */
const FULFILLMENT_ADJUSTMENT_STORE_TABLES = ['sales', 'transactions', 'orders', 'inventory_adjustments'];

/** The outlet that a queued change belongs to, asking the changed record itself where the row doesn't tell. */
export async function resolveQueueStoreId(db: ReadDb, row: OwnedRow): Promise<string | null> {
  const named = queuedRowOwnerStoreId(row);
  if (named) return named;
  const payload = parseQueuePayload(row.payload);
  if (!payload) return null;

  const type = row.entity_type;
  const recordId = queueRecordId(type, row.entity_id);
  if (type === 'stores') return normalizeId(recordId);
  if (type === 'store_settings') return normalizeId(await readColumn(db, type, 'store_id', recordId, 'store_id'));
  if (type === 'fulfillment_adjustments') {
    return firstStoreWithRecord(db, FULFILLMENT_ADJUSTMENT_STORE_TABLES, recordId);
  }
  if (!PRODUCT_PART_TYPES.includes(type) && hasStoreColumn(type)) {
    return normalizeId(await readColumn(db, type, 'store_id', recordId));
  }
  const productId = await productOfRow(db, type, recordId, payload.product_id);
  return productId ? normalizeId(await readColumn(db, 'products', 'store_id', productId)) : null;
}

/** True when all these rows may go out under the outlet. */
export function batchBelongsToStore(rows: readonly OwnedRow[], storeId: string): Promise<boolean> {
  return withLocalDb(async (db) => {
    for (const row of rows) if ((await resolveQueueStoreId(db, row)) !== normalizeId(storeId)) return false;
    return true;
  });
}

function hasStoreColumn(table: string): boolean {
  const columns = SCHEMA_TABLES.get(table)?.columns ?? [];
  return ['id', 'store_id'].every((name) => columns.some((column) => column.name === name));
}

async function productOfRow(db: ReadDb, type: string, recordId: string, named: unknown): Promise<string | null> {
  if (typeof named === 'string' && named) return named;
  return PRODUCT_PART_TYPES.includes(type) ? readColumn(db, type, 'product_id', recordId) : null;
}

async function firstStoreWithRecord(db: ReadDb, tables: readonly string[], id: string): Promise<string | null> {
  for (const table of tables) {
    const storeId = normalizeId(await readColumn(db, table, 'store_id', id));
    if (storeId) return storeId;
  }
  return null;
}

/** Callers name only tables of the local schema: the names become part of the statement. */
async function readColumn(
  db: ReadDb,
  table: string,
  column: string,
  id: string,
  idColumn = 'id',
): Promise<string | null> {
  const row = await db.getFirstAsync<{ value: string | null }>(
    `SELECT ${column} AS value FROM ${table} WHERE ${idColumn} = ?`,
    [id],
  );
  return row?.value ?? null;
}

/** Payments of older versions name only the sale that they pay. */
export async function legacyPaymentStoreId(db: ReadDb, payloadText: string | null): Promise<string | null> {
  const saleId = parseQueuePayload(payloadText)?.transaction_id;
  return typeof saleId === 'string' ? firstStoreWithRecord(db, ['transactions', 'sales', 'orders'], saleId) : null;
}
