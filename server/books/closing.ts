import type { StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { conflict } from '../http/errors';

type ClosureStatus = 'open' | 'closing' | 'archived';

/** An outlet that is to be closed takes no new sale. It is archived once its day has come and no order is open. */
export function closureOf(store: Pick<Store, 'get' | 'ofOutlet' | 'now'>, outlet: StoreRow) {
  const { closing_requested_at: since, closing_remove_by_at: removeBy, closing_reason: reason } = outlet;
  if (!since) return { status: 'open' as const, open_orders: 0 };
  const open_orders = store.ofOutlet('sales', outlet.id).filter((sale) => sale.lifecycle_status === 'open').length;
  const isDue = Date.parse(String(removeBy)) <= store.now().getTime();
  const status: ClosureStatus = isDue && open_orders === 0 ? 'archived' : 'closing';
  return { status, open_orders, requested_at: since, remove_by: removeBy, reason };
}

export const isArchived = (store: Store, outlet: StoreRow): boolean =>
  Boolean(outlet.closing_requested_at) && closureOf(store, outlet).status === 'archived';

/** For sales that the server itself would make. One that a till has made already is always taken. */
export function refuseClosingOutlet(outlet: StoreRow): void {
  if (outlet.accepts_new_commerce === false)
    throw conflict('This store is closing and is not accepting new sales.', { code: 'OUTLET_CLOSING' });
}
