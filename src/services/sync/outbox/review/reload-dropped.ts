import { withDbTransaction } from '@/db/db-queue';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import {
  DROPPED_ROW_CATALOG_TYPES,
  DROPPED_ROW_CREDIT_TYPES,
  DROPPED_ROW_ORDER_TYPES,
  DROPPED_ROW_STOCK_TYPES,
  hasStillSendingOutboxIn,
} from '@/db/outbox-sql';
import { nowIso } from '@/lib/dates/time';
import { SALE_RECORD_TYPES } from '@/lib/sync/outbox/kinds';
import { reloadCatalog, reloadCredit, reloadStock } from '@/services/sync/server-refresh';
import { getBootstrapData } from '@/services/sync/store/envelope';
import { upsertOrderFromSync } from '@/services/sync/sync-apply/orders';
import { localDataEvents } from '@/stores/local-data-events';

type Reload = (storeId: string, entityId: string | null) => Promise<unknown>;

const RELOADS: readonly [kind: string, types: readonly string[], reload: Reload][] = [
  ['credit', DROPPED_ROW_CREDIT_TYPES, reloadCredit],
  ['stock', DROPPED_ROW_STOCK_TYPES, reloadStockOrWait],
  ['order', DROPPED_ROW_ORDER_TYPES, reloadOrder],
  ['catalog', DROPPED_ROW_CATALOG_TYPES, reloadCatalog],
  ['customer', ['customers'], reloadCustomer],
];

/**
 * The device still shows what a dropped change did. Loads that part of the outlet's data anew, in the background; one
 * change can touch several kinds.
 */
export function reloadAfterDroppedRow(
  entityType: string | null | undefined,
  storeId: string | null | undefined,
  entityId: string | null = null,
): void {
  if (!entityType || !storeId) return;
  for (const [kind, types, reload] of RELOADS) {
    if (types.includes(entityType)) void runReload(kind, () => reload(storeId, entityId));
  }
}

async function runReload(kind: string, reload: () => Promise<unknown>): Promise<void> {
  try {
    await reload();
  } catch (error) {
    console.warn('[syncService]', kind, 'reload after a dropped upload failed', error);
  }
}

async function reloadStockOrWait(storeId: string): Promise<void> {
  const { skipReason } = await reloadStock(storeId);
  if (skipReason === 'pending_outbox') {
    console.log('[syncService]', 'stock', 'reload after a dropped upload waits for other unsent changes', storeId);
  }
}

async function reloadOrder(storeId: string, entityId: string | null): Promise<void> {
  if (!entityId) return;
  const scope = `${storeId}:`;
  const orderId = entityId.toLowerCase().startsWith(scope.toLowerCase()) ? entityId.slice(scope.length) : entityId;
  const order = (await getBootstrapData(storeId)).orders?.find((candidate) => candidate.id === orderId);
  if (!order) return;
  await withDbTransaction(async (db) => {
    const ids = [orderId, scope + orderId];
    if (await hasStillSendingOutboxIn(db, SALE_RECORD_TYPES, ids)) return;
    await upsertOrderFromSync(db, order);
  }, `outbox:reload-order:${orderId}`);
}

const CUSTOMER = mapRows('customers', { preserveIfNull: ['store_id', 'credit_balance_cents'] });

/** What was typed goes back to what the server has. The balance may be ahead of it, and the dropped change moved none. */
async function reloadCustomer(storeId: string, customerId: string | null): Promise<void> {
  const customer = (await getBootstrapData(storeId)).customers.find(({ id }) => id === customerId);
  if (!customerId || !customer) return;
  await withDbTransaction(async (db) => {
    if (await hasStillSendingOutboxIn(db, ['customers'], [customerId])) return;
    await applyMappedRows(db, CUSTOMER, [{ ...customer, credit_balance_cents: null }], nowIso());
  }, `outbox:reload-customer:${customerId}`);
  localDataEvents.emit({ source: 'background-sync', reason: 'dropped-customer-change', tables: ['customers'] });
}
