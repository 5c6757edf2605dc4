/*
 * Works out which outlets' devices hear of a changed row. The table's rule names an audience, and
 * the row itself or a lookup through product, route or memberships turns it into store ids. An
 * audience without a branch, or a missing parent row, reaches nobody.
 */
import type { RowTables } from './row-tables';
import type { Row } from './rows';
import { tableRule } from './tables';

/**
 * An unknown location counts as no warehouse.
 */
export const isWarehouse = (tables: Pick<RowTables, 'get'>, locationId: unknown): boolean =>
  tables.get('inventory_locations', String(locationId))?.location_type === 'warehouse';

/** The outlets whose devices hear of a row. */
export function outletsOf(tables: RowTables, table: string, row: Row): string[] {
  const { audience } = tableRule(table);
  // What lies in a warehouse is the sum of what all outlets have booked there.
  const isShared = table === 'inventory_balances' && isWarehouse(tables, row.location_id);
  // This has to come before the audience checks, which could narrow shared stock to a single
  // outlet.
  if (isShared) return outletsOfMerchant(tables, row);
  if (audience === 'store') return typeof row.store_id === 'string' ? [row.store_id] : [];
  if (audience === 'outlet') return [String(row.id)];
  if (audience === 'everyone') return tables.all('stores').map((store) => store.id);
  if (table === 'merchants') return outletsOfMerchant(tables, { merchant_id: row.id });
  if (audience === 'merchant') return outletsOfMerchant(tables, row);
  if (audience === 'product') {
    const product = tables.get('products', String(row.product_id));
    return product ? outletsOfMerchant(tables, product) : [];
  }
  if (audience === 'route') {
    const route = tables.get('agent_routes', String(row.route_id));
    return typeof route?.store_id === 'string' ? [route.store_id] : [];
  }
  if (audience === 'member') {
    // Memberships count whatever their status, so outlets that removed someone still hear of them.
    const jobs = tables.all('store_members').filter((member) => member.user_id === row.id);
    return jobs.map((member) => member.store_id);
  }
  return [];
}

function outletsOfMerchant(tables: RowTables, row: Row): string[] {
  // The row's own merchant wins. Rows without one get it through their outlet.
  const merchantId = row.merchant_id ?? tables.get('stores', String(row.store_id))?.merchant_id;
  const stores = tables.all('stores').filter((store) => store.merchant_id === merchantId);
  return stores.map((store) => store.id);
}
