/*
 * Lists, adds, changes and deletes an organisation's warehouses, and shows what lies in each.
 * Warehouses share the table `inventory_locations` with other kinds of places, so each lookup also
 * checks the type. Stock, open transfers, deliveries and linked sellers are counted anew from
 * their own tables for each answer, and the same counts decide whether a warehouse may go. The
 * `refuse…` functions throw before anything is written, so a refused call leaves the store as it
 * was. `addWarehouse` works on a writer that it is given, so it can also be part of a larger
 * change.
 */
import { randomUUID } from 'node:crypto';
import { atMerchant, ownRow } from '../../auth/access';
import { inWords } from '../../books/catalog/products';
import { outletsServedBy, scopeTagOf } from '../../books/stock/serving';
import { roundQuantity } from '../../books/stock/stock';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { conflict, notFound } from '../../http/errors';
import { type Input, optionalNumber, optionalText, requiredText } from '../../http/input';
import { byName } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const SEES_WAREHOUSES = ['warehouse:read', 'warehouse:update', 'settings:update'];
/** Nobody can book there any more, at any outlet: a storekeeper, who receives and counts, doesn't decide that. */
const CLOSES_WAREHOUSES = 'settings:update';

/** The organisation's warehouses, with what lies in each. */
export function merchantWarehouseCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  // Any other kind of place, even one of the same merchant, is answered as not found, so these
  // routes can't rename or delete it.
  function inWarehouse(call: Call, right: string | readonly string[]) {
    const at = atMerchant(services, call, right);
    const warehouse = ownRow(store, at.outlet, 'inventory_locations', call.params.warehouseId, 'warehouse');
    if (warehouse.location_type !== 'warehouse') throw notFound('There is no such warehouse.');
    return { ...at, warehouse };
  }

  const recordOf = (warehouse: Row) => {
    const id = String(warehouse.id);
    // Products whose balances add up to zero are left out. Balances of 3 and 2 for one product and
    // 4 for another give a `sku_count` of 2 and a `unit_count` of 9.
    const stock = [...stockIn(store, warehouse).values()].filter((quantity) => quantity !== 0);
    return {
      ...warehouse,
      is_active: warehouse.is_active !== false,
      scope_tag: scopeTagOf(store, id),
      assigned_stores: outletsServedBy(store, 'warehouse', id).map((storeId) => ({
        id: storeId,
        name: store.get('stores', storeId)?.name,
      })),
      sku_count: stock.length,
      unit_count: roundQuantity(stock.reduce((sum, quantity) => sum + quantity, 0)),
      ...openWorkAt(store, id),
    };
  };

  routes.get('/merchants/:merchantId/warehouses', (call) =>
    warehousesOf(store, atMerchant(services, call, SEES_WAREHOUSES).outlet.merchant_id).map(recordOf),
  );

  routes.get('/merchants/:merchantId/warehouses/:warehouseId/on-hand', (call) => {
    const { warehouse } = inWarehouse(call, SEES_WAREHOUSES);
    // Products with a quantity of 0 are listed here, though `sku_count` leaves them out.
    return [...stockIn(store, warehouse)].map(([product_id, quantity_base]) => ({
      product_id,
      ...inWords(store, product_id, { quantity_base }),
      catalog_id: store.get('products', String(product_id))?.catalog_id ?? null,
    }));
  });

  routes.post('/merchants/:merchantId/warehouses', (call) => {
    const { outlet, user } = atMerchant(services, call, 'warehouse:create');
    const columns = readWarehouse(call.body);
    const made = store.change(
      { userId: user.id },
      (write) => addWarehouse(write, store, outlet.merchant_id, columns).warehouse,
    );
    return recordOf(made);
  });

  routes.patch('/merchants/:merchantId/warehouses/:warehouseId', (call) => {
    const { body } = call;
    // Only a real boolean counts as a switch. It also decides the right: a new name needs
    // `warehouse:update`, while switching on or off needs `settings:update`.
    const isActive = typeof body.is_active === 'boolean' ? body.is_active : undefined;
    const { warehouse, user } = inWarehouse(call, isActive === undefined ? 'warehouse:update' : CLOSES_WAREHOUSES);
    // The checks are for a warehouse that goes from enabled to disabled. One without `is_active`
    // counts as enabled, and switching off a disabled one again passes.
    if (isActive === false && warehouse.is_active !== false) {
      refuseLast(store, warehouse, 'enabled');
      refuseOnlineSource(store, warehouse);
    }
    // `readWarehouse` requires a name and fills missing columns with null. So the present name is
    // put in first, and afterwards only the keys that the caller sent are kept: `{ code: 'x' }`
    // changes the code and leaves the address alone.
    const sent = Object.entries(readWarehouse({ name: warehouse.name, ...body })).filter(([key]) => key in body);
    const changes = { ...Object.fromEntries(sent), ...(isActive !== undefined && { is_active: isActive }) };
    return recordOf(
      store.change({ userId: user.id }, (write) => write.put('inventory_locations', { id: warehouse.id, ...changes })),
    );
  });

  routes.delete('/merchants/:merchantId/warehouses/:warehouseId', (call) => {
    const { outlet } = atMerchant(services, call, CLOSES_WAREHOUSES);
    // Looked up before the other checks, so a delete that is sent again gets the same empty answer
    // as the first one. The merchant is compared here because `inWarehouse` hasn't run yet.
    const gone = store.get('inventory_locations', String(call.params.warehouseId));
    if (gone?.deleted_at && gone.merchant_id === outlet.merchant_id) return {};
    const { warehouse, user } = inWarehouse(call, CLOSES_WAREHOUSES);
    // The order decides which reason the caller hears first when several apply.
    refuseLast(store, warehouse, 'there');
    refuseUsed(store, warehouse);
    refuseOnlineSource(store, warehouse);
    // The row stays in the table with a `deleted_at`. `warehousesOf` leaves it out from then on,
    // which also frees its name.
    store.change({ userId: user.id }, (write) => {
      write.put('inventory_locations', { id: warehouse.id, is_active: false, deleted_at: now().toISOString() });
    });
    return {};
  });
}

