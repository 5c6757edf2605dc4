import { newId } from '@/lib/ids';
import { readAppState, writeAppState } from '../app-state';
import type { LocalDb, ReadDb } from '../driver/types';

/** While the mark is set, the outlet's customer accounts must be loaded from the server again. */
const keyOf = (storeId: string): string => `credit_reload_owed:${storeId}`;

export const markCreditReloadOwed = (db: LocalDb, storeId: string) => writeAppState(db, keyOf(storeId), newId());

/** The stamp of the mark: one that was set anew since has another. */
export const readCreditReloadOwed = (db: ReadDb, storeId: string) => readAppState(db, keyOf(storeId));

export async function clearCreditReloadOwed(db: LocalDb, storeId: string, stamp: string | null): Promise<void> {
  await db.runAsync('DELETE FROM app_state WHERE key = ? AND value = ?', [keyOf(storeId), stamp]);
}
