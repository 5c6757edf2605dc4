import { type LocalDb, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import {
  BALANCES_STOCK_AUTHORITY,
  clearStockReloadOwed,
  hasStockOutboxStillSending,
  markStockReloadOwed,
  readPendingStockDeltas,
  readStockAuthority,
  readStockReloadOwed,
} from '@/db/stock';
import { isOnline } from '@/lib/network';
import type { ServerRow } from '@/lib/values/server-row';
import {
  applyServerBalancesSnapshot,
  applyServerInventorySnapshot,
  type ReviseRows,
} from '@/services/sync/local-store/server-snapshots';
import { getBootstrapData } from '@/services/sync/store/envelope';
import { localDataEvents } from '@/stores/local-data-events';
import {
  isThrottled,
  type RefreshOptions,
  type RefreshResult,
  type SkipReason,
  skipped,
  stampRefresh,
} from './refresh';
import { detectServerBalancesDrift, detectServerInventoryDrift } from './stock-drift';

const balancesRefreshKey = (storeId: string) => `local_integrity:last_server_balances_refresh:${storeId}`;
const INVENTORY_REFRESH_KEY = 'local_integrity:last_server_inventory_refresh';

/** The one of the two refreshes that fits the way the outlet counts its stock. */
export async function refreshStockFromServer(storeId: string, options?: RefreshOptions): Promise<RefreshResult> {
  const authority = await withLocalDb((db) => readStockAuthority(db, storeId));
  const refresh = authority === BALANCES_STOCK_AUTHORITY ? refreshBalancesFromServer : refreshFloorInventoryFromServer;
  return refresh(storeId, options);
}

/** For an outlet that counts its stock by place. */
export async function refreshBalancesFromServer(storeId: string, options: RefreshOptions = {}): Promise<RefreshResult> {
  const refreshKey = balancesRefreshKey(storeId);
  const { skipReason, owed } = await decide(storeId, options, refreshKey, async (db) => {
    const drift = await detectServerBalancesDrift(db, storeId, options.serverCounts);
    return drift.serverCountMismatch || drift.serverQuantityMismatch;
  });
  if (skipReason) return skipped(skipReason);

  const revise = await keepWhatChangesFromNow('inventory_balances', storeId);
  const { inventory_balances: balances, missingLists } = await getBootstrapData(storeId);
  // An answer without the list, as after a 404, doesn't say that the shelves are empty.
  if (missingLists.includes('inventory_balances')) return skipped('empty_server_snapshot');
  // A sale during the download keeps the balances from being written: then they are still owed.
  const onWritten = (db: LocalDb) => settleOwed(db, storeId, owed);
  const applied = await applyServerBalancesSnapshot(storeId, balances, { revise, onWritten });
  if (applied > 0) {
    await stampRefresh(refreshKey);
    announce(['inventory_balances', 'inventory', 'products']);
  }
  return { applied, skipped: false };
}

/** For an outlet that knows only its floor. */
export async function refreshFloorInventoryFromServer(
  storeId: string,
  options: RefreshOptions = {},
): Promise<RefreshResult> {
  const { skipReason, owed } = await decide(storeId, options, INVENTORY_REFRESH_KEY, async (db) => {
    const drift = await detectServerInventoryDrift(db, storeId, options.serverCounts);
    const onlyLedgerTells = drift.serverQuantitySum === null && drift.ledgerMismatch > 0;
    return drift.serverCountMismatch || drift.serverQuantityMismatch || onlyLedgerTells;
  });
  if (skipReason) return skipped(skipReason);

  const revise = await keepWhatChangesFromNow('inventory', storeId);
  const applied = await applyServerInventorySnapshot(storeId, await getBootstrapData(storeId), { revise });
  await withDbTransaction((db) => settleOwed(db, storeId, owed), `stockRefresh:${storeId}:settled`);
  if (applied === 0) return skipped('empty_server_snapshot');
  await stampRefresh(INVENTORY_REFRESH_KEY);
  announce(['inventory', 'inventory_adjustments', 'products']);
  console.info('[serverInventoryRefresh] Applied server inventory snapshot', { storeId, applied });
  return { applied, skipped: false };
}

interface Decision {
  skipReason?: SkipReason;
  /** The stamp of the owed reload that this refresh settles. */
  owed?: string | null;
}

/** A refresh never runs over unsent stock changes. One that is owed counts as forced. */
async function decide(
  storeId: string,
  { force }: RefreshOptions,
  refreshKey: string,
  hasDrifted: (db: LocalDb) => Promise<boolean>,
): Promise<Decision> {
  if (!storeId) return { skipReason: 'no_store' };
  if (!(await isOnline())) return { skipReason: 'offline' };
  return withDbTransaction<Decision>(async (db) => {
    if (await hasStockOutboxStillSending(db, storeId)) {
      if (force) await markStockReloadOwed(db, storeId);
      return { skipReason: 'pending_outbox' };
    }
    const owed = await readStockReloadOwed(db, storeId);
    if (force || owed) return { owed };
    if (!(await hasDrifted(db))) return { skipReason: 'no_drift' };
    return (await isThrottled(db, refreshKey)) ? { skipReason: 'throttled' } : {};
  }, `stockRefresh:${storeId}`);
}

async function settleOwed(db: LocalDb, storeId: string, stamp: Decision['owed']): Promise<void> {
  if (stamp) await clearStockReloadOwed(db, storeId, stamp);
}

/**
 * Sync goes on during a download. A figure that it brings meanwhile may be newer than the snapshot's, and the change feed
 * never brings it again, so it stands in for the snapshot's, and a row that it deletes stays away. Not so a figure with
 * unsent changes in it: the answer to those brings the server's figure once more.
 */
async function keepWhatChangesFromNow(table: 'inventory' | 'inventory_balances', storeId: string): Promise<ReviseRows> {
  // An outlet's balances include what others have booked in the warehouses.
  const shared = "OR location_id IN (SELECT id FROM inventory_locations WHERE location_type = 'warehouse')";
  const read = (db: LocalDb) =>
    db.getAllAsync(`SELECT * FROM ${table} WHERE store_id = ? ${table === 'inventory' ? '' : shared}`, [storeId]);
  const placeOf = (row: ServerRow) =>
    `${row.product_id}:${table === 'inventory' ? '' : `${row.store_id}:${row.location_id}`}`;
  const statesOf = (rows: readonly ServerRow[]) => new Map(rows.map((row) => [placeOf(row), JSON.stringify(row)]));
  const before = statesOf(await withDbTransaction(read, `stockRefresh:${storeId}:before`));
  return async (db, serverRows) => {
    const stored = await read(db);
    const now = statesOf(stored);
    const unsent = new Set<string>();
    for (const id of new Set(stored.map((row) => String(row.store_id)))) {
      for (const { productId } of await readPendingStockDeltas(db, id)) unsent.add(`${id}:${productId}`);
    }
    const hasChanged = (row: ServerRow) =>
      now.get(placeOf(row)) !== before.get(placeOf(row)) && !unsent.has(`${row.store_id}:${row.product_id}`);
    return [...serverRows.filter((row) => !hasChanged(row)), ...stored.filter(hasChanged)];
  };
}

function announce(tables: readonly string[]): void {
  localDataEvents.emit({ source: 'background-sync', reason: 'server-refresh:stock', tables });
}
