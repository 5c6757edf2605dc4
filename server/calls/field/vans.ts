/*
 * Shows a rep's van stock and moves goods between an outlet's floor and the van assigned to the
 * rep. Loadout and return share one path: find the caller's own van, look for a move already
 * recorded under the same key, then write both sides of the transfer in one store change. Replies
 * about a van come from the same answer function, which reads balances from the store when called,
 * so after a move it must run once the change is done.
 */
import { randomUUID } from 'node:crypto';
import { exceedsAvailable } from '../../../src/lib/quantities/base';
import { atNamedOutlet, ownRow, requireRight } from '../../auth/access';
import { toleranceOf, wholeChange } from '../../books/catalog/products';
import { vanOf, vansOf } from '../../books/field/vans';
import { balanceAt, floorOf, moveStock } from '../../books/stock/stock';
import type { Row } from '../../data/rows';
import { badRequest, conflict, notFound } from '../../http/errors';
import { inputList, optionalText, pickColumns, requiredNumber } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const SHOWN = ['sku', 'barcode', 'image_url', 'image_thumbnail_url', 'image_path'];

/** What a sales rep carries, and its way from the floor and back. */
export function vanCalls(routes: Router, services: Services): void {
  const { store } = services;

  // A van is itself a stock location: its balances are the outlet's rows whose location_id is the
  // van's id.
  const balancesOf = (van: Row) =>
    store.ofOutlet('inventory_balances', String(van.store_id)).filter((row) => row.location_id === van.id);

  function answer(van: Row) {
    const items = balancesOf(van).map(({ product_id, quantity_base }) => {
      const product = store.get('products', String(product_id)) ?? {};
      return { ...pickColumns(product, SHOWN), product_id, product_name: product.name, quantity_base };
    });
    return { data: { bag: pickColumns(van, ['id', 'merchant_id', 'code', 'name', 'assigned_user_id']), items } };
  }

  // Finds the van by outlet and signed-in user, so a rep never names a van here and cannot reach a
  // colleague's.
  function ownVan(call: Call) {
    const at = atNamedOutlet(services, call, 'agents:read');
    const van = vanOf(store, at.outlet.id, at.user.id);
    if (!van) throw notFound('You have no Van Inventory at this outlet.');
    return { ...at, van };
  }

  function move(call: Call, direction: 'loadout' | 'return') {
    const { outlet, user, van } = ownVan(call);
    // Van and direction are part of the key, so one idempotency_key sent for a loadout and again
    // for a return counts as two moves. Without a key a random one is made, and each request then
    // moves stock.
    const key = `${van.id}:${direction}:${optionalText(call.body, 'idempotency_key') ?? randomUUID()}`;
    if (store.get('van_moves', key)) return answer(van);
    const asked = inputList(call.body, 'items').map((item) => ({
      productId: String(ownRow(store, outlet, 'products', item.product_id, 'product').id),
      quantity: requiredNumber(item, 'quantity', { min: 0.0001 }),
    }));
    const isLoading = direction === 'loadout';
    if (isLoading && asked.length === 0) throw badRequest('Name what is to be loaded.');
    // Read for a return that names no items: every line above zero then goes back. An empty
    // loadout has been refused by now.
    const held = balancesOf(van).map((row) => ({
      productId: String(row.product_id),
      quantity: Number(row.quantity_base),
    }));
    const [floor, vanId] = [floorOf(store, outlet.id) ?? '', String(van.id)];
    const [from, to] = isLoading ? [floor, vanId] : [vanId, floor];
    // Made once per request, so all movements of one load or return carry the same transfer id.
    const reference = { type: 'transfer', id: randomUUID() };
    const what = {
      storeId: outlet.id,
      type: 'transfer',
      reason: isLoading ? 'Van load' : 'Van return',
      reference,
      by: user.id,
    };
    store.change({ userId: user.id }, (write) => {
      // Recorded in the same change as the movements, so that a repeat finds the key and moves
      // nothing.
      write.put('van_moves', { id: key, store_id: outlet.id });
      for (const { productId, quantity } of asked.length > 0 ? asked : held.filter((line) => line.quantity > 0)) {
        const there = balanceAt(store, outlet.id, productId, from);
        if (exceedsAvailable(quantity, there, toleranceOf(store, productId))) {
          throw conflict('Insufficient stock at location', { code: 'INSUFFICIENT_STOCK', product_id: productId });
        }
        // Loading 5 asks for -5 on the floor and +5 on the van; a return swaps the two places.
        for (const [locationId, moved] of [
          [from, -quantity],
          [to, quantity],
        ] as const) {
          const change = wholeChange(store, { storeId: outlet.id, productId, locationId }, moved);
          moveStock(write, store, { ...what, id: randomUUID(), productId, locationId, change });
        }
      }
    });
    return answer(van);
  }

  routes.get('/stores/:storeId/agent-bags/me', (call) => answer(ownVan(call).van));
  routes.post('/stores/:storeId/agent-bags/me/loadout', (call) => move(call, 'loadout'));
  routes.post('/stores/:storeId/agent-bags/me/return', (call) => move(call, 'return'));

  routes.get('/stores/:storeId/agent-bags/:bagId', (call) => {
    const { outlet, user, member } = atNamedOutlet(services, call);
    const van = vansOf(store, outlet.id).find((row) => row.id === call.params.bagId);
    if (!van) throw notFound('There is no such Van Inventory.');
    // The assigned rep needs no further right; for anyone else's van one is required.
    if (van.assigned_user_id !== user.id) requireRight(member, ['agents:manage', 'warehouse:read', 'settings:update']);
    return answer(van);
  });
}
