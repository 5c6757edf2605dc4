import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import { BALANCES_STOCK_AUTHORITY, hasStockOutboxStillSending, readStockAuthority } from '@/db/stock';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { nowIso } from '@/lib/dates/time';
import { isOnline } from '@/lib/network';
import { refreshSalePaidStateForAllocations } from '@/services/receivables/sale-paid-state';
import { requestFollowUpSync } from '@/services/sync/background-sync';
import { hasUnsentAccountWork } from '@/services/sync/local-store/customers';
import { importLists } from '@/services/sync/local-store/import-snapshot';
import {
  clearSettledReloads,
  readSettledReloads,
  type SettledReloads,
} from '@/services/sync/local-store/settled-reloads';
import { copyFloorToInventory } from '@/services/sync/local-store/stock';
import { type BootstrapPayload, NO_JOB_WATERMARK } from '@/services/sync/store/bootstrap-payload';
import { getBootstrapData } from '@/services/sync/store/envelope';
import { notePullPosition } from '@/services/sync/sync-apply/pull-position';
import { localDataEvents } from '@/stores/local-data-events';

const BALANCES = ['inventory_balances'];
const FLOOR_STOCK = ['inventory', 'inventory_adjustments'];
const ACCOUNTS = [
  'customers',
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
];

/** The lists of a snapshot that bring a table, where it isn't the one of its name alone. */
const LISTS_OF_TABLE: Readonly<Record<string, readonly string[]>> = {
  product_categories: ['categories'],
  // A customer's limit stands in their profile.
  customers: ['customers', 'customer_profiles'],
  // A product carries a copy of its first image, which may be a photo that only this device has.
  products: ['products', 'product_images'],
  store_products: ['store_products', 'store_product_sell_options'],
};

/** What screens show of these lists besides the table of the same name. */
const SHOWN_IN: Readonly<Record<string, readonly string[]>> = {
  categories: ['product_categories'],
  inventory: ['products'],
  inventory_balances: ['inventory', 'products'],
  payment_allocations: ['sales'],
  product_images: ['products'],
};

interface Plan {
  owed: SettledReloads;
  lists: readonly string[];
  bringBackWhatCame: (db: LocalDb) => Promise<boolean>;
}

const oneAtATime = createKeyedQueue();

/**
 * Loads anew whatever the outlet owes, with one download, and gives the lists that came for it. Null when nothing is owed,
 * or all of it waits for unsent work or the network.
 */
export function reloadOwed(storeId: string): Promise<BootstrapPayload | null> {
  return oneAtATime(storeId, async () => {
    if (!(await isOnline())) return null;
    const plan = await withDbTransaction((db) => planReload(db, storeId), `reload:${storeId}:before`);
    const { lists } = plan;
    if (lists.length === 0) return null;
    const snapshot = await getBootstrapData(storeId, [...lists, 'sales_since', 'oplog_watermark']);
    // An answer without them, as after a 404, doesn't say that the shelves are empty.
    const isUseless = snapshot.missingLists.some((list) => lists.includes(list));
    if (isUseless || snapshot.oplog_watermark === NO_JOB_WATERMARK) return snapshot;
    const hasNewer = await withDbTransaction((db, tx) => takeIn(db, tx, storeId, snapshot, plan), `reload:${storeId}`);
    const tables = [...new Set(lists.flatMap((list) => [list, ...(SHOWN_IN[list] ?? [])]))];
    localDataEvents.emit({ source: 'background-sync', reason: 'server-refresh', tables });
    if (hasNewer) requestFollowUpSync();
    return snapshot;
  });
}

/** Once all that is being loaded stands in the database. */
export const endOfReload = (storeId: string): Promise<void> => oneAtATime(storeId, async () => {});

/** Stock and accounts with unsent work are ahead of the server's: their reload stays owed until it has gone. */
async function planReload(db: LocalDb, storeId: string): Promise<Plan> {
  const marks = await readSettledReloads(db, storeId);
  const owed = {
    ...marks,
    stock: marks.stock && (await hasStockOutboxStillSending(db, storeId)) ? null : marks.stock,
    credit: marks.credit && (await hasUnsentAccountWork(db, storeId)) ? null : marks.credit,
  };
  const isByPlace = (await readStockAuthority(db, storeId)) === BALANCES_STOCK_AUTHORITY;
  const lists = [
    ...(owed.stock ? (isByPlace ? BALANCES : FLOOR_STOCK) : []),
    ...(owed.credit ? ACCOUNTS : []),
    ...owed.tables.flatMap(({ table }) => LISTS_OF_TABLE[table] ?? table.split(':', 1)),
  ];
  return { owed, lists: [...new Set(lists)], bringBackWhatCame: await notePullPosition(db, storeId) };
}

/** True when sync has brought something since the download began. */
async function takeIn(
  db: LocalDb,
  tx: QueueToken,
  storeId: string,
  snapshot: BootstrapPayload,
  { owed, bringBackWhatCame }: Plan,
): Promise<boolean> {
  const paidBefore = owed.credit && (await readSharesBySale(db, storeId));
  const orders = snapshot.orders?.filter(({ id }) => owed.tables.some(({ table }) => table === `orders:${id}`));
  await importLists(db, storeId, { ...snapshot, orders });
  if (owed.stock) await copyFloorToInventory(db, storeId, nowIso());
  if (paidBefore) {
    const paid = [...(await readSharesBySale(db, storeId))].filter(([id, cents]) => cents !== paidBefore.get(id));
    const saleIds = paid.map(([id]) => id);
    await refreshSalePaidStateForAllocations(storeId, saleIds, { tx });
  }
  await clearSettledReloads(db, storeId, owed);
  return bringBackWhatCame(db);
}

/** What its shares pay of each sale that has any. */
async function readSharesBySale(db: LocalDb, storeId: string): Promise<Map<string, number>> {
  const sharesIn = (table: string) =>
    `SELECT sale_id, amount_cents * (status = 'applied' AND deleted_at IS NULL) AS cents FROM ${table} WHERE store_id = ?1`;
  const rows = await db.getAllAsync<{ sale_id: string; cents: number }>(
    `SELECT sale_id, TOTAL(cents) AS cents
     FROM (${sharesIn('payment_allocations')} UNION ALL ${sharesIn('use_credit_allocations')}) GROUP BY sale_id`,
    [storeId],
  );
  return new Map(rows.map(({ sale_id, cents }) => [sale_id, cents]));
}
