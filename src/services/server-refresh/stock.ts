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
import type { ServerRow } from '@/lib/server-row';
import {
  applyServerBalancesSnapshot,
  applyServerInventorySnapshot,
  type ReviseRows,
} from '@/services/local-store/server-snapshots';
import { getBootstrapData } from '@/services/store/envelope';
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
  const applied = await applyServerBalancesSnapshot(storeId, balances, { revise });
  if (applied > 0) {
    await stampRefresh(refreshKey);
    announce(['inventory_balances', 'inventory', 'products']);
  }
  // A sale during the download has kept the balances from being written: then they are still owed.
  await settleOwed(storeId, owed, (db) => hasStockOutboxStillSending(db, storeId));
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
  await settleOwed(storeId, owed);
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

async function settleOwed(
  storeId: string,
  stamp: Decision['owed'],
  isStillOwed?: (db: LocalDb) => Promise<boolean>,
): Promise<void> {
  if (!stamp) return;
  await withDbTransaction(async (db) => {
    if (!(await isStillOwed?.(db))) await clearStockReloadOwed(db, storeId, stamp);
  }, `stockRefresh:${storeId}:settled`);
}

/**
 * Sync goes on during a download. A figure that it brings meanwhile may be newer than the snapshot's, and the change feed
 * never brings it again, so it stands in for the snapshot's. Not so one with unsent changes in it: the answer to those
 * brings the server's figure once more.
 */
async function keepWhatChangesFromNow(table: 'inventory' | 'inventory_balances', storeId: string): Promise<ReviseRows> {
  const read = (db: LocalDb) => db.getAllAsync(`SELECT * FROM ${table} WHERE store_id = ?`, [storeId]);
  const before = new Set((await withDbTransaction(read, `stockRefresh:${storeId}:before`)).map(stateOf));
  return async (db, serverRows) => {
    const unsent = new Set<unknown>((await readPendingStockDeltas(db, storeId)).map(({ productId }) => productId));
    const changed = (await read(db)).filter((row) => !before.has(stateOf(row)) && !unsent.has(row.product_id));
    const places = new Set(changed.map(placeOf));
    return [...serverRows.filter((row) => !places.has(placeOf(row))), ...changed];
  };
}

const stateOf = (row: ServerRow) => JSON.stringify(row);
const placeOf = (row: ServerRow) => `${row.product_id}:${row.location_id ?? ''}`;

function announce(tables: readonly string[]): void {
  localDataEvents.emit({ source: 'background-sync', reason: 'server-refresh:stock', tables });
}
