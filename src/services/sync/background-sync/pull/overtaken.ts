import type { LocalDb } from '@/db';
import { getRowMappingTable } from '@/db/mapped-row';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { parseQueueTimestampMs as timeMs } from '@/lib/sync/review/membership-loss';
import { groupBy } from '@/lib/values/group-by';
import { numberOr } from '@/lib/values/server-row';
import { existingIds } from '@/services/local-write/unsent-work';
import type { ApplyChanges, Page, RowChange } from './row-change';
import { TABLE_RULES } from './tables';

/**
 * For changes that don't come straight from the change feed: they may have been overtaken by it, and writing them would
 * bring an older state back, which the feed doesn't correct again. `werePutOff` says that they come out of the dead letters.
 */
export const unlessOvertaken =
  (apply: ApplyChanges, { werePutOff = false } = {}): ApplyChanges =>
  async (page, changes) => {
    const overtaken = await findOvertaken(page, changes, werePutOff);
    await noteBalancesInDoubt(page, overtaken);
    const outcomes = await apply(
      page,
      changes.filter((change) => !overtaken.has(change)),
    );
    for (const change of overtaken) outcomes.set(change, 'applied');
    return outcomes;
  };

/**
 * The changes of a row are in the server's order, so after one that isn't older none is, whatever the clocks of the
 * devices say.
 */
async function findOvertaken(
  { db }: Page,
  changes: readonly RowChange[],
  werePutOff: boolean,
): Promise<Set<RowChange>> {
  const overtaken = new Set<RowChange>();
  for (const [table, ofTable] of groupBy(changes, (change) => change.table)) {
    if (!TABLE_RULES.has(table)) continue;
    const stored = await readRowAges(db, table, ofTable);
    for (const change of ofTable) {
      const row = stored.get(change.id);
      if (row && isNewer(row, change.row, werePutOff)) overtaken.add(change);
      else stored.delete(change.id);
    }
  }
  return overtaken;
}

/**
 * A customer who looks newer here, yet comes with ledger rows that are new here, may only have been written by a clock
 * that is fast. Whether the balance holds those rows can't be told on the device, so the accounts are loaded anew.
 */
async function noteBalancesInDoubt({ db, storeId, changes }: Page, overtaken: ReadonlySet<RowChange>): Promise<void> {
  if (!storeId || overtaken.size === 0) return;
  const lastOfCustomer = new Map<unknown, RowChange>(
    changes.filter(({ table }) => table === 'customers').map((change) => [change.id, change]),
  );
  const ledgerIds = changes.flatMap(({ table, id, row }) => {
    const customer = lastOfCustomer.get(row.customer_id);
    return table === 'credit_transactions' && id && customer && overtaken.has(customer) ? [id] : [];
  });
  const known = await existingIds(db, 'credit_transactions', ledgerIds);
  if (ledgerIds.some((id) => !known.has(id))) await markCreditReloadOwed(db, storeId);
}

interface RowAge {
  /** 0 when the server's copy was never here, null in a table without versions. */
  readonly version?: unknown;
  readonly updated_at?: unknown;
}

async function readRowAges(
  db: LocalDb,
  table: string,
  changes: readonly RowChange[],
): Promise<Map<string | null, RowAge>> {
  const columns = getRowMappingTable(table).columns.map(({ name }) => name);
  const key = (TABLE_RULES.get(table)?.key ?? ['id']).join(" || ':' || ");
  const selected = (name: string, sql: string) => `${columns.includes(name) ? sql : 'NULL'} AS ${name}`;
  const rows = await db.getAllAsync<RowAge & { key: string }>(
    `SELECT ${key} AS key, ${selected('version', 'COALESCE(version, 0)')}, ${selected('updated_at', 'updated_at')}
     FROM ${table}
     WHERE ${key} IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(changes.map(({ id }) => id))],
  );
  return new Map(rows.map((row) => [row.key, row]));
}

/**
 * Versions come first: a device's clock may be wrong. But the server changes a row's totals without a new version. Of the
 * same version, a change that was put off is the later copy: had the feed brought a later one, it would no longer wait.
 * Any other may be long past, and only its time can tell.
 */
function isNewer(stored: RowAge, incoming: RowAge, wasPutOff: boolean): boolean {
  const sent = numberOr(incoming.version, 0);
  if (typeof stored.version === 'number' && sent > 0) {
    if (stored.version !== sent) return stored.version > sent;
    if (wasPutOff) return false;
  }
  return (timeMs(stored.updated_at) ?? 0) > (timeMs(incoming.updated_at) ?? Number.POSITIVE_INFINITY);
}
