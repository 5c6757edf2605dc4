import type { Json, Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { conflict } from '../../http/errors';
import { nextRights } from '../past-access';

export type Server = 'warehouse' | 'supplier';

const TABLES = { warehouse: 'inventory_locations', supplier: 'suppliers' } as const;

type Reader = Pick<Store, 'get' | 'all'>;

/** Null until somebody names the outlets: then it serves every one of its merchant, also a new one. */
function namedOutlets(store: Reader, id: unknown): readonly Json[] | null {
  const named = store.get('served_outlets', String(id))?.store_ids;
  return Array.isArray(named) ? named : null;
}

/** The outlets that a warehouse or a supplier serves. */
export function outletsServedBy(store: Reader, kind: Server, id: string): string[] {
  const merchantId = store.get(TABLES[kind], id)?.merchant_id;
  const named = namedOutlets(store, id);
  return store
    .all('stores')
    .filter((outlet) => outlet.merchant_id === merchantId && (!named || named.includes(outlet.id)))
    .map((outlet) => outlet.id);
}

export function servesOutlet(store: Reader, kind: Server, id: string, storeId: string): boolean {
  const isOfMerchant = store.get('stores', storeId)?.merchant_id === store.get(TABLES[kind], id)?.merchant_id;
  return isOfMerchant && (namedOutlets(store, id)?.includes(storeId) ?? true);
}

/** From now on it serves these outlets and no others. Ids of another merchant's outlets count for nothing. */
export function setServedOutlets(store: Store, kind: Server, id: string, storeIds: readonly string[]): void {
  const merchant_id = store.get(TABLES[kind], id)?.merchant_id;
  store.change({}, (write) => {
    write.put('served_outlets', { id, kind, merchant_id, store_ids: [...new Set(storeIds)] });
    if (kind !== 'warehouse') return;
    // Tills hold it with the place, for when they are offline.
    write.put('inventory_locations', { id });
    // Whoever sold from it at another outlet goes on from the floor.
    for (const member of store.all('store_members')) {
      if (member.sells_from_location_id !== id || storeIds.includes(member.store_id)) continue;
      const job = { sells_from_location_id: null, can_sell: false, ...nextRights(write, store, member) };
      write.put('store_members', { id: member.id, ...job });
    }
  });
}

/** A place as devices hold it. */
export function withServedOutlets(store: Reader, place: Row): Row {
  const named = namedOutlets(store, place.id);
  return { ...place, served_store_ids: named && [...named] };
}

/** Whom a warehouse serves, in a few words beside its name. */
export function scopeTagOf(store: Reader, warehouseId: string): string {
  if (!namedOutlets(store, warehouseId)) return 'All outlets';
  const served = outletsServedBy(store, 'warehouse', warehouseId);
  return served.length === 1 ? String(store.get('stores', served[0] ?? '')?.name) : `${served.length} outlets`;
}

/** Nothing more is booked at a place that is switched off, or at a warehouse by an outlet that it doesn't serve. */
export function refuseClosedPlace(store: Reader, outlet: StoreRow, place: Row): void {
  if (place.is_active === false) throw conflict('This place is switched off.', { code: 'LOCATION_INACTIVE' });
  if (place.location_type === 'warehouse' && !servesOutlet(store, 'warehouse', String(place.id), outlet.id))
    throw conflict(`${place.name} doesn't serve this outlet.`, { code: 'LOCATION_NOT_SERVED' });
}
