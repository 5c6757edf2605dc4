// What the stock screens know of an outlet. Quantities are in base units; an amount named "Ghs" is in whole units of the
// outlet's currency.

export type PlaceKind = 'floor' | 'warehouse' | 'agent_bag';

export interface StockloomPlace {
  id: string;
  name: string;
  code: string;
  locationType: PlaceKind;
  isSellable: boolean;
  /** Of a warehouse: the server's word for which outlets it serves. */
  scopeTag?: string | null;
}

export interface StockloomUom {
  id: string;
  label: string;
  /** Base units in one of this unit. */
  factor: number;
  isFractional?: boolean;
  buyCostGhs?: number | null;
  /** False for a unit in which warehouses don't move the product. */
  inWarehouse?: boolean;
  /** Missing for a unit in which it isn't bought. */
  buying?: {
    name: string;
    isUsual: boolean;
    /** Its own, where `buyCostGhs` may be worked out from another unit's. */
    costCents: number | null;
  };
}

export interface StockloomProduct {
  id: string;
  name: string;
  sku: string;
  barcode: string;
  unitCostGhs: number;
  unitPriceGhs: number;
  reorderFloor: number;
  /** The base unit first. */
  uoms: readonly [StockloomUom, ...StockloomUom[]];
  imageUrl: string | null;
  imageThumbnailUrl: string | null;
  /** Of a photo that isn't uploaded yet. */
  imagePath: string | null;
}

export interface StockloomSupplier {
  id: string;
  name: string;
  area: string;
}

/** By product, then by place. Read it with `qtyAt`. */
export type StockBalances = ReadonlyMap<string, Readonly<Record<string, number>>>;

/** Where the whole ledger has a stock document's line for a product. Ask it with `placeHasStockDocument`. */
export type StockRecords = ReadonlySet<string>;

export type StockDocumentType = 'opening' | 'count' | 'receive' | 'transfer' | 'sale' | 'return' | 'void';

export interface StockDocumentLine {
  productId: string;
  /** Below 0 goods left the place. */
  qty: number;
  placeId?: string;
  quantityBefore?: number;
  quantityAfter?: number;
  systemQty?: number;
  countedQty?: number;
  varianceQty?: number;
}

export interface StockDocument {
  id: string;
  type: StockDocumentType;
  at: string;
  actor: string;
  actorUserId?: string;
  countedBy?: string;
  countedByUserId?: string;
  postedBy?: string;
  postedByUserId?: string;
  shippedByUserId?: string;
  receivedBy?: string;
  receivedByUserId?: string;
  fromPlaceId?: string;
  toPlaceId?: string;
  /** Only when all lines are at one place. */
  placeId?: string;
  note?: string;
  lines: StockDocumentLine[];
}

/** Never changed in place. What a refresh didn't touch keeps its identity. */
export interface StockloomSnapshot {
  storeId: string;
  merchantId: string | null;
  actorUserId: string | null;
  actorName: string;
  floor: StockloomPlace | null;
  /** The Floor, the warehouses, the vans. */
  locations: readonly StockloomPlace[];
  /** The same without the vans. */
  openingPlaces: readonly StockloomPlace[];
  /** Every active product, by name. */
  products: readonly StockloomProduct[];
  productsById: ReadonlyMap<string, StockloomProduct>;
  suppliers: readonly StockloomSupplier[];
  /** Until they were read they are unknown, and not none. */
  supplierReading: 'loading' | 'failed' | 'ready';
  balances: StockBalances;
  /** Of the newest ledger rows only, newest first. */
  documents: readonly StockDocument[];
  /** Null until a screen has asked for them, and they were read. */
  records: StockRecords | null;
}

export const EMPTY_SNAPSHOT: StockloomSnapshot = {
  storeId: '',
  merchantId: null,
  actorUserId: null,
  actorName: '',
  floor: null,
  locations: [],
  openingPlaces: [],
  products: [],
  productsById: new Map(),
  suppliers: [],
  supplierReading: 'loading',
  balances: new Map(),
  documents: [],
  records: null,
};
