import { type LocalDb, type ReadDb, withLocalDb } from '@/db';
import { jsonKeySql } from '@/db/sale-sql';
import {
  ACTIVE_BATCH_STATUSES,
  type BatchSkuLine,
  type BatchStage,
  type FulfillmentBatch,
  type OrderedLine,
  pickLinesOf,
} from '@/lib/orders/batches';
import { isAtOrPast } from '@/lib/orders/fulfillment-stages';
import { fulfilmentStatusInSql } from '@/lib/orders/pipeline-buckets';
import { standingOf } from '@/lib/orders/stage-change';
import type { LocalWrite } from '@/services/local-write';
import { readOrderRecords, writeStage } from '../stages';
import { saveOrderRecords } from '../stages/records';

// What this device knows of batches.

export const BATCH_TABLES = ['fulfillment_batches', 'fulfillment_batch_items'];

/** In the metadata of its orders, where other devices see it too: the server has no batch of that id. */
const DEVICE_BATCH_KEY = 'device_batch_id';

const NOT_CANCELLED = `NOT ${fulfilmentStatusInSql('s.lifecycle_status', ['cancelled', 'voided'])}
  AND NOT ${fulfilmentStatusInSql('s.fulfillment_status', ['cancelled', 'canceled'])}`;

export type SaleSyncState = 'all_synced' | 'all_unsynced' | 'mixed' | 'unknown';

/** A sale that the server holds counts as uploaded, also while a later change of it waits. */
export async function getSaleSyncState(storeId: string, saleIds: readonly string[]): Promise<SaleSyncState> {
  const ids = [...new Set(saleIds)];
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ is_uploaded: number }>(
      `SELECT s.synced IS 1 OR t.synced IS 1 OR s.origin_platform IS 'marketplace' AS is_uploaded
       FROM json_each(?) wanted LEFT JOIN sales s ON s.id = wanted.value LEFT JOIN transactions t ON t.id = wanted.value
       WHERE COALESCE(s.store_id, t.store_id) = ?`,
      [JSON.stringify(ids), storeId],
    ),
  );
  if (rows.length === 0 || rows.length < ids.length) return 'unknown';
  const uploaded = rows.filter((row) => row.is_uploaded).length;
  if (uploaded === 0) return 'all_unsynced';
  return uploaded === rows.length ? 'all_synced' : 'mixed';
}

const COLUMNS = [
  'id',
  'store_id',
  'code',
  'status',
  'assigned_to',
  'assigned_at',
  'picked_at',
  'packed_at',
  'created_by',
  'version',
  'created_at',
  'updated_at',
] as const;

/** Orders that are cached already stay: a list of batches names none. */
export async function upsertLocalBatchCache(
  db: LocalDb,
  batch: FulfillmentBatch,
  saleIds: readonly string[],
): Promise<void> {
  await db.runManyAsync([
    {
      sql: `INSERT OR REPLACE INTO fulfillment_batches (${COLUMNS.join(', ')}) VALUES (${COLUMNS.map(() => '?').join(', ')})`,
      params: COLUMNS.map((column) => batch[column] ?? null),
    },
    {
      sql: 'INSERT OR IGNORE INTO fulfillment_batch_items (batch_id, sale_id, created_at) SELECT ?, value, ? FROM json_each(?)',
      params: [batch.id, batch.created_at, JSON.stringify(saleIds)],
    },
  ]);
}

export interface BatchUpdate {
  batch: FulfillmentBatch;
  saleIds: readonly string[];
  stage: BatchStage;
  isOnDevice: boolean;
  actorId?: string | null;
}

/** Stands in each order, where other devices and the server see it. */
const assigneeKeys = ({ assigned_to: assignedTo, assigned_at: assignedAt }: FulfillmentBatch) =>
  assignedTo ? { assignedTo, assignedAt } : {};

/** A batch that was given to somebody else takes its orders along. */
export async function giveOrdersOfBatch(
  write: LocalWrite,
  { batch, saleIds, isOnDevice }: Pick<BatchUpdate, 'batch' | 'saleIds' | 'isOnDevice'>,
): Promise<void> {
  for (const saleId of saleIds) {
    const stored = await readOrderRecords(write.db, saleId);
    const metadata = { ...stored.metadata, ...assigneeKeys(batch) };
    await saveOrderRecords(
      write,
      stored,
      { order: {}, sale: {}, metadata },
      { queue: isOnDevice ? 'leading' : 'none' },
    );
  }
}

