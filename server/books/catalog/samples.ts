/*
 * Tells which products, categories and customers of an outlet are samples by is_demo, and takes
 * them away with the sales and stock made from them. Removal marks rows with deleted_at through
 * one shared helper. Clearing starts from the products: their sale lines lead to the sales,
 * isSampleSale decides which of those go, then stock and the samples themselves follow. Products
 * without a unit get their base unit here too, and a renamed sample becomes an ordinary product.
 */
import { endOfSample } from '../../../src/lib/catalog/sample-products';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { unitsOf } from './products';

/**
 * Rows stay in their table with a deleted_at, one time for the whole call. Undefined entries and
 * rows that already have a date are passed over, so the first date stands.
 */
function remove(write: Writer, store: Store, table: string, rows: readonly (Row | undefined)[]): void {
  const deleted_at = store.now().toISOString();
  for (const row of rows) if (row && !row.deleted_at) write.put(table, { ...row, deleted_at });
}

const rowsOf = (store: Store, table: string, storeId: string, column: string, id: unknown) =>
  store.ofOutlet(table, storeId).filter((row) => row[column] === id);

/** What samples are counted in. */
export const pieceIdOf = (store: Store) => store.all('global_units').find(({ name }) => name === 'Piece')?.id ?? null;

/** Before, the sample of a new shop had no unit, so no outlet could change its price. Some are sold under another name now. */
export function countEarlierSamples(store: Store): void {
  const base_uom_id = pieceIdOf(store);
  const uncounted = store
    .all('products')
    .filter((row) => !row.base_uom_id && !row.deleted_at && unitsOf(store, row.id).length === 0);
  if (!base_uom_id || uncounted.length === 0) return;
  store.change({}, (write) => {
    for (const { id } of uncounted) write.derive('products', { id, base_uom_id });
  });
}

/** The changes with what else they make of a sample that they rename. */
export function withEndOfSample(product: Row | undefined, changes: Row): Row {
  const own = endOfSample(product, changes.name);
  // The caller's changes win over what endOfSample returns, and is_demo comes last so that neither
  // can set it back.
  return own ? { ...own, ...changes, is_demo: false } : changes;
}

/** A try of the till: nothing but samples, and nothing on anybody's account. No other sale is ever removed. */
export function isSampleSale(store: Store, storeId: string, saleId: unknown): boolean {
  const lines = rowsOf(store, 'transaction_items', storeId, 'transaction_id', saleId);
  // every() is true of an empty list, so without the length check a sale with no lines would count
  // as a sample.
  return (
    lines.length > 0 &&
    lines.every((line) => store.get('products', String(line.product_id))?.is_demo) &&
    rowsOf(store, 'credit_transactions', storeId, 'transaction_id', saleId).length === 0
  );
}

export function removeSampleSale(write: Writer, store: Store, storeId: string, saleId: string): void {
  remove(write, store, 'transaction_items', rowsOf(store, 'transaction_items', storeId, 'transaction_id', saleId));
  remove(write, store, 'sale_items', rowsOf(store, 'sale_items', storeId, 'sale_id', saleId));
  remove(
    write,
    store,
    'inventory_adjustments',
    rowsOf(store, 'inventory_adjustments', storeId, 'reference_id', saleId),
  );
  for (const table of ['transactions', 'sales']) remove(write, store, table, [store.get(table, saleId)]);
}

/** Its stock never existed, so none is left behind. */
export function removeSampleStock(write: Writer, store: Store, storeId: string, productId: unknown): void {
  for (const table of ['inventory', 'inventory_balances', 'inventory_adjustments']) {
    remove(write, store, table, rowsOf(store, table, storeId, 'product_id', productId));
  }
}

export function clearSamples(write: Writer, store: Store, storeId: string): void {
  const samplesOf = (table: string) => store.all(table).filter((row) => row.store_id === storeId && row.is_demo);
  const products = samplesOf('products');
  const lines = products.flatMap(({ id }) => rowsOf(store, 'transaction_items', storeId, 'product_id', id));
  // A sale of two samples turns up twice in lines; the Set has it handled once. A sample sold
  // beside a real product leaves the whole sale standing.
  for (const saleId of new Set(lines.map((line) => String(line.transaction_id)))) {
    if (isSampleSale(store, storeId, saleId)) removeSampleSale(write, store, storeId, saleId);
  }
  for (const { id } of products) removeSampleStock(write, store, storeId, id);
  for (const table of ['products', 'product_categories', 'customers']) {
    // The copies carry is_active: false into remove, so the switch and the date go in one put.
    const switchedOff = samplesOf(table).map((row) => ({ ...row, is_active: false }));
    remove(write, store, table, switchedOff);
  }
  write.derive('store_settings', { store_id: storeId, demo_data_cleared: 1 });
}
