/*
 * Keeps one default customer per store: finds the candidate rows, makes one when there are none,
 * and folds the others into the first. getOrCreateDefaultCustomer returns early when a single
 * default row exists or when writing is blocked, and otherwise works inside writeLocally. There
 * the local rows change and the entries for the server are queued through the same write. The till
 * is pointed at the remaining row only once that write has succeeded.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { insertOneRow, updateOneRow } from '@/db/one-row';
import type { CustomerRow } from '@/db/schema/rows';
import { omitCustomerDerivedStats } from '@/lib/customers/customer';
import { DEFAULT_CUSTOMER_NAME, rankDefaultCustomers } from '@/lib/customers/walk-in';
import { nowIso } from '@/lib/dates/time';
import { sumCents } from '@/lib/sales/cents';
import { DUPLICATE_DEFAULT_MERGE_REASON } from '@/lib/sync/review/customer-merge';
import { isOfflineMutationBlocked, OfflineReadOnlyError } from '@/services/access/offline-policy';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { getTill } from '@/stores/till';
import { newCustomerRow } from './create';
import { moveCustomerRows, TABLES_NAMING_A_CUSTOMER } from './move-rows';

// Any till may make the outlet's walk-in customer, offline too. So there can be several, until one till sees them.

/** Both columns are in the directory's index, so only the few that match are read. */
async function readCandidates(db: ReadDb, storeId: string): Promise<CustomerRow[]> {
  const rows = await db.getAllAsync<CustomerRow>(
    'SELECT * FROM customers WHERE rowid IN (SELECT rowid FROM customers WHERE store_id = ? AND (is_default = 1 OR name = ?))',
    [storeId, DEFAULT_CUSTOMER_NAME],
  );
  // One that was merged away comes back from the server as deleted. Merging it again would count its figures twice.
  const live = rows.filter((row) => !row.deleted_at);
  // The order decides which row stays: the caller keeps the first and treats the rest as
  // duplicates.
  return rankDefaultCustomers(live.some((row) => row.is_default) ? live : rows);
}

export async function getOrCreateDefaultCustomer(storeId: string): Promise<CustomerRow> {
  const candidates = await withLocalDb((db) => readCandidates(db, storeId));
  const [preferred] = candidates;
  // A single row that matched by name alone doesn't end here: it goes on to be marked as the
  // default.
  if (preferred?.is_default && candidates.length === 1) return preferred;
  if (await isOfflineMutationBlocked()) {
    // With nothing to return and no leave to write, the call has to fail. Otherwise the best
    // candidate serves unmerged, and a later call can merge.
    if (!preferred) throw new OfflineReadOnlyError();
    console.log('[CustomerService] Walk-in merge deferred while the device is catching up', candidates.length);
    return preferred;
  }

  const change = { reason: 'walk-in-customer', tables: [], label: `getOrCreateDefaultCustomer:${storeId}` };
  const walkIn = await writeLocally(change, async (write) => {
    // Read again through the write's own database, because the candidates above were read before
    // it began and may have changed since.
    const [first, ...duplicates] = await readCandidates(write.db, storeId);
    return first ? consolidateCustomers(write, first, duplicates) : createWalkIn(write, storeId);
  });
  // Ids come from the first read, so a till that holds a row merged just now follows it to the one
  // that stays.
  for (const { id } of candidates) if (id !== walkIn.id) getTill()?.repointCustomer(id, walkIn.id);
  return walkIn;
}

async function createWalkIn(write: LocalWrite, storeId: string): Promise<CustomerRow> {
  const row = newCustomerRow({ store_id: storeId, name: DEFAULT_CUSTOMER_NAME, is_default: true });
  await insertOneRow(write.db, 'customers', row);
  const { id, store_id, name, total_purchases_cents, credit_balance_cents, total_visits, created_at, updated_at } = row;
  const figures = { total_purchases_cents, credit_balance_cents, total_visits };
  // The id and times are those of the inserted row, so both sides speak of the same customer.
  const payload = { id, store_id, name, ...figures, is_default: true, is_active: true, created_at, updated_at };
  await write.enqueue({ entityType: 'customers', entityId: id, operation: 'create', payload });
  write.touch(['customers']);
  return row;
}

/** The rows that move aren't queued again: the deletes carry the merge to the server. */
export async function consolidateCustomers(
  write: LocalWrite,
  survivor: CustomerRow,
  duplicates: readonly CustomerRow[],
): Promise<CustomerRow> {
  // A lone row that isn't the default yet passes this check, and gets its mark below.
  if (survivor.is_default && duplicates.length === 0) return survivor;
  console.log(`[CustomerService] Consolidating ${duplicates.length} customers into ${survivor.id}`);
  const all = [survivor, ...duplicates];
  // Totals include the survivor's own figures, with null as 0: purchases of 500, 200 and null
  // cents give 700.
  const merged = {
    total_purchases_cents: sumCents(all, (row) => row.total_purchases_cents ?? 0),
    credit_balance_cents: sumCents(all, (row) => row.credit_balance_cents ?? 0),
    total_visits: sumCents(all, (row) => row.total_visits ?? 0),
    is_default: 1,
    updated_at: nowIso(),
  };
  await updateOneRow(write.db, 'customers', survivor.id, merged);
  // A survivor that was the default already queues no update, only the deletes of its duplicates.
  // Here is_default follows the spread, so that true replaces the 1 meant for SQLite.
  if (!survivor.is_default) {
    const payload = omitCustomerDerivedStats({ ...survivor, ...merged, is_default: true });
    await write.enqueue({ entityType: 'customers', entityId: survivor.id, operation: 'update', payload });
  }
  for (const duplicate of duplicates) await mergeAway(write, duplicate, survivor.id);
  write.touch(['customers']);
  return { ...survivor, ...merged };
}

async function mergeAway(write: LocalWrite, duplicate: CustomerRow, survivorId: string): Promise<void> {
  const { id, store_id, name, phone, town, is_default } = duplicate;
  await moveCustomerRows(write.db, id, survivorId);
  // Empty texts go out as null, and the 0 or 1 of is_default as a boolean.
  const payload = {
    id,
    store_id,
    name: name || null,
    phone: phone || null,
    town: town || null,
    merge_into_customer_id: survivorId,
    consolidation_reason: DUPLICATE_DEFAULT_MERGE_REASON,
    loser_is_default: Boolean(is_default),
  };
  await write.enqueue({ entityType: 'customers', entityId: id, operation: 'delete', payload });
  write.touch(TABLES_NAMING_A_CUSTOMER);
}
