import type { LocalDb, ReadDb } from '@/db';
import { clearCreditReloadOwed, readCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { clearTableReloadsOwed, readTableReloadsOwed, type TableReloadMark } from '@/db/marks/table-reload-owed';
import { clearStockReloadOwed, readStockReloadOwed } from '@/db/stock';
import { hasUnsentAccountWork } from './customers';

/** The reloads that an outlet owed when its snapshot was asked for, by their stamps. */
export interface SettledReloads {
  stock: string | null;
  credit: string | null;
  tables: readonly TableReloadMark[];
}

export const readSettledReloads = async (db: ReadDb, storeId: string): Promise<SettledReloads> => ({
  stock: await readStockReloadOwed(db, storeId),
  credit: await readCreditReloadOwed(db, storeId),
  tables: await readTableReloadsOwed(db, storeId),
});

/** The whole outlet brings what they were about. Accounts that unsent money keeps as they are stay owed. */
export async function clearSettledReloads(db: LocalDb, storeId: string, settled: SettledReloads): Promise<void> {
  if (settled.stock) await clearStockReloadOwed(db, storeId, settled.stock);
  await clearTableReloadsOwed(db, storeId, settled.tables);
  if (!(await hasUnsentAccountWork(db, storeId))) await clearCreditReloadOwed(db, storeId, settled.credit);
}
