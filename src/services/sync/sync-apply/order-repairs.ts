import { withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { isUnsettledOrderSql } from '@/db/sale-sql';
import { shouldRunSalesHealers } from '../sales-healer-gate';
import {
  reconcileOnlineSaleFulfillment,
  reconcilePosFulfillmentFromMetadata,
  reconcileSalesSyncedFlag,
} from './sale-repairs';
import { writeSalesFromTransactions } from './sales-from-transactions';

const NEWEST = 500;

/**
 * Puts right what would hide an order from the queue or show it at the wrong stage. It looks at the open orders and the
 * newest sales only: over a long history it would hold up the till at every load. Never fails.
 */
export async function repairOrderQueue(storeId: string): Promise<void> {
  const attempt = <T>(what: string, work: Promise<T>) =>
    work.catch((error) => console.warn(`[OrdersScreen] ${what} failed`, error));
  const saleIds = (await attempt('order lookup', readCandidates(storeId))) ?? [];
  await attempt('online sale fulfillment reconcile', reconcileOnlineSaleFulfillment(undefined, saleIds));
  await attempt(
    'missing-sale materialize',
    withDbTransaction((db) => writeSalesFromTransactions(db, { storeId, saleIds }), 'materializeMissingSales'),
  );
  await attempt('POS fulfillment reconcile', reconcilePosFulfillmentFromMetadata(undefined, saleIds));
  if (shouldRunSalesHealers()) await attempt('sales.synced reconcile', reconcileSalesSyncedFlag());
}

async function readCandidates(storeId: string): Promise<string[]> {
  const newest = (table: string) =>
    `SELECT id FROM (SELECT id FROM ${table} WHERE store_id = ?1 ORDER BY created_at DESC LIMIT ${NEWEST})`;
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ id: string }>(
      `SELECT id FROM sales INDEXED BY idx_sales_unsettled_orders WHERE store_id = ?1 AND ${isUnsettledOrderSql()}
       UNION ${newest('sales')} UNION ${newest('transactions')}`,
      [storeId],
    ),
  );
  return rows.map(({ id }) => id);
}