/** Puts the batch's stage on those of its orders that are neither further nor cancelled. */
export async function applyLocalFulfillmentBatchUpdates(
  write: LocalWrite,
  { batch, saleIds, stage, isOnDevice, actorId }: BatchUpdate,
): Promise<void> {
  const here = await write.db.getAllAsync<{ id: string }>(
    'SELECT id FROM sales WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(saleIds)],
  );
  for (const { id: saleId } of here) {
    const standing = standingOf(await readOrderRecords(write.db, saleId));
    if (standing === 'cancelled') continue;
    await writeStage(write, {
      saleId,
      storeId: batch.store_id,
      actorId,
      stage,
      batch,
      // An order that somebody has claimed is at the batch's first stage already, and still has to join it.
      ...(standing !== stage && isAtOrPast(standing, stage) && { guard: { kind: 'advance_only' } }),
      // Its batch stays here, but not its stage: the server's copy of the sale would put that back.
      push: { kind: isOnDevice ? 'outbox' : 'none' },
      metadataPatch: { ...assigneeKeys(batch), ...(isOnDevice && { [DEVICE_BATCH_KEY]: batch.id }) },
    });
  }
}

export interface BatchDetail {
  batch: FulfillmentBatch;
  items: { sale_id: string }[];
  aggregate?: BatchSkuLine[];
}

const LISTED = `SELECT b.*, (SELECT COUNT(*) FROM sales s WHERE s.fulfillment_batch_id = b.id AND ${NOT_CANCELLED}) AS order_count,
    NULLIF(TRIM(COALESCE(u.first_name, '') || ' ' || COALESCE(u.last_name, '')), '') AS assigned_to_name, u.username AS assigned_to_username
  FROM fulfillment_batches b LEFT JOIN users u ON u.id = b.assigned_to`;

const HAS_WORK = `EXISTS (SELECT 1 FROM sales s WHERE s.fulfillment_batch_id = b.id AND ${NOT_CANCELLED}
  AND NOT ${fulfilmentStatusInSql('s.fulfillment_status', ['shipped', 'delivered', 'fulfilled'])})`;

/** Newest first. A batch whose orders have all left or were cancelled is done with. */
export function listLocalFulfillmentBatches(storeId: string): Promise<FulfillmentBatch[]> {
  return withLocalDb((db) =>
    db.getAllAsync(
      `${LISTED} WHERE b.store_id = ? AND b.status IN (SELECT value FROM json_each(?)) AND ${HAS_WORK} ORDER BY julianday(b.created_at) DESC`,
      [storeId, JSON.stringify(ACTIVE_BATCH_STATUSES)],
    ),
  );
}

export const readBatchOrders = (db: ReadDb, storeId: string, batchId: string) =>
  db.getAllAsync<{ sale_id: string; code: string | null; is_on_device: number; updated_at: string }>(
    `SELECT s.id AS sale_id, s.updated_at, ${jsonKeySql('s.source', 'fulfillment_batch_code')} AS code,
       ${jsonKeySql('t.metadata', DEVICE_BATCH_KEY)} IS s.fulfillment_batch_id AS is_on_device
     FROM sales s LEFT JOIN transactions t ON t.id = s.id
     WHERE s.fulfillment_batch_id = ? AND +s.store_id = ? AND s.deleted_at IS NULL AND ${NOT_CANCELLED}`,
    [batchId, storeId],
  );

/** The batch as this device has it. Of one that another device made it knows only the orders. */
async function readLocalBatch(
  db: ReadDb,
  storeId: string,
  batchId: string,
): Promise<(BatchDetail & { isOnDevice: boolean }) | null> {
  const orders = await readBatchOrders(db, storeId, batchId);
  const [first] = orders;
  if (!first) return null;
  const batch = (await db.getFirstAsync<FulfillmentBatch>(`${LISTED} WHERE b.id = ?`, [batchId])) ?? {
    id: batchId,
    store_id: storeId,
    code: first.code ?? batchId.slice(0, 8),
    status: 'processing',
    assigned_to: null,
    assigned_at: null,
    created_by: null,
    version: 1,
    created_at: first.updated_at,
    updated_at: first.updated_at,
  };
  const lines = await db.getAllAsync<OrderedLine>(
    "SELECT * FROM sale_items WHERE sale_id IN (SELECT value FROM json_each(?)) AND COALESCE(deleted_at, '') = ''",
    [JSON.stringify(orders.map(({ sale_id }) => sale_id))],
  );
  const items = orders.map(({ sale_id }) => ({ sale_id }));
  return { batch, items, aggregate: pickLinesOf(lines), isOnDevice: orders.some((order) => order.is_on_device) };
}

export const getLocalFulfillmentBatch = (storeId: string, batchId: string) =>
  withLocalDb((db) => readLocalBatch(db, storeId, batchId));
