/*
 * Reads and saves the volume price tiers of a product that belong to no outlet and no price book.
 * A save writes the rows and their outbox entries in one local write, runs a sync, then fetches
 * the server's tiers and compares them with the wanted ones. What comes back is confirmed, queued
 * or rejected. When the server has turned the tiers down, its own rows replace the local ones and
 * the unsent entries are settled. If the local write itself fails, the tiers go straight to the
 * server.
 */
import { withLocalDb } from '@/db';
import {
  serverTierRowsMatchExpected,
  type TierRecord,
  type TierSaveResult,
  tierColumns,
  tierRecordFromRow,
} from '@/lib/catalog/tier-save';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import { messageOr } from '@/lib/values/error-message';
import type { ServerRow } from '@/lib/values/server-row';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { apiClient } from '@/services/api';
import {
  announceQueuedRows,
  isSyncInProgress,
  type LocalWrite,
  settleOutboxRows,
  triggerForegroundSync,
  writeLocally,
} from '@/services/local-write';
import { applyPriceTierRows } from '../catalog-rows';
import { isDefinitelyRefused, productCatalogTierQueueHasDefiniteRefusal, readOpenCatalogTierRows } from './tier-outbox';

/** Binds the product. Tiers of an outlet or a price book are never touched here. */
const CATALOG_TIERS = 'product_price_tiers WHERE product_id = ? AND store_id IS NULL AND price_book_id IS NULL';
/** The register reads tiers with its products. */
const TABLES = ['product_price_tiers', 'products'];

const CONFIRMED = { status: 'confirmed' } as const;
const QUEUED = { status: 'queued_offline' } as const;
const rejected = (message: string): TierSaveResult => ({ status: 'rejected', message });

const tiersPath = (productId: string) => `/products/${encodeURIComponent(productId)}/price-tiers`;
const fetchServerTiers = async (productId: string) =>
  (await apiClient.get<ServerRow[] | null>(tiersPath(productId))) ?? [];

/**
 * Only a read that throws falls back to the server. A product without local tiers gives an empty
 * list and no request.
 */
export async function getProductPriceTiers(productId: string): Promise<Required<TierRecord>[]> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<ServerRow>(
      `SELECT * FROM ${CATALOG_TIERS} AND deleted_at IS NULL ORDER BY display_order, min_quantity`,
      [productId],
    ),
  ).catch((error) => {
    console.warn('[warehouseService] Local getProductPriceTiers failed, falling back to API:', error);
    return fetchServerTiers(productId);
  });
  return rows.map((row) => tierRecordFromRow(row));
}

/** Saves the product's whole set of catalog tiers and, with a network, waits until the server is seen to hold it. */
export async function saveProductPriceTiers(productId: string, tiers: readonly TierRecord[]): Promise<TierSaveResult> {
  // Stands outside the try, so that a refusal reaches the caller as an error instead of turning
  // into a save on the server only.
  await assertCanMutateOffline();
  const change = {
    reason: 'price-tiers-saved',
    tables: TABLES,
    label: `saveProductPriceTiers:${productId}`,
    assertPolicy: false,
  };
  try {
    // The confirmation runs the cycle, or shares one under way, which may be past its push: then another must follow.
    await writeLocally({ ...change, askForSync: isSyncInProgress() }, (write) => writeTiers(write, productId, tiers));
  } catch (error) {
    console.warn('[warehouseService] Local saveProductPriceTiers failed, falling back to API:', error);
    return saveOnServerOnly(productId, tiers);
  }
  // Outside the try as well: an error from here must not send the tiers a second time by the
  // direct path.
  return confirmOnServer(productId, tiers);
}

async function writeTiers(
  { db, enqueue }: LocalWrite,
  product_id: string,
  tiers: readonly TierRecord[],
): Promise<void> {
  const now = nowIso();
  // Read before anything changes, because these ids decide both which tiers are removed and
  // whether a kept one is queued as an update or a create.
  const live = await db.getAllAsync<{ id: string }>(`SELECT id FROM ${CATALOG_TIERS} AND deleted_at IS NULL`, [
    product_id,
  ]);
  const ofCatalog = { product_id, store_id: null, updated_at: now };
  const rows = tiers.map((tier, position) => ({
    ...tierColumns(tier, position),
    id: tier.id || newId(),
    ...ofCatalog,
    deleted_at: null,
  }));
  // Each saved row carries the ids of the whole new set. With A and B live, saving A and a new C
  // marks B deleted, then queues A as an update and C as a create, both with the ids of A and C.
  // Saving an empty list queues only the deletions.
  const keep_tier_ids = rows.map(({ id }) => id);
  const entityType = 'product_price_tiers';

  for (const { id } of live.filter((tier) => !keep_tier_ids.includes(tier.id))) {
    await db.runAsync('UPDATE product_price_tiers SET deleted_at = ?1, updated_at = ?1 WHERE id = ?2', [now, id]);
    await enqueue({ entityType, entityId: id, operation: 'update', payload: { id, ...ofCatalog, deleted_at: now } });
  }
  await applyPriceTierRows(db, rows, { now });
  for (const row of rows) {
    const operation = live.some(({ id }) => id === row.id) ? 'update' : 'create';
    await enqueue({ entityType, entityId: row.id, operation, payload: { ...row, keep_tier_ids } });
  }
}

