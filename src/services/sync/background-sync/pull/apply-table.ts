/*
 * Settles the changes of one table and records in run.outcomes what became of each. Changes
 * without an id are skipped, and the rest are cut into waves that run one after another. Within a
 * wave, changes the table's rule holds back are put off first, then deletes run, then writes. What
 * still has no outcome after that counts as applied. Tables without a rule take a path of their
 * own, where nothing is written to a table of that name.
 */
import { isServerOnlySyncTable } from '@/lib/sync/server-only-tables';
import { heldKey } from '@/services/sync/sync-apply/held-rows';
import { clearDeadLetters, recordDeferredPullChange } from './dead-letters';
import { quarantineUnknownSyncChange } from './quarantine';
import type { RowChange, Run, TableRule } from './row-change';
import { TABLE_RULES } from './tables';

/** Takes in the changes of one table, in the server's order. */
export async function applyTable(run: Run, table: string, changes: readonly RowChange[]): Promise<void> {
  const rule = TABLE_RULES.get(table);
  if (!rule) return settleUnknownTable(run, changes);
  for (const change of changes) {
    if (change.id === null) skip(run, change, isDelete(change) ? 'Delete operation missing ID:' : 'Change missing ID:');
  }
  const named = changes.filter((change) => change.id !== null);
  for (const wave of cutWhereOrderMatters(named)) await applyWave(run, table, rule, wave);
}

const isDelete = ({ operation }: RowChange) => operation === 'delete';

/** Rows may be written in any order, but not before a delete that came first, nor after one that came later. */
function cutWhereOrderMatters(changes: readonly RowChange[]): (readonly RowChange[])[] {
  // Without a delete there is one wave, even when an id comes twice; the rule then gets both in
  // the server's order.
  if (!changes.some(isDelete)) return [changes];
  const waves: RowChange[][] = [];
  let deletes = new Map<string | null, boolean>();
  for (const change of changes) {
    // An id not yet seen in this wave gives undefined, which equals neither boolean, so it never
    // cuts. For write a, delete b, delete a, the third change finds false for a and starts a
    // second wave.
    const turnsRound = deletes.get(change.id) === !isDelete(change);
    if (waves.length === 0 || turnsRound) {
      waves.push([]);
      deletes = new Map();
    }
    waves.at(-1)?.push(change);
    deletes.set(change.id, isDelete(change));
  }
  return waves;
}

async function applyWave(run: Run, table: string, rule: TableRule, changes: readonly RowChange[]): Promise<void> {
  const held = changes.filter((change) => rule.isHeld(run, change));
  if (held.length > 0) await putOff(run, table, held);

  // putOff has just given the held ones their outcome, so this leaves them out.
  const free = held.length > 0 ? changes.filter((change) => !run.outcomes.has(change)) : changes;
  const removed = free.filter(isDelete);
  const written = removed.length > 0 ? free.filter((change) => !isDelete(change)) : free;
  // Deletes can go ahead of all writes because no id has both in one wave.
  if (removed.length > 0) await rule.remove(run, removed);
  if (written.length > 0) await rule.write(run, written);

  // An outcome that remove or write has set, such as an error, stays as it is.
  const applied = free.filter((change) => !run.outcomes.has(change));
  for (const change of applied) run.outcomes.set(change, 'applied');
  if (!run.waitingTables?.has(table)) return;
  const ids = applied.map(({ id }) => id);
  await clearDeadLetters(run.db, table, ids);
}

/** Unsent work goes up first; the server's changes are kept and taken in afterwards. */
async function putOff(run: Run, table: string, changes: readonly RowChange[]): Promise<void> {
  for (const change of changes) run.outcomes.set(change, 'held');
  if (!run.waitingTables) return;
  const ids = changes.map(({ id }) => id);
  console.log(`[backgroundSync] Skipping ${table} pull for pending item:`, ...ids);
  // From here on, changes of this table that do get applied also clear their dead letters, in this
  // wave and in later ones.
  run.waitingTables.add(table);
  const letters = changes.map((change) => ({ change, message: heldKey(change) }));
  await recordDeferredPullChange(run.db, letters);
}

async function settleUnknownTable(run: Run, changes: readonly RowChange[]): Promise<void> {
  for (const change of changes) {
    if (isServerOnlySyncTable(change.table)) {
      run.outcomes.set(change, 'applied');
    } else if (change.pulled.source === 'catchup') {
      // If this throws, the change gets no outcome and the error goes up to the caller.
      await quarantineUnknownSyncChange(run.db, change.pulled);
      run.outcomes.set(change, 'applied');
    } else {
      skip(run, change, `Unknown table '${change.table}' in change, skipping`);
    }
  }
}

/**
 * A skipped change is neither counted as applied nor kept for later as a failure.
 */
function skip(run: Run, change: RowChange, warning: string): void {
  run.outcomes.set(change, 'skipped');
  const { table, operation, id } = change;
  // Not the row: it may hold what has no place in a log.
  console.warn(`[backgroundSync] ${warning}`, { table, operation, id });
}
