import type { ReadDb } from '@/db';
import { localDataEvents } from '@/stores/local-data-events';

// A till syncs after every sale, and reading a large catalogue takes a second. Its figures are kept until it changes.

export interface CatalogValueFigures {
  readonly catalogValueDigest: string;
  readonly uomStacksCount: number;
  readonly priceTiersCount: number;
  readonly sellOptionsCount: number;
  /** What the server said when they were read. */
  readonly lastServerCatalogValueDigest: string | null;
}

export interface CatalogDigestSnapshot {
  /** `countCatalogChanges` before the first read: a change in the middle of reading spoils the figures too. */
  readonly changes: number;
  readonly computedAtMs: number;
  readonly sellableIds: readonly string[];
  readonly productsIdDigest: string;
  /** Null until somebody asks for them. */
  readonly values: CatalogValueFigures | null;
}

const CATALOG_TABLES: readonly string[] = [
  'products',
  'store_products',
  'store_product_sell_options',
  'product_price_tiers',
  'product_uom_stacks',
  'stores',
];

/** By handle, so that they go with a database that is wiped. */
const snapshots = new WeakMap<ReadDb, Map<string, CatalogDigestSnapshot>>();
let changes = 0;

export const countCatalogChanges = (): number => changes;

export function noteCatalogDigestDirty(): void {
  changes += 1;
}

localDataEvents.subscribe(({ tables }) => {
  if (tables.some((table) => CATALOG_TABLES.includes(table))) noteCatalogDigestDirty();
});

/** Null also when the catalogue has changed since. */
export function getCachedCatalogDigestSnapshot(db: ReadDb, storeId: string): CatalogDigestSnapshot | null {
  const snapshot = snapshots.get(db)?.get(storeId);
  return snapshot?.changes === changes ? snapshot : null;
}

export function setCachedCatalogDigestSnapshot(db: ReadDb, storeId: string, snapshot: CatalogDigestSnapshot): void {
  snapshots.set(db, (snapshots.get(db) ?? new Map()).set(storeId, snapshot));
}
