/*
 * Lists the warehouses and suppliers of the merchant behind the caller's outlet, both through one
 * filter for rows in use, with warehouses narrowed to assigned ones for people without a wider
 * right.
 */
import { atNamedOutlet } from '../auth/access';
import { may } from '../auth/roles';
import type { Router } from '../http/router';
import type { Services } from '../services';

/**
 * Any one of these rights is enough to see warehouses without being assigned to them.
 */
const SEES_EVERY_WAREHOUSE = [
  'warehouse:read',
  'warehouse:update',
  'warehouse:transfer_in',
  'warehouse:transfer_out',
  'settings:update',
];

/** Where an outlet's stock lies and where it comes from. Every warehouse and supplier of a merchant serves all its outlets. */
export function stockPlaceCalls(routes: Router, services: Services): void {
  const { store } = services;
  // A row without is_active counts as in use; only an explicit false drops it.
  const inUse = (table: string, merchantId: string) =>
    store
      .all(table)
      .filter((row) => row.merchant_id === merchantId && !row.deleted_at && row.is_active !== false)
      .sort((a, b) => String(a.name).localeCompare(String(b.name)));

  routes.get('/warehouse/warehouses', (call) => {
    const { store: outlet, member, user } = atNamedOutlet(services, call);
    const seesAll = SEES_EVERY_WAREHOUSE.some((right) => may(member, right));
    // Matters only for those without a wider right. With no assignment they get an empty list, not
    // an error.
    const assigned = inUse('location_assignments', outlet.merchant_id).filter((row) => row.user_id === user.id);
    return inUse('inventory_locations', outlet.merchant_id)
      .filter((place) => place.location_type === 'warehouse')
      .filter((place) => seesAll || assigned.some((row) => row.location_id === place.id))
      .map((place) => ({ ...place, scope_tag: 'All outlets' }));
  });

  routes.get('/warehouse/suppliers', (call) => {
    const { store: outlet } = atNamedOutlet(services, call, ['warehouse:read', 'warehouse:update']);
    return inUse('suppliers', outlet.merchant_id);
  });
}
