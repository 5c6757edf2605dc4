/*
 * Creates batches of orders, moves them through picking and packing, and hands them to somebody
 * else, either through the server or wholly on this device. A change first finds out which of the
 * two holds the batch, takes the new state from there, and then stores the batch and its effect on
 * the orders in one local write. Batches that are read from the server are cached on the way.
 */
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { buildLocalBatchCode, type FulfillmentBatch } from '@/lib/orders/batches';
import { isAtOrPast } from '@/lib/orders/fulfillment-stages';
import { DeliverySaleStockShortError } from '@/lib/sales/stock-shortfall';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { ApiError, apiClient } from '@/services/api';
import { requestSync, writeLocally } from '@/services/local-write';
import {
  captureDeliverySaleStock,
  findDeliverySaleStockShortfalls,
  type PromisedStock,
} from '@/services/sales/delivery-stock';
import { useAuthStore } from '@/stores/auth-store';
import {
  applyLocalFulfillmentBatchUpdates,
  BATCH_TABLES,
  type BatchDetail,
  type BatchUpdate,
  getLocalFulfillmentBatch,
  getSaleSyncState,
  giveOrdersOfBatch,
  upsertLocalBatchCache,
} from './local';

// The server makes the batches of orders that it knows. One of orders that never left this device stays here.

export {
  BATCH_TABLES,
  type BatchDetail,
  getLocalFulfillmentBatch,
  getSaleSyncState,
  listLocalFulfillmentBatches,
} from './local';

export const MIXED_SELECTION_MESSAGE =
  'Some selected orders have uploaded and some have not. Select only uploaded orders, or only orders still on this device.';

/**
 * `pathOf('s1', 'b1', 'mark-picked')` gives `/stores/s1/fulfillment-batches/b1/mark-picked`; with
 * the store alone it is the path of the whole collection.
 */
const pathOf = (storeId: string, ...rest: string[]) => [`/stores/${storeId}/fulfillment-batches`, ...rest].join('/');
/**
 * Without `items` the list is empty, and the cache then keeps the orders it already has for the
 * batch.
 */
const saleIdsOf = ({ items = [] }: Partial<BatchDetail>) => items.map(({ sale_id }) => sale_id);

interface NewBatch {
  storeId: string;
  saleIds: readonly string[];
  assignedTo: string;
  cashierId?: string | null;
  notes?: string;
  /**
   * Asks for the stock right at creation. The batch stands even if that fails.
   */
  capturePosStock?: boolean;
}

export interface CreatedBatch {
  batch: FulfillmentBatch;
  sale_ids: readonly string[];
  /**
   * Becomes `isOnDevice` in `saveBatch`, which decides whether the orders' new stage is queued for
   * upload.
   */
  createdLocally?: true;
}

export async function createFulfillmentBatch(request: NewBatch): Promise<CreatedBatch> {
  // An order that this device can't find makes the state "unknown", which goes to the server just
  // as "all_synced" does. Only a mixture is refused, since neither side could hold such a batch
  // whole.
  const state = await getSaleSyncState(request.storeId, request.saleIds);
  if (state === 'mixed') throw new Error(MIXED_SELECTION_MESSAGE);
  // Has to come before the batch is made: `saveBatch` turns the policy check of its own write off.
  await assertCanMutateOffline();
  const created = state === 'all_unsynced' ? deviceBatchOf(request) : await createOnServer(request);
  await saveBatch({
    batch: created.batch,
    saleIds: created.sale_ids,
    stage: 'processing',
    isOnDevice: created.createdLocally === true,
  });
  if (request.capturePosStock) await takeStockEarly(request, created.sale_ids);
  return created;
}

/**
 * One reading of the clock serves the code and all the timestamps, so they agree. Without a
 * cashier the assignee counts as the creator.
 */
