import { withDbTransaction } from '@/db/db-queue';
import type { PulledChange } from '@/db/oplog-cursor';
import { serverTable } from '@/db/schema/columns';
import { groupBy } from '@/lib/group-by';
import { isRecord } from '@/lib/guards';
import { nowIso } from '@/lib/time';
import { applyMappedRows, mapRows, type RowMapping } from '@/services/sync-apply/mapped-row';
import { readUnsentRows } from '@/services/sync-apply/unsent-work';

export function isPulledChange(change: unknown): change is PulledChange {
  return isRecord(change) && typeof change.table === 'string' && isRecord(change.data);
}

/** Writes one page in one transaction. Rows with unsent work of this device stay as they are. */
export async function applyPulledPage(changes: readonly PulledChange[]): Promise<void> {
  if (changes.length === 0) return;
  const now = nowIso();
  await withDbTransaction(async (db) => {
    for (const [table, ofTable] of groupBy(changes, (change) => change.table)) {
      const mapping = mappingOf(table);
      if (!mapping) continue;
      const unsent = await readUnsentRows(db, table);
      const free = ofTable.filter((change) => !unsent.ids.has(String(change.entity_id)));
      const [deleted, live] = [true, false].map((isDelete) =>
        free.filter((change) => (change.operation === 'delete') === isDelete),
      );
      await applyMappedRows(db, mapping, live ?? [], now, (change) => change.data);
      const ids = JSON.stringify((deleted ?? []).map((change) => change.entity_id));
      if (ids !== '[]') await db.runAsync(`DELETE FROM ${table} WHERE id IN (SELECT value FROM json_each(?))`, [ids]);
    }
  }, 'pull:applyBatch');
}

const mappings = new Map<string, RowMapping | null>();

/** Null for tables that this device doesn't keep. */
function mappingOf(table: string): RowMapping | null {
  const known = mappings.get(table);
  if (known !== undefined) return known;
  const mapping = serverTable(table) ? mapRows(table) : null;
  mappings.set(table, mapping);
  return mapping;
}
