import type { Row, RowOf } from './rows';

/** Tables that are asked for the rows of one product. The ledgers aren't: they hold far more rows than they get questions. */
const BY_PRODUCT = new Set([
  'product_uom_stacks',
  'product_price_tiers',
  'product_images',
  'store_products',
  'store_product_sell_options',
  'price_book_sell_options',
  'inventory_balances',
  'inventory',
]);

/** Rows in memory: by table and key, and again by outlet and by product. */
export class RowTables {
  private readonly tables = new Map<string, Map<string, Row>>();
  private readonly outlets = new Map<string, Map<string, Row>>();
  private readonly products = new Map<string, Map<string, Row>>();

  get<T extends string>(table: T, key: string): RowOf<T> | undefined {
    return this.tables.get(table)?.get(key) as RowOf<T> | undefined;
  }

  /** Every row of a table, deleted ones too. */
  all<T extends string>(table: T): RowOf<T>[] {
    return [...(this.tables.get(table)?.values() ?? [])] as RowOf<T>[];
  }

  /** The rows of a table whose `store_id` is the outlet, deleted ones too. */
  ofOutlet<T extends string>(table: T, storeId: string): RowOf<T>[] {
    return [...(this.outlets.get(`${table}/${storeId}`)?.values() ?? [])] as RowOf<T>[];
  }

  /** The rows of a table whose `product_id` is the product, deleted ones too. */
  ofProduct<T extends string>(table: T, productId: string): RowOf<T>[] {
    if (!BY_PRODUCT.has(table)) throw new Error(`${table} isn't kept by product`);
    return [...(this.products.get(`${table}/${productId}`)?.values() ?? [])] as RowOf<T>[];
  }

  /** Puts a row in its place, or takes it away, and gives the one that was there. */
  set(table: string, key: string, row: Row | undefined): Row | undefined {
    const rows = getOrMake(this.tables, table);
    const before = rows.get(key);
    if (before && before.store_id !== row?.store_id) this.outlets.get(`${table}/${before.store_id}`)?.delete(key);
    const isByProduct = BY_PRODUCT.has(table);
    if (isByProduct && before && before.product_id !== row?.product_id)
      this.products.get(`${table}/${before.product_id}`)?.delete(key);
    if (!row) {
      rows.delete(key);
      return before;
    }
    rows.set(key, row);
    if (typeof row.store_id === 'string') getOrMake(this.outlets, `${table}/${row.store_id}`).set(key, row);
    if (isByProduct && typeof row.product_id === 'string')
      getOrMake(this.products, `${table}/${row.product_id}`).set(key, row);
    return before;
  }

  *everything(): Generator<[table: string, row: Row]> {
    for (const [table, rows] of this.tables) {
      for (const row of rows.values()) yield [table, row];
    }
  }
}

function getOrMake(maps: Map<string, Map<string, Row>>, name: string): Map<string, Row> {
  const found = maps.get(name);
  if (found) return found;
  const made = new Map<string, Row>();
  maps.set(name, made);
  return made;
}