/**
 * Spaces at the ends and capitals don't count: “Osu ” equals “osu”.
 */
const sameText = (a: unknown, b: unknown) => String(a).trim().toLowerCase() === String(b).trim().toLowerCase();

/**
 * A missing address or coordinate becomes null, but a missing code stays undefined, so that
 * `addWarehouse` can tell that it has to make one.
 */
const readWarehouse = (body: Input) => ({
  name: requiredText(body, 'name'),
  code: optionalText(body, 'code'),
  address_line1: optionalText(body, 'address_line1') ?? null,
  latitude: optionalNumber(body, 'latitude', { min: -90, max: 90 }) ?? null,
  longitude: optionalNumber(body, 'longitude', { min: -180, max: 180 }) ?? null,
});

/** An empty one of that name and address was made by a call whose answer got lost, and is taken for the new one. */
export function addWarehouse(
  write: Writer,
  store: Store,
  merchantId: string,
  columns: Row & { name: string; code?: string },
): { warehouse: Row; isNew: boolean } {
  const others = warehousesOf(store, merchantId);
  // Only warehouses that aren't deleted are compared, the disabled ones included.
  const known = others.find((row) => sameText(row.name, columns.name));
  const isRepeat = known && sameText(known.address_line1 ?? '', columns.address_line1 ?? '');
  // A known name passes only with the same address and no stock entry at all. `size` also counts
  // products whose quantity is 0, so a warehouse with such balances isn't taken for a repeat.
  if (known && !(isRepeat && stockIn(store, known).size === 0))
    throw conflict(`There is a warehouse called ${known.name} already.`, { code: 'NAME_EXISTS' });
  // A repeat keeps the id of the first call, so `put` writes the same row instead of a second one.
  const id = String(known?.id ?? randomUUID());
  // The made-up code comes from the id, so a repeat without a code gets the same one again. The
  // first warehouse of a merchant becomes the default, and a repeat keeps whatever mark it had.
  const warehouse = write.put('inventory_locations', {
    ...columns,
    id,
    store_id: null,
    merchant_id: merchantId,
    code: columns.code ?? `wh-${id.slice(0, 8)}`,
    location_type: 'warehouse',
    is_active: true,
    is_default: known ? (known.is_default ?? false) : others.length === 0,
    is_default_floor: false,
    is_sellable: false,
  });
  return { warehouse, isNew: !known };
}

