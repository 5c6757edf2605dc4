import { readAppState, writeAppState } from '../app-state';
import type { LocalDb, ReadDb } from '../driver/types';

/**
 * The stock authority of an outlet says which figure counts as its floor stock: the `inventory` row, or the balance of
 * its floor place. The server decides it.
 */
export const LEGACY_STOCK_AUTHORITY = 'legacy';
export const BALANCES_STOCK_AUTHORITY = 'balances_v1';
export type StockAuthority = typeof LEGACY_STOCK_AUTHORITY | typeof BALANCES_STOCK_AUTHORITY;

/** SQL condition where `ss` is the outlet's `store_settings` row, which may be missing. */
export const BALANCES_CANONICAL_SQL = `COALESCE(ss.stock_authority, '') = '${BALANCES_STOCK_AUTHORITY}'`;

/** A copy beside the settings, for a file whose settings table can't answer yet. */
const authorityKey = (storeId: string): string => `stock_authority:${storeId}`;

export async function readStockAuthority(db: ReadDb, storeId: string | null | undefined): Promise<StockAuthority> {
  if (!storeId) return LEGACY_STOCK_AUTHORITY;
  let balances: boolean;
  try {
    const row = await db.getFirstAsync<{ canonical: number }>(
      `SELECT CASE WHEN ${BALANCES_CANONICAL_SQL} THEN 1 ELSE 0 END AS canonical
       FROM (SELECT ? AS store_id) req LEFT JOIN store_settings ss ON ss.store_id = req.store_id`,
      [storeId],
    );
    balances = row?.canonical === 1;
  } catch {
    balances = (await readAppState(db, authorityKey(storeId))) === BALANCES_STOCK_AUTHORITY;
  }
  return balances ? BALANCES_STOCK_AUTHORITY : LEGACY_STOCK_AUTHORITY;
}

export async function writeStockAuthority(
  db: LocalDb,
  storeId: string | null | undefined,
  authority: StockAuthority,
): Promise<void> {
  if (!storeId) return;
  await writeAppState(db, authorityKey(storeId), authority);
  try {
    await db.runAsync(
      `INSERT INTO store_settings (store_id, stock_authority) VALUES (?, ?)
       ON CONFLICT(store_id) DO UPDATE SET stock_authority = excluded.stock_authority`,
      [storeId, authority],
    );
  } catch (error) {
    console.warn(
      '[floorStock] store_settings authority upsert failed:',
      error instanceof Error ? error.message : error,
    );
  }
}

/** A server that says nothing we know leaves the outlet's authority as it is. */
export function resolveIncomingStockAuthority(current: StockAuthority, incoming: unknown): StockAuthority {
  return incoming === BALANCES_STOCK_AUTHORITY || incoming === LEGACY_STOCK_AUTHORITY ? incoming : current;
}

export async function applyIncomingStockAuthority(
  db: LocalDb,
  storeId: string,
  incoming: unknown,
): Promise<StockAuthority> {
  const authority = resolveIncomingStockAuthority(await readStockAuthority(db, storeId), incoming);
  await writeStockAuthority(db, storeId, authority);
  return authority;
}
