import { bootstrapStore } from './bootstrap-store';
import * as catalog from './catalog';
import * as customers from './customers';
import { importBootstrapPayload } from './import-snapshot';
import * as members from './members';
import * as outlet from './outlet';
import * as sales from './sales';
import { upsertSampleProducts } from './sample-products';
import * as snapshots from './server-snapshots';
import * as stock from './stock';
import * as syncTables from './sync-tables';

export type { OutletRecord } from './outlet';

/**
 * Writes an outlet's data into the local database: whole snapshots, parts of them, and single records of the outlet.
 * What takes a `db` runs inside the caller's transaction; the others open their own.
 */
export const localStoreService = {
  bootstrapStore,
  importBootstrapPayload,
  markActiveStore: outlet.markActiveStore,
  upsertMemberRecord: members.upsertMemberRecord,
  upsertMemberPasscodeRecord: members.upsertMemberPasscodeRecord,

  applyServerCreditSnapshot: snapshots.applyServerCreditSnapshot,
  applyServerInventorySnapshot: snapshots.applyServerInventorySnapshot,
  applyServerBalancesSnapshot: snapshots.applyServerBalancesSnapshot,

  upsertStore: outlet.upsertStore,
  upsertMerchant: outlet.upsertMerchant,
  ensureStoreSettings: outlet.ensureStoreSettings,
  setActiveStore: outlet.setActiveStore,
  replaceMembers: members.replaceMembers,
  ensureOwnerMembership: members.ensureOwnerMembership,
  replaceDevices: syncTables.replaceDevices,
  replaceSyncMetadata: syncTables.replaceSyncMetadata,
  replaceSyncQueue: syncTables.replaceSyncQueue,

  replaceCategories: catalog.replaceCategories,
  replaceProducts: catalog.replaceProducts,
  snapshotPreservedProductImages: catalog.snapshotPreservedProductImages,
  replaceProductImages: catalog.replaceProductImages,
  replaceGlobalUnits: catalog.replaceGlobalUnits,
  replaceProductPriceTiers: catalog.replaceProductPriceTiers,
  replaceInventory: stock.replaceInventory,
  replaceCustomers: customers.replaceCustomers,
  replaceCreditTransactions: customers.replaceCreditTransactions,
  readOpenCustomerCreditIds: customers.readOpenCustomerCreditIds,
  replaceTransactions: sales.replaceTransactions,
  replaceSales: sales.replaceSales,
  upsertSampleProducts,
};
