import { newId } from '@/lib/ids';
import { writeAppState } from '../app-state';
import type { LocalDb, ReadDb } from '../driver/types';

/** While a mark is set, that table of the outlet's catalogue must be loaded from the server again. */
export interface CatalogReloadMark {
  table: string;
  /** For taking back exactly this mark. */
  stamp: string;
}

const keyOf = (storeId: string, table: string): string => `catalog_reload_owed:${storeId}:${table}`;

export async function markCatalogReloadOwed(db: LocalDb, storeId: string, table: string): Promise<void> {
  await writeAppState(db, keyOf(storeId, table), newId());
}

export function readCatalogReloadsOwed(db: ReadDb, storeId: string): Promise<CatalogReloadMark[]> {
  return db.getAllAsync<CatalogReloadMark>(
    'SELECT substr(key, length(?) + 1) AS "table", value AS stamp FROM app_state WHERE key GLOB ?',
    [keyOf(storeId, ''), keyOf(storeId, '*')],
  );
}

/** A mark that was set anew during the reload has another stamp and stays. */
export async function clearCatalogReloadsOwed(db: LocalDb, storeId: string, marks: readonly CatalogReloadMark[]) {
  const rows = marks.map(({ table, stamp }) => [keyOf(storeId, table), stamp]);
  await db.runRowsAsync('DELETE FROM app_state WHERE key = ? AND value = ?', rows);
}
