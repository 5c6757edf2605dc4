import { type LocalDb, withLocalDb } from '@/db';
import { readAppState } from '@/db/app-state';
import { compareOplogCursors, isOplogCursorString, oplogCursorKeyForStore } from '@/db/oplog-cursor';
import { readOpenCustomerCreditIds } from '@/services/local-store/customers';
import { applyServerCreditSnapshot } from '@/services/local-store/server-snapshots';
import { getBootstrapData } from '@/services/store/envelope';
import { localDataEvents } from '@/stores/local-data-events';

const ATTEMPTS = 3;

const CREDIT_TABLES = [
  'customers',
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
];

/** Loads the outlet's customer accounts anew from the server: balances, their ledger, and how payments are split. */
export async function refreshCreditFromServer(storeId: string): Promise<void> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    if ((await takeServersAccounts(storeId)) === 'overtaken') continue;
    localDataEvents.emit({ source: 'background-sync', reason: 'credit-reload', tables: CREDIT_TABLES });
    return;
  }
  throw new Error('The customer accounts kept changing while they were loaded.');
}

async function takeServersAccounts(storeId: string): Promise<'taken' | 'overtaken'> {
  const snapshot = await getBootstrapData(storeId);
  // A customer with unsent work is ahead of the server. The pull after that work's upload brings their balance.
  const { customerIds: ahead } = await withLocalDb(readOpenCustomerCreditIds);
  const customers = snapshot.customers.filter(({ id }) => !ahead.has(String(id)));
  if (customers.length === 0) return 'taken';

  const isOvertaken = async (db: LocalDb) => {
    const { customerIds: aheadNow } = await readOpenCustomerCreditIds(db);
    if (customers.some(({ id }) => aheadNow.has(String(id)))) return true;
    return hasPulledPast(db, storeId, snapshot.oplog_watermark);
  };
  const credits = snapshot.missingLists.includes('credit_transactions') ? null : snapshot.credit_transactions;
  const allocations = {
    paymentAllocations: snapshot.payment_allocations,
    paymentBalanceAllocations: snapshot.payment_balance_allocations,
    useCreditAllocations: snapshot.use_credit_allocations,
  };
  const taken = await applyServerCreditSnapshot(storeId, customers, credits, allocations, {
    skipIfPending: isOvertaken,
  });
  return taken > 0 ? 'taken' : 'overtaken';
}

/** The snapshot would undo what was pulled while it was on its way, and no pull brings that a second time. */
async function hasPulledPast(db: LocalDb, storeId: string, watermark: string | null): Promise<boolean> {
  const cursor = await readAppState(db, oplogCursorKeyForStore(storeId));
  return isOplogCursorString(cursor) && isOplogCursorString(watermark) && compareOplogCursors(cursor, watermark) > 0;
}
