/*
 * Tells an outlet which warehouses and suppliers it can draw on, and how much of a product is
 * still free in one place. The two lists keep the merchant's usable rows that serve the outlet,
 * and warehouses are narrowed further by the user's rights or assignments. What is free is not
 * stored: each request takes the balance and subtracts what open orders have yet to take, worked
 * out from the sales and the stock adjustments.
 */
import { atNamedOutlet, ownRow } from '../../auth/access';
import { may } from '../../auth/roles';
import { scopeTagOf, servesOutlet } from '../../books/stock/serving';
import { balanceAt, floorOf } from '../../books/stock/stock';
import { isWarehouse } from '../../data/audience';
import type { Store } from '../../data/store';
import { asInput } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/**
 * One of these rights is enough to see all warehouses that serve the outlet. A member with none of
 * them sees just those assigned to them.
 */
const SEES_EVERY_WAREHOUSE = [
  'warehouse:read',
  'warehouse:update',
  'warehouse:transfer_in',
  'warehouse:transfer_out',
  'settings:update',
];

/** Where an outlet's stock lies and where it comes from. */
export function stockPlaceCalls(routes: Router, services: Services): void {
  const { store } = services;
  // A row without an is_active field counts as active, as only an explicit false excludes it. The
  // filter makes a new array, so sorting does not disturb the one the store returned.
  const inUse = (table: string, merchantId: string) =>
    store
      .all(table)
      .filter((row) => row.merchant_id === merchantId && !row.deleted_at && row.is_active !== false)
      .sort((a, b) => String(a.name).localeCompare(String(b.name)));

  routes.get('/warehouse/warehouses', (call) => {
    const { outlet, member, user } = atNamedOutlet(services, call);
    const seesAll = SEES_EVERY_WAREHOUSE.some((right) => may(member, right));
    const assigned = inUse('location_assignments', outlet.merchant_id).filter((row) => row.user_id === user.id);
    return inUse('inventory_locations', outlet.merchant_id)
      .filter(
        (place) => place.location_type === 'warehouse' && servesOutlet(store, 'warehouse', String(place.id), outlet.id),
      )
      .filter((place) => seesAll || assigned.some((row) => row.location_id === place.id))
      .map((place) => ({ ...place, scope_tag: scopeTagOf(store, String(place.id)) }));
  });

  routes.get('/warehouse/suppliers', (call) => {
    const { outlet } = atNamedOutlet(services, call, ['warehouse:read', 'warehouse:update']);
    return inUse('suppliers', outlet.merchant_id).filter((row) =>
      servesOutlet(store, 'supplier', String(row.id), outlet.id),
    );
  });

  routes.get('/warehouse/locations/:place/availability/:productId', (call) => {
    const { outlet } = atNamedOutlet(services, call, 'inventory:read');
    // The word floor stands for the outlet's own floor, and it passes through the same ownership
    // check as an id.
    const named = call.params.place === 'floor' ? floorOf(store, outlet.id) : call.params.place;
    const placeId = String(ownRow(store, outlet, 'inventory_locations', named, 'place').id);
    const productId = String(ownRow(store, outlet, 'products', call.params.productId, 'product').id);
    const onHand = balanceAt(store, outlet.id, productId, placeId);
    const reserved = reservedAt(store, outlet.id, productId, placeId);
    // Goes below zero when more is promised than is there: 5 on hand and 8 reserved give -3.
    // Rounding to four decimals removes binary residue, as 0.3 - 0.1 would otherwise give
    // 0.19999999999999998.
    return { onHand, reserved, available: Number((onHand - reserved).toFixed(4)) };
  });
}

/** What open orders will take from the place when they are packed; from a warehouse those of every outlet. */
function reservedAt(store: Store, storeId: string, productId: string, placeId: string): number {
  // A place that is not a warehouse is checked against this outlet's orders alone.
  if (!isWarehouse(store, placeId)) return reservedBy(store, storeId, productId, placeId);
  return store.all('stores').reduce((sum, { id }) => sum + reservedBy(store, id, productId, placeId), 0);
}

/**
 * Sums the base quantity of the open lines, so a box of 24 reserves 24 and not 1. A line without a
 * base quantity falls back to its plain quantity, and one with neither adds 0.
 */
function reservedBy(store: Store, storeId: string, productId: string, placeId: string): number {
  const ofProduct = (table: string) => store.ofOutlet(table, storeId).filter((row) => row.product_id === productId);
  // An order counts as packed as soon as an adjustment of this product refers to it. The set is
  // made per product, so an order with its cocoa packed still reserves its soap.
  const packed = new Set(ofProduct('inventory_adjustments').map((row) => row.reference_id));
  const floorId = floorOf(store, storeId);
  return ofProduct('sale_items')
    .filter((line) => {
      const sale = store.get('sales', String(line.sale_id));
      // A sale that names no source location takes its goods from the outlet's floor.
      const from = asInput(sale?.source).fulfillment_source_location_id ?? floorId;
      return sale?.lifecycle_status === 'open' && !packed.has(sale.id) && from === placeId;
    })
    .reduce((sum, line) => sum + Number(line.base_quantity ?? line.quantity ?? 0), 0);
}
