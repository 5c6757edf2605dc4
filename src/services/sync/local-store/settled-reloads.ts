import type { LocalDb, ReadDb } from '@/db';
import {
  type CatalogReloadMark,
  clearCatalogReloadsOwed,
  readCatalogReloadsOwed,
} from '@/db/marks/catalog-reload-owed';
import { clearCreditReloadOwed, readCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { clearStockReloadOwed, readStockReloadOwed } from '@/db/stock';
import { readOpenCustomerCreditIds } from './customers';

/** The reloads that an outlet owed when its snapshot was asked for, by their stamps. */
export interface SettledReloads {
  stock: string | null;
  credit: string | null;
  catalog: readonly CatalogReloadMark[];
}

export const readSettledReloads = async (db: ReadDb, storeId: string): Promise<SettledReloads> => ({
  stock: await readStockReloadOwed(db, storeId),
  credit: await readCreditReloadOwed(db, storeId),
  catalog: await readCatalogReloadsOwed(db, storeId),
});

/** The whole outlet brings what they were about. Accounts that unsent money keeps as they are stay owed. */
export async function clearSettledReloads(db: LocalDb, storeId: string, settled: SettledReloads): Promise<void> {
  if (settled.stock) await clearStockReloadOwed(db, storeId, settled.stock);
  await clearCatalogReloadsOwed(db, storeId, settled.catalog);
  const { movedIds, sharedIds } = await readOpenCustomerCreditIds(db);
  if (movedIds.size + sharedIds.size === 0) await clearCreditReloadOwed(db, storeId, settled.credit);
}