function deviceBatchOf({ storeId, saleIds, assignedTo, cashierId }: NewBatch): CreatedBatch {
  const at = nowIso();
  const batch = {
    id: newId(),
    store_id: storeId,
    code: buildLocalBatchCode(useAuthStore.getState().selectedStore?.name, new Date(at), Math.random()),
    status: 'processing',
    assigned_to: assignedTo,
    assigned_at: at,
    created_by: cashierId ?? assignedTo,
    version: 1,
    created_at: at,
    updated_at: at,
  };
  return { batch, sale_ids: saleIds, createdLocally: true };
}

async function createOnServer(request: NewBatch): Promise<CreatedBatch> {
  const { storeId, saleIds, assignedTo, notes } = request;
  try {
    const body = { sale_ids: saleIds, assigned_to: assignedTo, notes };
    const { batch, sale_ids } = await apiClient.post<{ batch: FulfillmentBatch; sale_ids?: string[] }>(
      pathOf(storeId),
      body,
    );
    // An answer that names no orders is taken to mean all that were asked for.
    return { batch, sale_ids: sale_ids?.length ? sale_ids : saleIds };
  } catch (error) {
    // The state is read afresh, because it can have changed while the request was under way. Only
    // if none of the orders counts as uploaded now is the batch made here; otherwise the refusal
    // reaches the caller.
    if (isSalesNotFound(error) && (await getSaleSyncState(storeId, saleIds)) === 'all_unsynced')
      return deviceBatchOf(request);
    throw error;
  }
}

/**
 * A 404 alone isn't enough, as it could concern something else: either the code or the wording
 * must name the orders.
 */
const isSalesNotFound = (error: unknown): boolean =>
  error instanceof ApiError &&
  (error.payload?.code === 'sales_not_found' ||
    (error.statusCode === 404 && /orders were not found/i.test(error.message)));

/** What fails here is tried again when the order is packed. */
async function takeStockEarly({ storeId, cashierId, assignedTo }: NewBatch, saleIds: readonly string[]): Promise<void> {
  // The batch is saved by now, so a failure is only logged and the next order still gets its turn.
  for (const saleId of saleIds) {
    await captureDeliverySaleStock({ saleId, storeId, cashierId: cashierId ?? assignedTo }).catch((error) =>
      console.warn('[fulfillment-batch] stock capture skipped/failed', saleId, error),
    );
  }
}

/**
 * The batch and the stages of its orders go into the same write, so that neither is stored without
 * the other.
 */
async function saveBatch(update: BatchUpdate): Promise<void> {
  const change = {
    reason: 'fulfillment-batch-changed',
    tables: BATCH_TABLES,
    label: `fulfillmentBatch:${update.batch.id}`,
  };
  await writeLocally({ ...change, assertPolicy: false }, async (write) => {
    await upsertLocalBatchCache(write.db, update.batch, update.saleIds);
    // The signed-in user is the actor unless the update brings its own, because the update is
    // spread last.
    await applyLocalFulfillmentBatchUpdates(write, { actorId: useAuthStore.getState().user?.id, ...update });
  });
  // Orders of a server batch are changed here without being queued, so a sync is asked for; those
  // of a device batch go up through the outbox.
  if (!update.isOnDevice) requestSync();
}

/** Keeps what was only read. No screen is told: the one that asked would ask again. */
const cache = (details: readonly Pick<BatchDetail, 'batch'>[]) =>
  withDbTransaction(async (db) => {
    for (const detail of details) await upsertLocalBatchCache(db, detail.batch, saleIdsOf(detail));
  }, 'fulfillmentBatch:cache');

export async function listFulfillmentBatches(
  storeId: string,
  { status, activeOnly }: { status?: string; activeOnly?: boolean } = {},
): Promise<FulfillmentBatch[]> {
  // Only an explicit `false` asks for finished batches too. `{ status: 'packed', activeOnly: false
  // }` becomes `?status=packed&active=0`, and with neither set there is no question mark.
  const query = new URLSearchParams({
    ...(status && { status }),
    ...(activeOnly === false && { active: '0' }),
  }).toString();
  const answer = await apiClient.get<{ batches?: FulfillmentBatch[] }>(pathOf(storeId) + (query && `?${query}`));
  const batches = Array.isArray(answer.batches) ? answer.batches : [];
  await cache(batches.map((batch) => ({ batch })));
  return batches;
}

