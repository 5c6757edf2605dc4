/*
 * Brings the server's three kinds of allocation rows into their local tables. The three exported
 * writers differ only in their mapping and share one path, which settles the outlet id and the
 * version before the upsert. The snapshot import first reads what is known here, filters each list
 * by it and then calls those same writers. So the customers, payments and sales of a snapshot must
 * be written before it runs. Whoever calls a writer directly gets none of these checks.
 */
import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, type MappingOptions, mapRows, type RowMapping } from '@/db/mapped-row';
import { sqlOutboxStillSending } from '@/db/outbox-sql';
import { nowIso } from '@/lib/dates/time';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { bareId, existingIds } from '@/services/local-write/unsent-work';

// How a customer's payments and store credit are split onto sales.

/** Only what the server decides later changes on a row that is here already. */
const FIXED = ['store_id', 'customer_id', 'credit_transaction_id', 'sale_id', 'recorded_by', 'created_at'];

const OPTIONS: MappingOptions = {
  aliases: { store_id: ['tenant_id'] },
  defaults: { status: 'applied', updated_at: (row) => row.created_at },
  skipOnUpdate: FIXED,
  preserveIfNull: ['server_note'],
};

/**
 * The version stays as first stored for these rows, while the other two mappings let an update
 * change it.
 */
const PAYMENT_ALLOCATIONS = mapRows('payment_allocations', { ...OPTIONS, skipOnUpdate: [...FIXED, 'version'] });
const PAYMENT_BALANCE_ALLOCATIONS = mapRows('payment_balance_allocations', OPTIONS);
const USE_CREDIT_ALLOCATIONS = mapRows('use_credit_allocations', {
  ...OPTIONS,
  skipOnUpdate: [...FIXED, 'idempotency_key'],
});

type AllocationWriter = (db: LocalDb, rows: readonly ServerRow[]) => Promise<void>;

export const upsertPaymentAllocationRows: AllocationWriter = (db, rows) =>
  upsertAllocations(db, PAYMENT_ALLOCATIONS, rows);
export const upsertPaymentBalanceAllocationRows: AllocationWriter = (db, rows) =>
  upsertAllocations(db, PAYMENT_BALANCE_ALLOCATIONS, rows);
export const upsertUseCreditAllocationRows: AllocationWriter = (db, rows) =>
  upsertAllocations(db, USE_CREDIT_ALLOCATIONS, rows);

async function upsertAllocations(db: LocalDb, mapping: RowMapping, rows: readonly ServerRow[]): Promise<void> {
  // A version below 1 is raised to 1 and a fraction is rounded: 0 gives 1, 2.6 gives 3.
  const versioned = rows.map((row) => ({
    ...row,
    // The outlet's id may stand under either name; the tenant's counts first.
    store_id: row.tenant_id ?? row.store_id,
    version: Math.max(1, Math.round(numberOr(row.version, 1))),
  }));
  await applyMappedRows(db, mapping, versioned, nowIso());
}

export interface AllocationSnapshot {
  paymentAllocations?: readonly ServerRow[];
  paymentBalanceAllocations?: readonly ServerRow[];
  useCreditAllocations?: readonly ServerRow[];
  /** Sales may be missing here because they are old. */
  lacksOldSales?: boolean;
}

/** Writes the outlet's allocations but for those still being sent and those whose payment, customer or sale isn't here. */
export async function importPaymentAllocationSnapshot(
  db: LocalDb,
  storeId: string,
  {
    paymentAllocations = [],
    paymentBalanceAllocations = [],
    useCreditAllocations = [],
    lacksOldSales = false,
  }: AllocationSnapshot,
): Promise<{ allocations: number; balanceShares: number; useCredit: number }> {
  // Put together so that one lookup for each kind of id serves all three lists.
  const rows = [...paymentAllocations, ...paymentBalanceAllocations, ...useCreditAllocations];
  const sending = await idsStillSending(db);
  const customers = await existingIds(db, 'customers', idsOf(rows, 'customer_id'));
  const payments = await existingIds(db, 'credit_transactions', idsOf(rows, 'credit_transaction_id'));
  const sales = await existingIds(db, 'transactions', idsOf(rows, 'sale_id'));

  // An id that is null or not text counts as unknown, so a row without a customer is dropped.
  const has = (known: ReadonlySet<string>, id: unknown) => typeof id === 'string' && known.has(id);
  // The outlet is judged by the same order of names as in the upsert; a row can't pass for one
  // outlet and be stored under another.
  const isUsable = (row: ServerRow) => {
    const id = filledText(row.id);
    return id && (row.tenant_id ?? row.store_id) === storeId && !sending.has(id) && has(customers, row.customer_id);
  };
  const isFromPayment = (row: ServerRow) => isUsable(row) && has(payments, row.credit_transaction_id);

  // With old sales lacking, an unknown sale is no reason to drop a row. Balance shares aren't
  // checked for a sale at all.
  const hasSale = (row: ServerRow) => lacksOldSales || has(sales, row.sale_id);
  const allocations = paymentAllocations.filter((row) => isFromPayment(row) && hasSale(row));
  const balanceShares = paymentBalanceAllocations.filter(isFromPayment);
  const useCredit = useCreditAllocations.filter((row) => isUsable(row) && hasSale(row));
  await upsertPaymentAllocationRows(db, allocations);
  await upsertPaymentBalanceAllocationRows(db, balanceShares);
  await upsertUseCreditAllocationRows(db, useCredit);
  // These count the rows that passed the filters, not the rows that changed.
  return { allocations: allocations.length, balanceShares: balanceShares.length, useCredit: useCredit.length };
}

function idsOf(rows: readonly ServerRow[], column: string): Set<string> {
  return new Set(rows.map((row) => row[column]).filter((id) => typeof id === 'string'));
}

/**
 * One set serves all three tables. It may hold a null, which matches nothing because only filled
 * ids are looked up in it.
 */
async function idsStillSending(db: LocalDb): Promise<Set<string | null>> {
  const rows = await db.getAllAsync<{ entity_id: string }>(
    `SELECT entity_id FROM sync_queue
     WHERE entity_type IN ('payment_allocations', 'payment_balance_allocations', 'use_credit_allocations')
       AND ${sqlOutboxStillSending()}`,
  );
  return new Set(rows.map((row) => bareId(row.entity_id)));
}