/**
 * Writes nothing on this device. A request that fails comes back as a rejection, and a save that
 * went through counts as confirmed only once the tiers, read again, match.
 */
export async function saveOnServerOnly(productId: string, tiers: readonly TierRecord[]): Promise<TierSaveResult> {
  if (!(await isOnline())) return rejected('Volume prices could not be saved on this device. Connect and try again.');
  try {
    await apiClient.put(tiersPath(productId), { tiers: tiers.map(tierColumns) });
    const isHeld = serverTierRowsMatchExpected(tiers, await fetchServerTiers(productId));
    return isHeld ? CONFIRMED : rejected('Volume prices were saved but could not be confirmed. Try again.');
  } catch (error) {
    return rejected(messageOr(error, 'The server rejected the volume price save.'));
  }
}

async function confirmOnServer(productId: string, tiers: readonly TierRecord[]): Promise<TierSaveResult> {
  if (!(await isOnline())) return QUEUED;
  // A sync that throws leaves this undefined. The checks of the queue are then skipped and the
  // server's own list decides.
  const cycle = await triggerForegroundSync('manual', { userRequested: true }).catch((error) =>
    console.warn('[warehouseService] tier sync failed', error),
  );
  // Holds only when nothing at all got through. Even then the tiers stay queued unless one of
  // their own rows was definitely refused, since other failures may pass on a later try.
  if (cycle && cycle.failed > 0 && cycle.succeeded === 0) {
    if (!(await productCatalogTierQueueHasDefiniteRefusal(productId))) return QUEUED;
    const message =
      cycle.errorMessage?.trim() || 'The server could not save volume prices. Fix any errors and try again.';
    return rejectTierSave(productId, message);
  }
  // A cycle that was skipped, or had begun before the save, hasn't tried these rows.
  if (cycle && (await isStillOnItsWay(productId))) return QUEUED;

  let serverRows: ServerRow[];
  try {
    serverRows = await fetchServerTiers(productId);
  } catch (error) {
    return rejected(messageOr(error, 'Could not verify volume prices on the server.'));
  }
  // Compared before the queue is looked at, so entries still waiting don't hide that the server
  // has these tiers already.
  if (serverTierRowsMatchExpected(tiers, serverRows)) return CONFIRMED;
  if (cycle && cycle.queueDepthAfter > 0) return QUEUED;
  return rejectTierSave(
    productId,
    'Volume prices were not confirmed by the server. Check your connection and try again.',
    serverRows,
  );
}

/**
 * False also when one of the open rows was definitely refused: waiting won't help that one, so the
 * caller goes on to compare with the server.
 */
async function isStillOnItsWay(productId: string): Promise<boolean> {
  const open = await withLocalDb((db) => readOpenCatalogTierRows(db, productId));
  return open.length > 0 && !open.some(isDefinitelyRefused);
}

/** Puts the server's tiers back, when they can be read. */
async function rejectTierSave(productId: string, message: string, known?: ServerRow[]): Promise<TierSaveResult> {
  const serverRows =
    known ??
    (await fetchServerTiers(productId).catch((error) =>
      console.warn('[warehouseService] tier rollback fetch failed', error),
    ));
  // An empty list still counts as an answer and clears the tiers here. Only a failed fetch leaves
  // the local rows and their queue as they are.
  if (serverRows) await abandonRejectedCatalogTierSave(productId, serverRows);
  return rejected(message);
}

async function abandonRejectedCatalogTierSave(productId: string, serverRows: readonly ServerRow[]): Promise<void> {
  const live = serverRows
    .filter((row) => !row.deleted_at)
    .map((row) => ({ ...row, product_id: row.product_id ?? productId, deleted_at: null }));
  // Rows and outbox change in one write. The delete takes rows marked as deleted too, so that the
  // server's tiers start from an empty set, and the unsent entries are settled because they
  // describe tiers that are no longer here.
  await writeLocally({ reason: 'price-tiers-rolled-back', tables: TABLES, assertPolicy: false }, async ({ db }) => {
    const unsent = await readOpenCatalogTierRows(db, productId);
    await db.runAsync(`DELETE FROM ${CATALOG_TIERS}`, [productId]);
    await applyPriceTierRows(db, live);
    await settleOutboxRows(
      db,
      unsent.map(({ id }) => id),
    );
  });
  announceQueuedRows();
}
