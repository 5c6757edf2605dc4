import type { LocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import type { PulledChange } from '@/db/oplog-cursor';
import { isLocalSchemaFaultError } from '@/db/schema-fault';
import { errorText } from '@/db/sql-helpers';
import { groupBy } from '@/lib/group-by';
import { secureStorage } from '@/lib/secure-storage';
import { filledText } from '@/lib/server-row';
import { isServerOnlySyncTable } from '@/lib/sync/server-only-tables';
import { nowIso } from '@/lib/time';
import { readOpenCustomerCreditIds } from '@/services/local-store/customers';
import {
  createSaleItemProjectionBatch,
  flushSaleItemProjectionBatch,
  type SwallowedProjectionError,
} from '@/services/sync-apply/sale-item-projection';
import { type RowRef, readUnsentIndex } from '@/services/sync-apply/unsent-index';
import { clearDeadLetters, heldKey, readWaitingTables, writeDeadLetters } from './dead-letters';
import { quarantineUnknownSyncChange } from './quarantine';
import { type Outcome, type Outcomes, type Page, type RowChange, type Run, readRowChange } from './row-change';
import { withSavepoint } from './savepoint';
import { TABLE_RULES } from './tables';

/** Marks a sale whose lines could not be put right; the next backfill makes them anew. */
export const salesProjectionRepairKey = (storeId: string, saleId: string): string =>
  `sales_projection_repair:${storeId}:${saleId}`;

/** Changes of tables that others refer to come first; those of one table stay in the server's order. */
export function sortChangesByDependencyHierarchy<Change extends { readonly table: string }>(
  changes: readonly Change[],
): Change[] {
  const ranks = [...TABLE_RULES.keys()];
  const rankOf = (table: string) => (TABLE_RULES.has(table) ? ranks.indexOf(table) : ranks.length);
  const tables = [...groupBy(changes, (change) => change.table)];
  return tables.sort(([a], [b]) => rankOf(a) - rankOf(b)).flatMap(([, ofTable]) => ofTable);
}

export async function readOpenStoreId(): Promise<string | null> {
  return secureStorage.getCurrentStoreId().catch(() => null);
}

export function readRowChanges(changes: readonly PulledChange[], openStoreId: string | null): RowChange[] {
  return changes.map((change) => readRowChange(change, TABLE_RULES.get(change.table)?.key, openStoreId));
}

interface PageContext {
  storeId: string | null;
  /** All that came together, in the server's order, where only a part of it is applied. */
  changes?: readonly RowChange[];
  replaysDeadLetters?: boolean;
}

/** Reads once what all rules need to know. The handle is that of the transaction in which the part is written. */
export async function openPage(
  db: LocalDb,
  part: readonly RowChange[],
  { storeId, changes = part, replaysDeadLetters }: PageContext,
): Promise<Page> {
  let openCredit: ReturnType<Page['openCredit']> | undefined;
  return {
    db,
    now: nowIso(),
    storeId,
    changes,
    unsent: await readUnsentIndex(db, part.flatMap(rowsBehind)),
    waitingTables: replaysDeadLetters ? null : await readWaitingTables(db),
    projection: createSaleItemProjectionBatch(),
    pendingStock: new Map(),
    openCredit: () => {
      openCredit ??= readOpenCustomerCreditIds(db);
      return openCredit;
    },
  };
}

/** The row itself, and the sale or order that it is a line of. */
function rowsBehind({ id, storeId, row }: RowChange): RowRef[] {
  const parent = filledText(row.sale_id) ?? filledText(row.order_id);
  return parent
    ? [
        { id, storeId },
        { id: parent, storeId },
      ]
    : [{ id, storeId }];
}

export function isHeld(page: Page, change: RowChange): boolean {
  return TABLE_RULES.get(change.table)?.isHeld(page, change) ?? false;
}

/**
 * Runs the work in a transaction of its own, with the way to apply changes that is right for it: all in one go, and only
 * when that fails, the work once more with each change by itself.
 */
export async function inPageTransaction<T>(
  label: string,
  work: (db: LocalDb, apply: (page: Page, changes: readonly RowChange[]) => Promise<Outcomes>) => Promise<T>,
): Promise<T> {
  try {
    return await withDbTransaction((db) => work(db, applyTogether), label);
  } catch (error) {
    console.warn('[backgroundSync] A pulled change failed; applying each by itself', error);
    return withDbTransaction((db) => work(db, applyApart), label);
  }
}

/** Applies the changes in one go. When one of them fails, the whole fails, and the caller's transaction is to be undone. */
async function applyTogether(page: Page, changes: readonly RowChange[]): Promise<Outcomes> {
  const run: Run = { ...page, outcomes: new Map() };
  for (const [table, ofTable] of groupBy(sortChangesByDependencyHierarchy(changes), (change) => change.table)) {
    if (!TABLE_RULES.has(table)) await settleUnknownTable(run, ofTable);
    else for (const wave of cutWhereOrderMatters(ofTable)) await applyWave(run, table, wave);
  }
  return run.outcomes;
}

/** Lets each change stand or fall alone: a part that fails is undone and halved, until the bad change is by itself. */
async function applyApart(page: Page, changes: readonly RowChange[]): Promise<Outcomes> {
  try {
    return await withSavepoint(page.db, () => applyTogether(page, changes));
  } catch (error) {
    if (changes.length <= 1 || isFaultOfTable(error, changes)) return fail(changes, error);
    const middle = Math.ceil(changes.length / 2);
    const first = await applyApart(page, changes.slice(0, middle));
    return new Map([...first, ...(await applyApart(page, changes.slice(middle)))]);
  }
}

/** A table or column that this device lacks: no change of that table gets through, so they aren't tried one by one. */
function isFaultOfTable(error: unknown, changes: readonly RowChange[]): boolean {
  return isLocalSchemaFaultError(error) && changes.every(({ table }) => table === changes[0]?.table);
}

function fail(changes: readonly RowChange[], error: unknown): Outcomes {
  const message = errorText(error);
  for (const { table, operation } of changes.slice(0, 1)) {
    const details = { table, operation, error: message, changes: changes.length };
    console.error('[backgroundSync] Failed to apply change, routing to DLQ:', details);
  }
  return new Map(changes.map((change): [RowChange, Outcome] => [change, { error: message }]));
}

/** Rows may be written in any order, but not before a delete that came first, nor after one that came later. */
function cutWhereOrderMatters(changes: readonly RowChange[]): RowChange[][] {
  const waves: RowChange[][] = [];
  let isDelete = new Map<string | null, boolean>();
  for (const change of changes) {
    const removes = change.operation === 'delete';
    const current = waves.at(-1);
    if (!current || isDelete.get(change.id) === !removes) {
      waves.push([change]);
      isDelete = new Map();
    } else {
      current.push(change);
    }
    isDelete.set(change.id, removes);
  }
  return waves;
}

async function applyWave(run: Run, table: string, changes: readonly RowChange[]): Promise<void> {
  const rule = TABLE_RULES.get(table);
  if (!rule) return;
  for (const change of changes) if (change.id === null) skip(run, change, 'names no row');
  const held = changes.filter((change) => change.id !== null && rule.isHeld(run, change));
  if (held.length > 0) await putOff(run, table, held);
  const free = changes.filter((change) => !run.outcomes.has(change));
  const [removed, written] = [true, false].map((removes) =>
    free.filter((change) => (change.operation === 'delete') === removes),
  );
  if (removed?.length) await rule.remove(run, removed);
  if (written?.length) await rule.write(run, written);

  for (const change of free) if (!run.outcomes.has(change)) run.outcomes.set(change, 'applied');
  if (run.waitingTables?.has(table)) {
    const applied = free.filter((change) => run.outcomes.get(change) === 'applied');
    await clearDeadLetters(
      run.db,
      table,
      applied.map(({ id }) => id),
    );
  }
}

/** Unsent work goes up first; the server's changes are kept and taken in afterwards. */
async function putOff(run: Run, table: string, changes: readonly RowChange[]): Promise<void> {
  for (const change of changes) run.outcomes.set(change, 'held');
  if (!run.waitingTables) return;
  console.log(
    `[backgroundSync] Skipping ${table} pull for pending items:`,
    changes.map(({ id }) => id),
  );
  run.waitingTables.add(table);
  await writeDeadLetters(
    run.db,
    changes.map((change) => ({ change, message: heldKey(change) })),
  );
}

function skip(run: Run, change: RowChange, why: string): void {
  run.outcomes.set(change, 'skipped');
  const { table, operation, id } = change;
  // Not the row: it may hold what has no place in a log.
  console.warn(`[backgroundSync] A change ${why}, skipping`, { table, operation, id });
}

async function settleUnknownTable(run: Run, changes: readonly RowChange[]): Promise<void> {
  for (const change of changes) {
    if (isServerOnlySyncTable(change.table)) {
      run.outcomes.set(change, 'applied');
    } else if (change.pulled.source === 'catchup') {
      await quarantineUnknownSyncChange(run.db, change.pulled);
      run.outcomes.set(change, 'applied');
    } else {
      skip(run, change, `is for the unknown table '${change.table}'`);
    }
  }
}

/** Puts the lines of the sales right that the changes touched, each once. Call it before the commit. */
export async function finishSales({ db, projection, storeId }: Page): Promise<void> {
  const failures: SwallowedProjectionError[] = [];
  await flushSaleItemProjectionBatch(db, projection, {
    swallowErrors: true,
    onSwallowed: (swallowed) => failures.push(...swallowed),
  });
  for (const { saleId } of failures) {
    if (storeId) await writeAppState(db, salesProjectionRepairKey(storeId, saleId), '1');
  }
}

/**
 * Applies one change inside the caller's transaction. False when it says too little or waits for unsent work; then it is
 * kept among the dead letters, unless the caller keeps it. When it fails, nothing of it stays.
 */
export async function applyChangeToDatabase(
  db: LocalDb,
  pulled: PulledChange,
  { keepsHeldChange = true } = {},
): Promise<boolean> {
  const storeId = await readOpenStoreId();
  const changes = readRowChanges([pulled], storeId);
  const outcomes = await withSavepoint(db, async () => {
    const page = await openPage(db, changes, { storeId, replaysDeadLetters: !keepsHeldChange });
    const applied = await applyTogether(page, changes);
    await finishSales(page);
    return [...applied.values()];
  });
  for (const outcome of outcomes) if (typeof outcome === 'object') throw new Error(outcome.error);
  return outcomes.includes('applied');
}
