/*
 * Finds the products of one place that are short of stock and words the results for display. Rows
 * are built from a snapshot's balances, with quantity and status worked out once; the hint then
 * reads the finished row instead of the balances. What counts as short depends on the type of
 * place, and the same rule shapes the text for an empty list.
 */
import { formatGroupedQuantity } from '@/lib/quantities/base';
import {
  inLooseUnits,
  type PlaceKind,
  placeById,
  productHasNoOpeningStock,
  qtyAt,
  type StockloomPlace,
  type StockloomProduct,
  type StockloomSnapshot,
  type StockRecords,
  type StockStatus,
  stockStatus,
} from '@/lib/stock/workspace';

export interface LowStockRow {
  place: StockloomPlace;
  product: StockloomProduct;
  qty: number;
  status: StockStatus;
  /** No place has ever held it. */
  needsOpening: boolean;
}

/**
 * Joins both ids because one product can be short in several places.
 */
export const lowStockRowKey = ({ place, product }: LowStockRow) => `${place.id}-${product.id}`;

/**
 * Takes the first floor in list order, else the first place of whatever type. No places at all
 * gives an empty string.
 */
export const defaultLowStockPlaceId = (places: readonly StockloomPlace[]): string =>
  (places.find((place) => place.locationType === 'floor') ?? places[0])?.id ?? '';

/** A warehouse or a van needn't hold every product; the Floor should. */
export const isLowStockAlert = (kind: PlaceKind, status: StockStatus): boolean =>
  kind === 'floor' ? status !== 'ok' : status === 'low';

export function lowStockRowsForPlace(
  {
    locations,
    products,
    balances,
    records,
  }: Pick<StockloomSnapshot, 'locations' | 'products' | 'balances'> & { records: StockRecords },
  placeId: string,
): LowStockRow[] {
  const place = placeById(locations, placeId);
  if (!place) return [];
  return products.flatMap((product) => {
    const qty = qtyAt(balances, product.id, placeId);
    const status = stockStatus(qty, product.reorderFloor);
    // With nothing on hand and status empty, a product is dropped for a warehouse but kept for the
    // floor.
    if (!isLowStockAlert(place.locationType, status)) return [];
    return {
      place,
      product,
      qty,
      status,
      needsOpening: productHasNoOpeningStock(product.id, balances, records, locations),
    };
  });
}

/**
 * A warehouse's text leaves out "empty" because its empty products are never listed.
 */
export function lowStockEmptyLabel(place: StockloomPlace | undefined): string {
  if (!place) return 'No low or empty rows on this outlet.';
  return place.locationType === 'warehouse'
    ? `No low products in ${place.name}.`
    : `No low or empty products on ${place.name}.`;
}

const TONES = { ok: 'success', low: 'warning', empty: 'danger' } as const;

export const lowStockStatusBadgeTone = (status: StockStatus) => TONES[status];

export const lowStockOnHandLabel = (qty: number, units: string) => `${formatGroupedQuantity(qty)} ${units}`;

/**
 * The opening check comes before the quantity check; otherwise a product never recorded, with
 * quantity 0, would be called sold out.
 */
export function lowStockReplenishHint({ place, product, qty, needsOpening }: LowStockRow): string {
  const { name } = place;
  const isFloor = place.locationType === 'floor';
  if (needsOpening)
    return `Nothing recorded on ${name} yet. Opening stock is the first qty; Physical Count if the shelf already has it.`;
  // A balance below zero is worded like zero.
  if (qty <= 0) {
    return isFloor
      ? `Sold out on ${name}. Transfer in, or Physical Count if the shelf is not empty.`
      : `${name} is empty. Transfer can replenish it.`;
  }
  const below = `Below reorder (${inLooseUnits(product, product.reorderFloor)})`;
  return isFloor
    ? `${below} on ${name}. Transfer from a warehouse, or Physical Count if the shelf is different.`
    : `${below} in ${name}. Transfer can replenish it.`;
}
