import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { chunkList } from '@/db/sql-helpers';
import { hasStockOutboxStillSending } from '@/db/stock';
import { nowIso } from '@/lib/dates/time';
import type { ServerRow } from '@/lib/values/server-row';
import {
  type AllocationSnapshot,
  importPaymentAllocationSnapshot,
} from '@/services/sync/sync-apply/payment-allocations';
import { replaceCreditTransactions } from './customers';
import { copyFloorToInventory, replaceBalances, replaceInventory, replaceInventoryAdjustments } from './stock';

// Bring one part of an outlet's data in line with the server without downloading everything. Each gives the number of
// rows it took in; 0 says that nothing was done, so that the caller doesn't count the part as refreshed.

/** A till may sell between two pieces of the ledger. */
const LEDGER_ROWS_A_TRANSACTION = 250;

/** Money and visits come from the server; the name and everything else a person typed here stays. */
const CUSTOMER_MONEY = mapRows('customers', {
  filledColumns: ['name'],
  defaults: {
    name: 'Unknown Customer',
    total_purchases_cents: 0,
    credit_balance_cents: 0,
    total_visits: 0,
  },
  updateOnly: [
    'store_id',
    'total_purchases_cents',
    'credit_balance_cents',
    'total_visits',
    'last_purchase_at',
    'created_by',
    'primary_owner_id',
    'updated_at',
    'deleted_at',
  ],
  preserveIfNull: ['store_id'],
});

interface CreditSnapshotOptions {
  /** Asked inside the transaction: true when unsent work would be overwritten. */
  skipIfPending?: (db: LocalDb) => Promise<boolean>;
}

export async function applyServerCreditSnapshot(
  storeId: string,
  customers: readonly ServerRow[],
  credits?: readonly ServerRow[] | null,
  allocations?: AllocationSnapshot | null,
  { skipIfPending }: CreditSnapshotOptions = {},
): Promise<number> {
  if (!storeId || customers.length === 0) return 0;
  const now = nowIso();
  let heldSince = Date.now();
  const write = async (db: LocalDb) => {
    heldSince = Date.now();
    if (await skipIfPending?.(db)) return true;
    await upsertCustomerMoney(db, storeId, customers, now);
    // A snapshot without a ledger says nothing about the one on this device.
    if (credits) await replaceCreditTransactions(db, storeId, credits, now);
    if (allocations) await importPaymentAllocationSnapshot(db, storeId, allocations);
    return false;
  };
  const isSkipped = await withDbTransaction(write, `creditSnapshot:${storeId}`);

  console.info(`[LocalStoreService] creditSnapshot:${storeId} held the write lock`, {
    ms: Date.now() - heldSince,
    customers: customers.length,
    credits: credits?.length ?? 0,
    skippedForPendingOutbox: isSkipped,
  });
  return isSkipped ? 0 : customers.length;
}

async function upsertCustomerMoney(
  db: LocalDb,
  storeId: string,
  customers: readonly ServerRow[],
  now: string,
): Promise<void> {
  const rows = customers.filter((customer) => customer.id);
  const stored = await db.getAllAsync<{ id: string; created_by: string | null; primary_owner_id: string | null }>(
    'SELECT id, created_by, primary_owner_id FROM customers WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(rows.map(({ id }) => id))],
  );
  // Who a customer belongs to changes only when the server speaks of it, be it with null.
  const owners = new Map<unknown, ServerRow>(stored.map((row) => [row.id, row]));
  await applyMappedRows(db, CUSTOMER_MONEY, rows, now, (customer) => ({
    ...owners.get(customer.id),
    ...customer,
    store_id: customer.store_id ?? customer.tenant_id ?? storeId,
  }));
}

export interface InventorySnapshot {
  inventory?: readonly ServerRow[] | null;
  inventory_adjustments?: readonly ServerRow[] | null;
}

export async function applyServerInventorySnapshot(
  storeId: string,
  snapshot: readonly ServerRow[] | InventorySnapshot,
): Promise<number> {
  const { inventory, inventory_adjustments: ledger } = isList(snapshot) ? { inventory: snapshot } : snapshot;
  if (!storeId || !inventory || inventory.length === 0) return 0;
  const now = nowIso();
  const label = `inventorySnapshot:${storeId}`;
  await withDbTransaction(async (db) => replaceInventory(db, storeId, inventory, now), label);
  for (const [index, rows] of chunkList(ledger ?? [], LEDGER_ROWS_A_TRANSACTION).entries()) {
    await withDbTransaction((db) => replaceInventoryAdjustments(db, rows, now), `${label}:adj${index}`);
  }
  return inventory.length;
}

function isList(snapshot: readonly ServerRow[] | InventorySnapshot): snapshot is readonly ServerRow[] {
  return Array.isArray(snapshot);
}

/** Unsent stock work must reach the server before its balances are trusted. */
export async function applyServerBalancesSnapshot(storeId: string, balances: readonly ServerRow[]): Promise<number> {
  if (!storeId) return 0;
  return withDbTransaction(async (db) => {
    if (await hasStockOutboxStillSending(db, storeId)) return 0;
    const now = nowIso();
    const changed = await replaceBalances(db, storeId, balances, now);
    await copyFloorToInventory(db, storeId, now);
    return changed;
  }, `balancesSnapshot:${storeId}`);
}
