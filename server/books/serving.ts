import type { Store } from '../data/store';

export type Server = 'warehouse' | 'supplier';

const TABLES = { warehouse: 'inventory_locations', supplier: 'suppliers' } as const;

type Reader = Pick<Store, 'get' | 'all'>;

/** The outlets that a warehouse or a supplier serves: every one of its merchant, also a new one, until some are named. */
export function outletsServedBy(store: Reader, kind: Server, id: string): string[] {
  const merchantId = store.get(TABLES[kind], id)?.merchant_id;
  const named = store.get('served_outlets', id)?.store_ids;
  return store
    .all('stores')
    .filter((outlet) => outlet.merchant_id === merchantId && (!Array.isArray(named) || named.includes(outlet.id)))
    .map((outlet) => outlet.id);
}

export function servesOutlet(store: Reader, kind: Server, id: string, storeId: string): boolean {
  return outletsServedBy(store, kind, id).includes(storeId);
}

/** From now on it serves these outlets and no others. Ids of another merchant's outlets count for nothing. */
export function setServedOutlets(store: Store, kind: Server, id: string, storeIds: readonly string[]): void {
  const merchant_id = store.get(TABLES[kind], id)?.merchant_id;
  store.change({}, (write) =>
    write.put('served_outlets', { id, kind, merchant_id, store_ids: [...new Set(storeIds)] }),
  );
}

/** Whom a warehouse serves, in a few words beside its name. */
export function scopeTagOf(store: Reader, warehouseId: string): string {
  const named = store.get('served_outlets', warehouseId)?.store_ids;
  if (!Array.isArray(named)) return 'All outlets';
  const served = outletsServedBy(store, 'warehouse', warehouseId);
  return served.length === 1 ? String(store.get('stores', served[0] ?? '')?.name) : `${served.length} outlets`;
}
