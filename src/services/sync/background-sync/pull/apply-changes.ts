import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { isLocalSchemaFaultError } from '@/db/faults/schema-fault';
import type { PulledChange } from '@/db/marks/oplog-cursor';
import { errorText } from '@/db/sql-helpers';
import { secureStorage } from '@/lib/access/secure-storage';
import { groupBy } from '@/lib/values/group-by';
import { noteFailedWrite } from '@/platform/storage/no-room';
import { applyTable } from './apply-table';
import { unlessOvertaken } from './overtaken';
import { closePage, openPage, readRowChanges } from './page';
import type { ApplyChanges, Outcome, Outcomes, RowChange, Run } from './row-change';
import { withSavepoint } from './savepoint';
import { TABLE_RULES } from './tables';

/** Changes of tables that others refer to come first; those of one table stay in the server's order. */
export function sortChangesByDependencyHierarchy(changes: readonly RowChange[]): RowChange[] {
  return tablesInOrder(changes).flatMap(([, ofTable]) => ofTable);
}

function tablesInOrder(changes: readonly RowChange[]): [table: string, changes: RowChange[]][] {
  const order = [...TABLE_RULES.keys()];
  const rankOf = (table: string) => (TABLE_RULES.has(table) ? order.indexOf(table) : order.length);
  return [...groupBy(changes, (change) => change.table)].sort(([a], [b]) => rankOf(a) - rankOf(b));
}

/**
 * Runs the work in a transaction of its own, with the way to apply changes that is right for it: all in one go, and only
 * when that fails, the work once more with each change by itself.
 */
export async function inPageTransaction<T>(
  label: string,
  work: (db: LocalDb, apply: ApplyChanges) => Promise<T>,
): Promise<T> {
  try {
    return await withDbTransaction((db) => work(db, applyTogether), label);
  } catch (error) {
    console.warn('[backgroundSync] A pulled change failed; applying each by itself', error);
    // On a full device only the first failure says so: after it SQLite gives up the second transaction.
    noteFailedWrite(error);
    return withDbTransaction((db) => work(db, applyApart), label);
  }
}

/** When one of the changes fails, all of it fails, and the caller has to undo what was written. */
const applyTogether: ApplyChanges = async (page, changes) => {
  const run: Run = { ...page, outcomes: new Map() };
  for (const [table, ofTable] of tablesInOrder(changes)) await applyTable(run, table, ofTable);
  return run.outcomes;
};

/** Lets each change stand or fall alone: a part that fails is undone and halved, until the bad change is by itself. */
const applyApart: ApplyChanges = async (page, changes) => {
  try {
    return await withSavepoint(page.db, () => applyTogether(page, changes));
  } catch (error) {
    if (changes.length <= 1 || isFaultOfTable(error, changes)) return failAll(changes, error);
    const middle = Math.ceil(changes.length / 2);
    const first = await applyApart(page, changes.slice(0, middle));
    return new Map([...first, ...(await applyApart(page, changes.slice(middle)))]);
  }
};

/** This device lacks a table or column: no change of that table gets through, so they aren't tried one by one. */
function isFaultOfTable(error: unknown, changes: readonly RowChange[]): boolean {
  return isLocalSchemaFaultError(error) && changes.every(({ table }) => table === changes[0]?.table);
}

function failAll(changes: readonly RowChange[], cause: unknown): Outcomes {
  const error = errorText(cause);
  const [first] = changes;
  const details = { table: first?.table, operation: first?.operation, changes: changes.length, error };
  console.error('[backgroundSync] Failed to apply change, routing to DLQ:', details);
  return new Map(changes.map((change): [RowChange, Outcome] => [change, { error }]));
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
  const storeId = await secureStorage.getCurrentStoreId();
  const changes = readRowChanges([pulled], storeId);
  const outcomes = await withSavepoint(db, async () => {
    const page = await openPage(db, changes, { storeId, replaysDeadLetters: !keepsHeldChange });
    const apply = pulled.source === 'catchup' ? unlessOvertaken(applyTogether) : applyTogether;
    const applied = await apply(page, changes);
    await closePage(page);
    return [...applied.values()];
  });
  for (const outcome of outcomes) if (typeof outcome === 'object') throw new Error(outcome.error);
  return outcomes.includes('applied');
}
