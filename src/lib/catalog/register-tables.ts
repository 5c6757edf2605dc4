const STOCK_TABLES: readonly string[] = ['inventory', 'inventory_balances'];

export const STORE_PRODUCT_REFRESH_TABLES: readonly string[] = [
  ...STOCK_TABLES,
  'products',
  'global_units',
  'product_uom_stacks',
  'product_price_tiers',
  'store_products',
  'store_product_sell_options',
  // The chips are named after these.
  'product_categories',
];

const catalogTables = (tables: readonly string[]) =>
  tables.filter((table) => STORE_PRODUCT_REFRESH_TABLES.includes(table));

export const shouldRefreshRegisterCatalog = (tables: readonly string[]): boolean => catalogTables(tables).length > 0;

/** A sale names its own tables beside the stock's: only those of the catalogue count. */
export const changesWhatIsSold = (tables: readonly string[]): boolean =>
  catalogTables(tables).some((table) => !STOCK_TABLES.includes(table));
