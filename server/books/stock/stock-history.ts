import { oldestFirst } from '../../../src/lib/stock/history/documents';
import { movementsOfLedger, withRunningStock } from '../../../src/lib/stock/history/ledger';
import type { MovementDocument, MovementPlace } from '../../../src/lib/stock/history/types';
import { countPersonName } from '../../../src/lib/stock/ledger-people';
import type { LedgerRow } from '../../../src/lib/stock/workspace/documents';
import { isWarehouse } from '../../data/audience';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { isolationOf } from './stock';
import { destinationOf } from './stock-documents';

const text = (value: unknown) => (typeof value === 'string' ? value : null);

export function personName(store: Store, userId: unknown): string | null {
  const user = store.get('users', String(userId));
  return user ? countPersonName(user) : null;
}

/** The floor, the vans and the merchant's warehouses: wherever the outlet's goods for sale have lain. */
export const stockPlacesOf = (store: Store, outlet: StoreRow): (MovementPlace & { row: Row })[] =>
  store
    .all('inventory_locations')
    .filter((row) =>
      row.location_type === 'warehouse' ? row.merchant_id === outlet.merchant_id : row.store_id === outlet.id,
    )
    .filter((row) => row.location_type !== 'isolation')
    .map((row) => ({ id: String(row.id), name: String(row.name), locationType: String(row.location_type), row }));

const ledgerRowOf = (row: Row): LedgerRow => ({
  id: String(row.id),
  product_id: String(row.product_id),
  location_id: text(row.location_id),
  quantity_change: Number(row.quantity_change),
  adjustment_type: text(row.adjustment_type),
  reason: text(row.reason),
  adjusted_by: text(row.adjusted_by),
  counted_by: text(row.counted_by),
  created_at: text(row.created_at),
  reference_type: text(row.reference_type),
  reference_id: text(row.reference_id),
});

/** What other outlets have moved in the warehouses that they share with this one. */
export const sharedLedgerOf = (store: Store, outlet: StoreRow): Row[] =>
  store
    .all('stores')
    .filter(({ id, merchant_id }) => id !== outlet.id && merchant_id === outlet.merchant_id)
    .flatMap(({ id }) => store.ofOutlet('inventory_adjustments', id))
    .filter((row) => isWarehouse(store, row.location_id));

function documentsOf(store: Store, ledger: readonly Row[]): MovementDocument[] {
  const rows = ledger.map(ledgerRowOf).sort((a, b) => Date.parse(b.created_at ?? '') - Date.parse(a.created_at ?? ''));
  const userIds = new Set(rows.flatMap((row) => [row.adjusted_by ?? '', row.counted_by ?? '']));
  const names = new Map([...userIds].map((id) => [id, personName(store, id) ?? '']));
  return movementsOfLedger(rows, names, { hasMirrors: false });
}

/** The ledger has only one end of a transfer between two outlets, and of one that was cancelled on its way. */
function withOtherEnd(store: Store, document: MovementDocument): MovementDocument {
  const transfer = document.type === 'transfer' ? store.get('stock_transfers', document.id) : undefined;
  const isCancelled = transfer?.status === 'cancelled';
  if (!transfer || (destinationOf(transfer) === transfer.store_id && !isCancelled)) return document;
  const ends = {
    fromPlaceId: String(transfer.source_location_id),
    toPlaceId: String(transfer.destination_location_id),
  };
  return { ...document, ...ends, hasArrived: transfer.status === 'received', isCancelled };
}

/** Floors and vans of the merchant's other outlets, for the names of a transfer's other end. */
export const foreignPlacesOf = (store: Store, outlet: StoreRow): MovementPlace[] =>
  store
    .having('inventory_locations', 'merchant_id', outlet.merchant_id)
    .filter((row) => row.location_type !== 'warehouse' && row.store_id !== outlet.id)
    .map((row) => {
      const name = `${row.name}, ${store.get('stores', String(row.store_id))?.name}`;
      return { id: String(row.id), name, locationType: String(row.location_type) };
    });

/** The outlet's whole ledger as documents, oldest first. What others did in a warehouse only counts for its stock. */
export function stockDocumentsOf(store: Store, outlet: StoreRow): MovementDocument[] {
  const depot = isolationOf(store, outlet.id);
  const own = store.ofOutlet('inventory_adjustments', outlet.id).filter((row) => row.location_id !== depot);
  const others = documentsOf(store, sharedLedgerOf(store, outlet)).map((document) => ({
    ...document,
    isUnlisted: true,
  }));
  const shown = documentsOf(store, own).map((document) => withOtherEnd(store, document));
  return withRunningStock([...shown, ...others].sort(oldestFirst), (_, moved) => moved);
}
