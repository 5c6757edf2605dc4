import { oldestFirst } from '../../../src/lib/stock/history/documents';
import { movementsOfLedger, runningStock, shelfOf } from '../../../src/lib/stock/history/ledger';
import type { MovementDocument, MovementPlace } from '../../../src/lib/stock/history/types';
import { countPersonName } from '../../../src/lib/stock/ledger-people';
import { documentOfRow, type LedgerRow } from '../../../src/lib/stock/workspace/documents';
import { isWarehouse } from '../../data/audience';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { inPortions, sortInTurns } from '../../data/turns';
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

/** A cleared sample never was stock. A till that hadn't heard of it may have sold one since. */
export function isOfGoods(store: Store, row: Row): boolean {
  const product = store.get('products', String(row.product_id));
  return !row.deleted_at && !(product?.is_demo && product.deleted_at);
}

/** What the outlet has moved, of one product or of all. */
export const ownLedgerOf = (store: Store, outlet: StoreRow, productId?: string): Row[] =>
  (productId
    ? store.ofProduct('inventory_adjustments', productId).filter((row) => row.store_id === outlet.id)
    : store.ofOutlet('inventory_adjustments', outlet.id)
  ).filter((row) => isOfGoods(store, row));

/** What other outlets have moved in the warehouses that they share with this one. */
export const sharedLedgerOf = (store: Store, outlet: StoreRow): Row[] =>
  store
    .having('inventory_locations', 'merchant_id', outlet.merchant_id)
    .filter(({ id }) => isWarehouse(store, id))
    .flatMap(({ id }) => store.having('inventory_adjustments', 'location_id', id))
    .filter((row) => row.store_id !== outlet.id && isOfGoods(store, row));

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

export interface AskedMovements {
  productId?: string;
  /** The stock of each shelf is told, also of one on which nothing has moved since. */
  placeId?: string;
  /** A day. Without it, the whole ledger. */
  since?: string;
}

/**
 * The outlet's ledger as documents, oldest first, with the stock before and after each. What others did in a warehouse only
 * counts for its stock. Whoever has the movements open asks after each sale, so only what they see is put together.
 */
export async function stockDocumentsOf(
  store: Store,
  outlet: StoreRow,
  asked: AskedMovements,
  pause: () => Promise<void>,
): Promise<MovementDocument[]> {
  for (const column of ['store_id', 'product_id', 'location_id'])
    await store.prepare('inventory_adjustments', column, pause);
  const depot = isolationOf(store, outlet.id);
  const { productId } = asked;
  const shared = sharedLedgerOf(store, outlet).filter((row) => !productId || row.product_id === productId);
  const heldBefore = new Map<string, number>();
  const documents: MovementDocument[] = [];
  const read = async (ledger: readonly Row[], finish: (document: MovementDocument) => MovementDocument) => {
    const groups = await groupsAsked(ledger, asked, heldBefore, pause);
    await inPortions(groups, pause, (portion) => documents.push(...documentsOf(store, portion.flat()).map(finish)));
  };
  await read(
    ownLedgerOf(store, outlet, productId).filter((row) => row.location_id !== depot),
    (document) => withOtherEnd(store, document),
  );
  await read(shared, (document) => ({ ...document, isUnlisted: true }));
  const counted: MovementDocument[] = [];
  const count = runningStock((line) => heldBefore.get(shelfOf(line)) ?? 0);
  await inPortions(await sortInTurns(documents, oldestFirst, pause), pause, (portion) =>
    counted.push(...portion.map(count)),
  );
  return counted;
}

/** The rows of each document that is asked for. What all others moved is added to `heldBefore`. */
async function groupsAsked(
  ledger: readonly Row[],
  { since = '', placeId, productId }: AskedMovements,
  heldBefore: Map<string, number>,
  pause: () => Promise<void>,
): Promise<Row[][]> {
  const keyOf = ({ id, reference_type, reference_id }: Row) =>
    documentOfRow({ id: String(id), reference_type: text(reference_type), reference_id: text(reference_id) });
  const shelf = (row: Row) => shelfOf({ productId: String(row.product_id), placeId: text(row.location_id) });
  const from = productId ? '' : since;
  const wanted = new Set<string>();
  const lastBefore = new Map<string, Row>();
  await inPortions(from ? ledger : [], pause, (portion) => {
    for (const row of portion) {
      if (String(row.created_at) >= from) wanted.add(keyOf(row));
      else if (placeId && String(row.created_at) >= String(lastBefore.get(shelf(row))?.created_at ?? ''))
        lastBefore.set(shelf(row), row);
    }
  });
  for (const row of lastBefore.values()) wanted.add(keyOf(row));
  const groups = new Map<string, Row[]>();
  await inPortions(ledger, pause, (portion) => {
    for (const row of portion) {
      const key = keyOf(row);
      if (from && !wanted.has(key)) {
        heldBefore.set(shelf(row), (heldBefore.get(shelf(row)) ?? 0) + Number(row.quantity_change));
        continue;
      }
      const group = groups.get(key);
      if (group) group.push(row);
      else groups.set(key, [row]);
    }
  });
  return [...groups.values()];
}
