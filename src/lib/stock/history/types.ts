export const MOVEMENT_TYPE_FILTERS = [
  'all',
  'transfers',
  'received',
  'sold',
  'adjustments',
  'counts',
  'settlements',
] as const;
export const TRANSFER_KINDS = ['load_van', 'van_return', 'warehouse_floor', 'other'] as const;
export const PLACE_SIDES = ['either', 'from', 'to'] as const;

export type MovementTypeFilter = (typeof MOVEMENT_TYPE_FILTERS)[number];
export type TransferKind = (typeof TRANSFER_KINDS)[number];
export type PlaceSide = (typeof PLACE_SIDES)[number];
export type TransferStatus = 'in_transit' | 'received' | 'cancelled';
export type QuantityKind = 'units' | 'variance';
export type MovementType =
  'transfer' | 'receive' | 'sale' | 'void' | 'count' | 'adjustment' | 'settlement' | 'opening' | 'return';

export interface StockHistoryFilters {
  dateScope: 'all' | 'month' | 'custom';
  /** Business dates, both inclusive. */
  from?: string;
  to?: string;
  type?: MovementTypeFilter;
  transferKind?: TransferKind | 'all';
  placeId?: string;
  placeSide?: PlaceSide;
  personId?: string;
  productId?: string;
}

export interface StockHistoryQuery extends StockHistoryFilters {
  format?: 'csv';
  cursor?: string;
}

export interface Named {
  id?: string | null;
  name?: string | null;
}

export interface StockBalancePoint {
  product_id?: string | null;
  product_name?: string | null;
  location_id?: string | null;
  location_name?: string | null;
  quantity: number;
  unit?: string;
}

export interface StockHistoryApiLine {
  product_id?: string | null;
  product_name?: string | null;
  quantity?: number;
  /** The goods left, where the quantity has no sign. Only the file says so. */
  has_left?: boolean;
  /** What is counted, of a stock unit that is broken down. */
  unit?: string;
  location_id?: string | null;
  from_location_id?: string | null;
  to_location_id?: string | null;
}

type Involvement = 'actor' | 'shipped_by' | 'received_by' | 'counted_by' | 'posted_by' | 'settled_by';

/** One stock document, as the server's history has it. */
export interface StockHistoryApiRow {
  id?: string;
  type?: MovementType;
  occurred_at?: string;
  status?: string | null;
  transfer_kind?: TransferKind | null;
  from_location?: Named | null;
  to_location?: Named | null;
  place?: (Named & { location_type?: string | null }) | null;
  product_count?: number;
  quantity?: number;
  quantity_kind?: QuantityKind;
  who?: Partial<Record<Involvement, Named | null>>;
  lines?: StockHistoryApiLine[];
  /** Why stock was added or taken off by hand. */
  reason?: string | null;
  /** The stock on hand after this document. */
  place_balances?: StockBalancePoint[] | null;
}

export interface StockHistoryTotals {
  rows: number;
  quantity: number;
  quantity_kind: QuantityKind;
}

export interface StockHistoryBalances {
  opening: StockBalancePoint[];
  /** Null for a period that is over. */
  latest: StockBalancePoint[] | null;
}

/** Totals and balances are those of the whole list. */
export interface StockHistoryPage {
  rows: StockHistoryApiRow[];
  next_cursor: string | null;
  totals: StockHistoryTotals;
  balances: StockHistoryBalances | null;
}

export interface MovementDocumentLine {
  productId: string;
  qty: number;
  placeId?: string | null;
  quantityBefore?: number | null;
  quantityAfter?: number | null;
}

type DocumentFact =
  | 'placeId'
  | 'fromPlaceId'
  | 'toPlaceId'
  | 'actor'
  | 'actorUserId'
  | 'countedBy'
  | 'countedByUserId'
  | 'postedBy'
  | 'postedByUserId'
  | 'shippedByUserId'
  | 'receivedBy'
  | 'receivedByUserId';

/** What the history needs of a stock document. Settlements are documents only on the server. */
export interface MovementDocument extends Partial<Record<DocumentFact, string | null>> {
  id: string;
  type: MovementType;
  at: string;
  lines: readonly MovementDocumentLine[];
  reason?: string | null;
  /** Another outlet's: it counts for the stock of the warehouse that both use, and is not shown. */
  isUnlisted?: boolean;
  /** Of a transfer whose other end is another outlet's: its lines here don't tell. */
  hasArrived?: boolean;
  isCancelled?: boolean;
}

export interface MovementPlace {
  id: string;
  name: string;
  locationType: string;
}

export interface MovementsViewer {
  role: string | null;
  userId: string | null;
  vanLocationIds: readonly string[];
}
