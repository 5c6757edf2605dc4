/*
 * Brings an outlet's stock figures back to the server's when they have drifted, when a reload is
 * owed, or when the caller insists. The way of counting picks the table, the throttle key and the
 * drift check, and both ways then share one procedure. That procedure decides inside a transaction
 * and leaves a mark that a reload is owed, and the download starts only after the transaction has
 * ended.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import {
  BALANCES_STOCK_AUTHORITY,
  hasStockOutboxStillSending,
  markStockReloadOwed,
  readStockAuthority,
  readStockReloadOwed,
} from '@/db/stock';
import { isOnline } from '@/lib/network';
import {
  isThrottled,
  type RefreshOptions,
  type RefreshResult,
  type SkipReason,
  skipped,
  stampRefresh,
} from './refresh';
import { reloadOwed } from './reload';
import { detectServerBalancesDrift, detectServerInventoryDrift } from './stock-drift';

/** The one of the two refreshes that fits the way the outlet counts its stock. */
export async function refreshStockFromServer(storeId: string, options?: RefreshOptions): Promise<RefreshResult> {
  const authority = await withLocalDb((db) => readStockAuthority(db, storeId));
  const refresh = authority === BALANCES_STOCK_AUTHORITY ? refreshBalancesFromServer : refreshFloorInventoryFromServer;
  return refresh(storeId, options);
}

/** For an outlet that counts its stock by place. */
export function refreshBalancesFromServer(storeId: string, options: RefreshOptions = {}): Promise<RefreshResult> {
  const key = `local_integrity:last_server_balances_refresh:${storeId}`;
  return refresh('inventory_balances', storeId, options, key, async (db) => {
    const drift = await detectServerBalancesDrift(db, storeId, options.serverCounts);
    return drift.serverCountMismatch || drift.serverQuantityMismatch;
  });
}

/** For an outlet that knows only its floor. */
export function refreshFloorInventoryFromServer(storeId: string, options: RefreshOptions = {}): Promise<RefreshResult> {
  const key = 'local_integrity:last_server_inventory_refresh';
  return refresh('inventory', storeId, options, key, async (db) => {
    const drift = await detectServerInventoryDrift(db, storeId, options.serverCounts);
    // A mismatch with the ledger counts only when the server gave no sum. Where it did, its figure
    // decides.
    const onlyLedgerTells = drift.serverQuantitySum === null && drift.ledgerMismatch > 0;
    return drift.serverCountMismatch || drift.serverQuantityMismatch || onlyLedgerTells;
  });
}

async function refresh(
  list: 'inventory' | 'inventory_balances',
  storeId: string,
  { force }: RefreshOptions,
  refreshKey: string,
  hasDrifted: (db: ReadDb) => Promise<boolean>,
): Promise<RefreshResult> {
  if (!storeId) return skipped('no_store');
  if (!(await isOnline())) return skipped('offline');
  const skipReason = await withDbTransaction<SkipReason | null>(async (db) => {
    // Marked before the outbox is looked at, so a forced refresh that has to wait for unsent
    // movements stays owed and can be made up for later.
    if (force) await markStockReloadOwed(db, storeId);
    if (await hasStockOutboxStillSending(db, storeId)) return 'pending_outbox';
    // A reload that is owed already needs neither drift nor the end of the pause.
    if (await readStockReloadOwed(db, storeId)) return null;
    if (!(await hasDrifted(db))) return 'no_drift';
    if (await isThrottled(db, refreshKey)) return 'throttled';
    await markStockReloadOwed(db, storeId);
    return null;
  }, `stockRefresh:${storeId}`);
  if (skipReason) return skipped(skipReason);

  const snapshot = await reloadOwed(storeId);
  if (!snapshot) return skipped('pending_outbox');
  const applied = snapshot[list].length;
  // Returns before the stamp, so an answer without rows doesn't start the pause for the next
  // drift.
  if (applied === 0) return skipped('empty_server_snapshot');
  await stampRefresh(refreshKey);
  return { applied, skipped: false };
}
