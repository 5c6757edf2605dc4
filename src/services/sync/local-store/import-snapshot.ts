import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { forgetFreedOrders } from '@/db/marks/anomaly-marks';
import { markCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { writeSalesSince } from '@/db/marks/sales-since';
import { errorText } from '@/db/sql-helpers';
import { hasStockOutboxStillSending, markStockReloadOwed } from '@/db/stock';
import { nowIso } from '@/lib/dates/time';
import { SALE_RECORD_TYPES } from '@/lib/sync/outbox/kinds';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { readUnsentRows } from '@/services/local-write/unsent-work';
import {
  BOOTSTRAP_LISTS,
  type BootstrapListKey,
  type BootstrapPayload,
  OPTIONAL_BOOTSTRAP_LISTS,
} from '@/services/sync/store/bootstrap-payload';
import { importBootstrapCustomerProfiles } from '@/services/sync/sync-apply/customer-profiles';
import { dropWaitingRows, keepHeldRows } from '@/services/sync/sync-apply/held-rows';
import { importPaymentAllocationSnapshot } from '@/services/sync/sync-apply/payment-allocations';
import { placePullBehindSnapshot } from '@/services/sync/sync-apply/pull-position';
import { importBootstrapPullSnapshot, type PullSnapshot } from '@/services/sync/sync-apply/pull-snapshot';
import {
  createSaleItemProjectionBatch,
  reconcileSaleItemProjections,
} from '@/services/sync/sync-apply/sale-item-projection';
import { showUnsentMoney } from '@/services/sync/sync-apply/unsent-money';
import {
  replaceCategories,
  replaceGlobalUnits,
  replaceProductImages,
  replaceProductPriceTiers,
  replaceProducts,
  replaceProductUomStacks,
  replaceSellOptions,
  replaceStoreProducts,
  snapshotPreservedProductImages,
} from './catalog';
import { readOpenCustomerCreditIds, replaceCreditTransactions, replaceCustomers } from './customers';
import { replaceFieldTables } from './field-sales';
import { type OutletOwner, replaceMembers } from './members';
import { ensureStoreSettings, type OutletRecord, upsertMerchant, upsertStore } from './outlet';
import { replaceSales, replaceTransactions } from './sales';
import { clearSettledReloads, type SettledReloads } from './settled-reloads';
import {
  replaceBalances,
  replaceInventory,
  replaceInventoryAdjustments,
  replaceInventoryLocations,
  replaceLocationAssignments,
} from './stock';
import { replaceDevices, replaceSyncMetadata, replaceSyncQueue } from './sync-tables';

interface ImportOptions {
  /** The signed-in user. They become the outlet's owner here only where the server names them so. */
  owner?: OutletOwner | null;
  settled?: SettledReloads;
}

interface Import {
  db: LocalDb;
  outlet: OutletRecord;
  payload: BootstrapPayload;
  now: string;
  /** Whether the answer carried the list; one that it didn't says nothing about the rows here. */
  has: (list: BootstrapListKey) => boolean;
}

/**
 * Writes an outlet's snapshot. All of it is one transaction: whatever interrupts it, the device has its old data or the
 * new, never half of each, and what it hasn't sent yet in either case.
 */
export async function importBootstrapPayload(
  outlet: OutletRecord,
  payload: BootstrapPayload,
  { owner, settled }: ImportOptions = {},
): Promise<void> {
  const missing = new Set(payload.missingLists);
  const has = (list: BootstrapListKey) => !missing.has(list);
  try {
    await withDbTransaction(async (db) => {
      const snapshot: Import = { db, outlet, payload, now: nowIso(), has };
      // First: what follows may owe one anew.
      if (settled && missing.size === 0) await clearSettledReloads(db, outlet.id, settled);
      await dropWaitingRows(db, outlet.id, (table) => rowsOfTable(snapshot, table));
      await importOutlet(snapshot, owner ?? null);
      await importTrade(snapshot);
      await showUnsentMoney(db, outlet.id);
      if (payload.orders) await forgetFreedOrders(db, outlet.id);
      await writeSalesSince(db, outlet.id, payload.salesSince ?? null);
      await oweWhatUnsentWorkKept(db, outlet.id);
      await importSyncTables(snapshot);
      await placePullBehindSnapshot(db, outlet.id, { cursor: payload.oplog_watermark, time: payload.generatedAt });
    }, `importBootstrapPayload:${outlet.id}`);
  } catch (error) {
    throw describeImportError(error);
  }
}

const NO_SHARES = {
  payment_allocations: undefined,
  payment_balance_allocations: undefined,
  use_credit_allocations: undefined,
};

/** Writes those lists of an outlet's trade that the payload has, and leaves everything else as it is. */
export async function importLists(db: LocalDb, storeId: string, answer: BootstrapPayload): Promise<void> {
  const missing = new Set(answer.missingLists);
  // Where nothing at all is in stock, or there is no customer, the server may only not say so.
  if (answer.inventory.length === 0) missing.add('inventory');
  const saysAccounts = answer.customers.length > 0;
  if (!saysAccounts) missing.add('customers').add('credit_transactions');
  const payload = saysAccounts ? answer : { ...answer, ...NO_SHARES };
  const lists = {
    db,
    outlet: { id: storeId },
    payload,
    now: nowIso(),
    has: (list: BootstrapListKey) => !missing.has(list),
  };
  await dropWaitingRows(db, storeId, (table) => rowsOfTable(lists, table));
  await importTrade(lists);
}

async function importTrade(snapshot: Import): Promise<void> {
  await importCatalog(snapshot);
  await importStock(snapshot);
  await importPeopleAndSales(snapshot);
  await replaceFieldTables(snapshot.db, snapshot.outlet.id, snapshot.payload, snapshot.now);
}

async function oweWhatUnsentWorkKept(db: LocalDb, storeId: string): Promise<void> {
  // A sale on its way was taken off the server's figures, which may hold it already. No later change would say so.
  if (await hasStockOutboxStillSending(db, storeId, { underWayOnly: true })) await markStockReloadOwed(db, storeId);
  // A balance that was kept for unsent money lacks the ledger rows that came just now. Where that money moves none at the
  // server, as a payment's share or a repeat, no later change would say so.
  if ((await readOpenCustomerCreditIds(db)).creditIds.size > 0) await markCreditReloadOwed(db, storeId);
}

function rowsOfTable({ payload, has }: Import, table: string): readonly ServerRow[] | undefined {
  const transactions = has('transactions') ? payload.transactions : undefined;
  switch (table) {
    case 'transactions':
      return transactions;
    case 'transaction_items':
      return transactions?.flatMap(({ items }) => items);
    case 'sales':
      return payload.sales;
    case 'sale_items':
      return payload.sales?.flatMap(({ items }) => items);
    case 'store_settings':
      return payload.settings && [payload.settings];
    default: {
      const name = table === 'product_categories' ? 'categories' : table;
      const list = [...BOOTSTRAP_LISTS.filter(has), ...OPTIONAL_BOOTSTRAP_LISTS].find((known) => known === name);
      return list && payload[list];
    }
  }
}

async function importOutlet({ db, outlet, payload, now, has }: Import, user: OutletOwner | null): Promise<void> {
  await upsertStore(db, outlet, now);
  if (payload.merchant) await upsertMerchant(db, payload.merchant, now);
  await importSettings(db, outlet, payload.settings, now);
  if (has('members'))
    await replaceMembers(db, outlet.id, payload.members, ownerNamedByServer(outlet, payload, user), now);
}

/** A cashier who downloads an outlet stays a cashier: ownership comes from the server, not from being signed in. */
function ownerNamedByServer(
  outlet: OutletRecord,
  { store, merchant }: BootstrapPayload,
  user: OutletOwner | null,
): OutletOwner | null {
  if (!user) return null;
  const owners = [outlet.owner_id, store?.owner_id, merchant?.owner_user_id];
  return owners.includes(user.id) ? user : null;
}

/** Decided by the server alone, also while the outlet's settings are being changed here. */
const SERVER_SETTINGS = [
  'stock_authority',
  'stock_migrated_at',
  'stock_migration_checksum',
  'store_protocol_version',
] as const;

async function importSettings(
  db: LocalDb,
  outlet: OutletRecord,
  settings: ServerRow | undefined,
  now: string,
): Promise<void> {
  const stored = await db.getFirstAsync('SELECT * FROM store_settings WHERE store_id = ?', [outlet.id]);
  if (!settings && stored) return;
  const unsent = await readUnsentRows(db, 'store_settings');
  if (!stored || !unsent.ids.has(outlet.id)) {
    await ensureStoreSettings(db, outlet, now, settings);
    return;
  }
  if (settings) await keepHeldRows(db, 'store_settings', [settings], () => outlet.id);
  const decided = SERVER_SETTINGS.map((column) => [column, settings?.[column] ?? stored[column]]);
  await ensureStoreSettings(db, outlet, now, { ...stored, ...Object.fromEntries(decided) });
}

async function importCatalog({ db, outlet, payload, now, has }: Import): Promise<void> {
  const { id } = outlet;
  if (has('categories')) await replaceCategories(db, id, payload.categories, now);
  // The images are found through the products that are about to go.
  const preservedImages = has('product_images') ? await snapshotPreservedProductImages(db, id) : [];
  if (has('products')) await replaceProducts(db, id, payload.products, now);
  // What the outlet lists says which images, units and prices are its own.
  if (has('store_products')) await replaceStoreProducts(db, id, payload.store_products, now);
  if (has('store_product_sell_options')) await replaceSellOptions(db, id, payload.store_product_sell_options, now);
  if (has('product_images')) await replaceProductImages(db, id, payload.product_images, preservedImages, now);
  if (has('global_units')) await replaceGlobalUnits(db, payload.global_units, now);
  if (has('product_uom_stacks')) await replaceProductUomStacks(db, id, payload.product_uom_stacks, now);
  if (has('product_price_tiers')) await replaceProductPriceTiers(db, id, payload.product_price_tiers, now);
}

async function importStock({ db, outlet, payload, now, has }: Import): Promise<void> {
  const { id } = outlet;
  // Places first: unsent changes are added to the floor, and the floor is one of them.
  if (has('inventory_locations')) await replaceInventoryLocations(db, id, payload.inventory_locations, now);
  if (has('location_assignments')) await replaceLocationAssignments(db, id, payload.location_assignments, now);
  // Movements before the figures: what the server has of this device's own isn't added to them again.
  await replaceInventoryAdjustments(db, payload.inventory_adjustments, now);
  if (has('inventory')) await replaceInventory(db, id, payload.inventory, now);
  if (has('inventory_balances')) await replaceBalances(db, id, payload.inventory_balances, now);
}

async function importPeopleAndSales({ db, outlet, payload, now, has }: Import): Promise<void> {
  const { id } = outlet;
  if (payload.customer_profiles) await importBootstrapCustomerProfiles(db, id, payload.customer_profiles);
  if (has('customers')) await replaceCustomers(db, id, payload.customers, now);

  const touchedSales = createSaleItemProjectionBatch();
  if (has('transactions')) await replaceTransactions(db, id, payload.transactions, now);
  if (payload.sales) await replaceSales(db, id, payload.sales, now, touchedSales);
  await importBootstrapPullSnapshot(db, id, await withoutUnsentRows(db, payload), touchedSales);
  await reconcileSaleItemProjections(db, [...touchedSales]);

  // Ledger rows need their customers and sales. A sale that is too old for the snapshot is one all the same.
  const lacksOldSales = payload.salesSince !== undefined;
  if (has('credit_transactions')) await replaceCreditTransactions(db, id, payload.credit_transactions, now);
  await importPaymentAllocationSnapshot(db, id, {
    paymentAllocations: payload.payment_allocations,
    paymentBalanceAllocations: payload.payment_balance_allocations,
    useCreditAllocations: payload.use_credit_allocations,
    lacksOldSales,
  });
}

type HoldableList = 'orders' | 'order_items' | 'cash_ups' | 'van_settlement_lines';

/** Orders, cash-ups and the lines of van counts changed here stay as they are until the server has the change. */
async function withoutUnsentRows(db: LocalDb, payload: BootstrapPayload): Promise<PullSnapshot> {
  const sales = await readUnsentRows(db, ...SALE_RECORD_TYPES);
  const cashUps = await readUnsentRows(db, 'cash_ups');
  const vanCounts = await readUnsentRows(db, 'van_settlements');
  const takeFree = async (table: HoldableList, ids: ReadonlySet<string>, parent = 'id') => {
    const isHeld = (row: ServerRow) => ids.has(filledText(row[parent]) ?? '');
    await keepHeldRows(db, table, payload[table]?.filter(isHeld) ?? []);
    return payload[table]?.filter((row) => !isHeld(row));
  };
  return {
    ...payload,
    orders: await takeFree('orders', sales.ids),
    order_items: await takeFree('order_items', sales.ids, 'order_id'),
    cash_ups: await takeFree('cash_ups', cashUps.ids),
    van_settlement_lines: await takeFree('van_settlement_lines', vanCounts.ids, 'settlement_id'),
  };
}

async function importSyncTables({ db, outlet, payload, now, has }: Import): Promise<void> {
  if (has('devices')) await replaceDevices(db, outlet.id, payload.devices, now);
  if (has('syncMetadata')) await replaceSyncMetadata(db, payload.syncMetadata, now);
  await replaceSyncQueue(db, payload.syncQueue);
}

/** The screen shows the message as it stands. A busy database keeps its own error, by which it is tried again. */
function describeImportError(error: unknown): unknown {
  if (!/disk is full|disk full|no space left|no room left|quota/i.test(errorText(error))) return error;
  const message =
    "This device has no room left for the store's data. Free some space, then try again. Nothing on this device was changed.";
  return new Error(message, { cause: error });
}