/**
 * A batch made here is answered from the device, without a request. For any other the server is
 * asked, even if a local copy exists.
 */
export async function getFulfillmentBatch(storeId: string, batchId: string): Promise<BatchDetail> {
  const local = await getLocalFulfillmentBatch(storeId, batchId);
  if (local?.isOnDevice) return local;
  const detail = await apiClient.get<BatchDetail>(pathOf(storeId, batchId));
  await cache([detail]);
  return detail;
}

/**
 * Picked goods are ready to be packed, hence the stage "packing".
 */
export const markBatchPicked = (storeId: string, batchId: string) => advanceBatch(storeId, batchId, 'packing');

/** Takes the stock of its till orders, and fails with `DeliverySaleStockShortError` when goods are missing. */
export const markBatchPacked = (storeId: string, batchId: string) => advanceBatch(storeId, batchId, 'packed');

/**
 * The key is both the batch's new status and the stage of its orders. `call` ends the server's
 * path, and `time` is the field stamped on a device batch.
 */
const STEPS = {
  packing: { call: 'mark-picked', time: 'picked_at' },
  packed: { call: 'mark-packed', time: 'packed_at' },
} as const;

async function advanceBatch(storeId: string, batchId: string, stage: keyof typeof STEPS): Promise<BatchDetail> {
  await assertCanMutateOffline();
  const { call, time } = STEPS[stage];
  const local = await getLocalFulfillmentBatch(storeId, batchId);
  if (local && stage === 'packed') await requireStock(storeId, saleIdsOf(local));
  // A device batch that is already at the stage or past it keeps its status and its first
  // timestamp: marking a packed one as picked changes only `updated_at`. The server decides this
  // for its own batches.
  const detail = local?.isOnDevice
    ? changedHere(local, isAtOrPast(local.batch.status, stage) ? {} : { status: stage, [time]: nowIso() })
    : await apiClient.post<BatchDetail>(pathOf(storeId, batchId, call), {});
  await saveBatch({ batch: detail.batch, saleIds: saleIdsOf(detail), stage, isOnDevice: local?.isOnDevice === true });
  return detail;
}

/** Before the server hears of it: afterwards the orders would count as packed with their goods still on the shelf. */
async function requireStock(storeId: string, saleIds: readonly string[]): Promise<void> {
  // One map for the whole batch, not one for each order: through it a check can learn what the
  // orders before it lay claim to.
  const promised: PromisedStock = new Map();
  for (const saleId of saleIds) {
    const { shortfalls, sourceType } = await findDeliverySaleStockShortfalls({ saleId, storeId, promised });
    // The first order that falls short stops the batch. One without a source type is passed over,
    // whatever its shortfalls.
    if (sourceType && shortfalls.length > 0) throw new DeliverySaleStockShortError(shortfalls, sourceType);
  }
}

const changedHere = (detail: BatchDetail, changes: Partial<FulfillmentBatch>): BatchDetail => ({
  ...detail,
  batch: { ...detail.batch, ...changes, updated_at: nowIso() },
});

/**
 * Changes who has the batch and its orders but no stage, which is why it writes by itself instead
 * of through `saveBatch`.
 */
export async function reassignBatch(storeId: string, batchId: string, assignedTo: string): Promise<BatchDetail> {
  await assertCanMutateOffline();
  const local = await getLocalFulfillmentBatch(storeId, batchId);
  const detail = local?.isOnDevice
    ? changedHere(local, { assigned_to: assignedTo, assigned_at: nowIso() })
    : await apiClient.patch<BatchDetail>(pathOf(storeId, batchId, 'reassign'), { assigned_to: assignedTo });
  const change = { reason: 'fulfillment-batch-reassigned', tables: BATCH_TABLES, assertPolicy: false };
  await writeLocally(change, async (write) => {
    const [{ batch }, saleIds] = [detail, saleIdsOf(detail)];
    await upsertLocalBatchCache(write.db, batch, saleIds);
    await giveOrdersOfBatch(write, { batch, saleIds, isOnDevice: local?.isOnDevice === true });
  });
  return detail;
}