/**
 * The default comes first, then the rest by name. Disabled warehouses are included, so callers
 * that need an enabled one must check that themselves.
 */
const warehousesOf = (store: Store, merchantId: unknown): Row[] =>
  store
    .all('inventory_locations')
    .filter((row) => row.merchant_id === merchantId && row.location_type === 'warehouse' && !row.deleted_at)
    .sort((a, b) => Number(b.is_default ?? false) - Number(a.is_default ?? false) || byName(a, b));

/** What lies there, whichever outlet booked it. */
function stockIn(store: Store, warehouse: Row): Map<string, number> {
  const stock = new Map<string, number>();
  for (const { product_id, quantity_base, deleted_at } of store.having(
    'inventory_balances',
    'location_id',
    warehouse.id,
  )) {
    const id = String(product_id);
    // A product can have several balances in one place, which are added up. Rounding after each
    // step keeps floating-point remainders, as in 0.1 + 0.2, from piling up, which matters because
    // callers compare the sums with exactly 0.
    if (!deleted_at) stock.set(id, roundQuantity((stock.get(id) ?? 0) + Number(quantity_base ?? 0)));
  }
  return stock;
}

const OPEN_TRANSFER = ['pending', 'shipped'];

function openWorkAt(store: Store, warehouseId: string) {
  // A transfer counts at both of its ends: goods still to leave tie up a warehouse as much as
  // goods still to arrive.
  const transfers = store
    .all('stock_transfers')
    .filter((row) => OPEN_TRANSFER.includes(String(row.status)))
    .filter((row) => [row.source_location_id, row.destination_location_id].includes(warehouseId));
  // Only deliveries to this place count, in whatever status until they are received.
  const deliveries = store
    .all('consignments')
    .filter((row) => row.destination_location_id === warehouseId && row.status !== 'received' && !row.deleted_at);
  const sellers = store
    .all('store_members')
    .filter((member) => member.sells_from_location_id === warehouseId && member.status !== 'revoked');
  // Sellers are counted apart and aren't part of `in_flight_count`.
  return {
    open_transfer_count: transfers.length,
    open_consignment_count: deliveries.length,
    in_flight_count: transfers.length + deliveries.length,
    linked_seller_count: sellers.length,
  };
}

/**
 * Disabling needs another enabled warehouse, and so does deleting. With A enabled and B disabled,
 * B can go but A can't, although B would remain.
 */
function refuseLast(store: Store, warehouse: Row, what: 'enabled' | 'there'): void {
  const others = warehousesOf(store, warehouse.merchant_id).filter((row) => row.id !== warehouse.id);
  if (what === 'there' && others.length === 0)
    throw conflict('At least one warehouse must remain.', { code: 'LAST_WAREHOUSE' });
  if (!others.some((row) => row.is_active !== false))
    throw conflict('At least one warehouse must stay enabled.', { code: 'LAST_WAREHOUSE' });
}

/** Shoppers would find everything sold out. */
function refuseOnlineSource(store: Store, warehouse: Row): void {
  // An outlet that names this warehouse but has `fulfill_from_warehouse` off doesn't hold it back.
  const outlet = store
    .all('stores')
    .find((row) => row.fulfill_from_warehouse && row.fulfillment_warehouse_location_id === warehouse.id);
  if (outlet)
    throw conflict(
      `Online stock of ${outlet.name} comes from here. First choose another place for it in that outlet’s “Warehouses” tab.`,
      { code: 'ONLINE_STOCK_SOURCE' },
    );
}

function refuseUsed(store: Store, warehouse: Row): void {
  // Each product has to be at 0 by itself: 5 of one and -5 of another add up to 0 but aren't
  // empty. Without balances the test passes.
  const isEmpty = [...stockIn(store, warehouse).values()].every((quantity) => quantity === 0);
  const { open_transfer_count, open_consignment_count, linked_seller_count } = openWorkAt(store, String(warehouse.id));
  if (!isEmpty || open_transfer_count + open_consignment_count > 0)
    throw conflict('Empty this warehouse before deleting it.', { code: 'WAREHOUSE_NOT_EMPTY' });
  if (linked_seller_count > 0)
    throw conflict('Move sellers off this warehouse before deleting it.', { code: 'WAREHOUSE_HAS_SELLERS' });
}
