import { type LocalDb, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { clearCatalogReloadsOwed, markCatalogReloadOwed, readCatalogReloadsOwed } from '@/db/marks/catalog-reload-owed';
import { markCreditReloadOwed, readCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { DROPPED_ROW_CATALOG_TYPES, DROPPED_ROW_CREDIT_TYPES, DROPPED_ROW_STOCK_TYPES } from '@/db/outbox-sql';
import type { SyncQueueRow } from '@/db/schema/rows';
import { markStockReloadOwed, readStockReloadOwed } from '@/db/stock';
import { filledText, readRecord } from '@/lib/values/server-row';
import { refreshCatalogFromServer } from './catalog';
import { restoreCatalogLists } from './catalog-lists';
import { refreshCreditFromServer } from './credit-reload';
import type { RefreshResult } from './refresh';
import { refreshStockFromServer } from './stock';

// A person may give up a change without a network, and the application may end before the reload does. The server's rows
// haven't changed, so no pull would ever put the device right: the reload is noted as owed until it has been done.

type DroppedChange = Pick<SyncQueueRow, 'entity_type' | 'operation' | 'payload'>;

/** Belongs in the transaction that drops the change. */
export async function noteDroppedChange(db: LocalDb, change: DroppedChange, storeId: string | null): Promise<void> {
  if (!storeId) return;
  const type = change.entity_type;
  const isAmong = (types: readonly string[]) => types.includes(type);
  // Deleting a product has also taken its stock and its units.
  const isProductDelete = type === 'products' && change.operation === 'delete';
  if (isAmong(DROPPED_ROW_CREDIT_TYPES)) await markCreditReloadOwed(db, storeId);
  if (isAmong(DROPPED_ROW_STOCK_TYPES) || isProductDelete) await markStockReloadOwed(db, storeId);
  if (isAmong(DROPPED_ROW_CATALOG_TYPES)) await markCatalogReloadOwed(db, storeId, type);
  if (isProductDelete) await markCatalogReloadOwed(db, storeId, 'product_uom_stacks');
  if (type === 'inventory') await forgetMovement(db, filledText(readRecord(change.payload)?.adjustment_id));
}

/** Left in the ledger, it would set the total again at the next check. One that the server has confirmed sets none. */
async function forgetMovement(db: LocalDb, id: string | null): Promise<void> {
  await db.runAsync('DELETE FROM inventory_adjustments WHERE id = ? AND COALESCE(applies_balance, 1) = 1', [id]);
}

const readCatalogOwed = (storeId: string) => withLocalDb((db) => readCatalogReloadsOwed(db, storeId));

/** Reloads under way. What they are about is owed until they end, and mustn't be downloaded a second time for that. */
let underWay = 0;

async function whileCounted<T>(reload: () => Promise<T>): Promise<T> {
  underWay += 1;
  try {
    return await reload();
  } finally {
    underWay -= 1;
  }
}

export function reloadStock(storeId: string): Promise<RefreshResult> {
  return whileCounted(() => refreshStockFromServer(storeId, { force: true }));
}

export const reloadCredit = (storeId: string): Promise<void> => whileCounted(() => refreshCreditFromServer(storeId));

/** The outlet's listings, then whichever other tables are owed. */
export function reloadCatalog(storeId: string): Promise<RefreshResult> {
  return whileCounted(async () => {
    const owed = await readCatalogOwed(storeId);
    const listings = await refreshCatalogFromServer(storeId, { force: true });
    const tables = owed.map(({ table }) => table);
    if (!listings.skipped && (await restoreCatalogLists(storeId, tables))) {
      await withDbTransaction((db) => clearCatalogReloadsOwed(db, storeId, owed), `catalogRefresh:${storeId}:settled`);
    }
    return listings;
  });
}

/** A download is large: on a line that it is too much for, it must not begin again after every cycle. */
const PAUSE_AFTER_FAILURE_MS = 5 * 60_000;

/** Nor when the server answers, but without what was asked for. */
const USELESS_ANSWERS: readonly RefreshResult['skipReason'][] = ['empty_server_snapshot', 'incomplete_envelope'];

let failedAtMs = Number.NEGATIVE_INFINITY;

/** Does what the outlet still owes, if anything. Never fails. */
export async function runOwedReloads(storeId: string): Promise<void> {
  if (underWay > 0 || Math.abs(Date.now() - failedAtMs) < PAUSE_AFTER_FAILURE_MS) return;
  try {
    const results = await whileCounted(() => reloadWhatIsOwed(storeId));
    if (results.some(({ skipReason }) => USELESS_ANSWERS.includes(skipReason))) failedAtMs = Date.now();
  } catch (error) {
    failedAtMs = Date.now();
    console.warn('[serverRefresh] An owed reload failed, and is tried again later', error);
  }
}

async function reloadWhatIsOwed(storeId: string): Promise<RefreshResult[]> {
  const results: RefreshResult[] = [];
  if (await withLocalDb((db) => readStockReloadOwed(db, storeId))) results.push(await refreshStockFromServer(storeId));
  if ((await readCatalogOwed(storeId)).length > 0) results.push(await reloadCatalog(storeId));
  if (await withLocalDb((db) => readCreditReloadOwed(db, storeId))) await refreshCreditFromServer(storeId);
  return results;
}
