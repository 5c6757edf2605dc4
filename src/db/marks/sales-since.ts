import { deleteAppState, readAppState, writeAppState } from '../app-state';
import type { LocalDb, ReadDb } from '../driver/types';

const keyOf = (storeId: string) => `sales_since:${storeId}`;

/** A download has an end however long the outlet's history is. From this time on every sale is here; null: all are. */
export const readSalesSince = (db: ReadDb, storeId: string): Promise<string | null> => readAppState(db, keyOf(storeId));

export const writeSalesSince = (db: LocalDb, storeId: string, since: string | null): Promise<void> =>
  since ? writeAppState(db, keyOf(storeId), since) : deleteAppState(db, keyOf(storeId));
