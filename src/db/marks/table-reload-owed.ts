import { newId } from '@/lib/ids';
import { writeAppState } from '../app-state';
import type { LocalDb, ReadDb } from '../driver/types';

/** While a mark is set, that table of the outlet must be loaded from the server again. */
export interface TableReloadMark {
  /** Of orders a single one: "orders:" and its id. */
  table: string;
  /** For taking back exactly this mark. */
  stamp: string;
}

/** At first only tables of the catalogue had marks. */
const keyOf = (storeId: string, table: string): string => `catalog_reload_owed:${storeId}:${table}`;

export async function markTableReloadOwed(db: LocalDb, storeId: string, table: string): Promise<void> {
  await writeAppState(db, keyOf(storeId, table), newId());
}

export function readTableReloadsOwed(db: ReadDb, storeId: string): Promise<TableReloadMark[]> {
  return db.getAllAsync<TableReloadMark>(
    'SELECT substr(key, length(?) + 1) AS "table", value AS stamp FROM app_state WHERE key GLOB ?',
    [keyOf(storeId, ''), keyOf(storeId, '*')],
  );
}

/** A mark that was set anew during the reload has another stamp and stays. */
export async function clearTableReloadsOwed(db: LocalDb, storeId: string, marks: readonly TableReloadMark[]) {
  const rows = marks.map(({ table, stamp }) => [keyOf(storeId, table), stamp]);
  await db.runRowsAsync('DELETE FROM app_state WHERE key = ? AND value = ?', rows);
}
