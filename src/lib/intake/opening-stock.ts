import { readMoney } from './money';
import type { BulkProductRow, StockMode } from './row';
import { unnamedUnits } from './row-packaging';
import { preparePackagingPublish } from './row-problems';
import { withoutStock } from './said';

// What lies on the shelf already when a product is made.

export const STOCK_LIST_CAP = 50;

const quantityOf = ({ stockQty }: BulkProductRow) => readMoney(stockQty) ?? 0;

export const unpublishedStockRows = (rows: readonly BulkProductRow[]): BulkProductRow[] =>
  rows.filter(({ publishedProductId }) => !publishedProductId);

/** Rows with a quantity first. */
export function stockListRowIds(rows: readonly BulkProductRow[], cap = STOCK_LIST_CAP): string[] {
  const open = unpublishedStockRows(rows);
  return [...open.filter((row) => quantityOf(row) > 0), ...open.filter((row) => !(quantityOf(row) > 0))]
    .slice(0, cap)
    .map(({ id }) => id);
}

/** What is listed stays listed while its quantity changes. */
export const mergePinnedStockRowIds = (
  pinned: readonly string[],
  rows: readonly BulkProductRow[],
  cap = STOCK_LIST_CAP,
): string[] => [
  ...pinned,
  ...stockListRowIds(rows, cap)
    .filter((id) => !pinned.includes(id))
    .slice(0, Math.max(0, cap - pinned.length)),
];

export const stocked = (rows: readonly BulkProductRow[]): BulkProductRow[] =>
  unpublishedStockRows(rows).filter((row) => quantityOf(row) > 0);

export const stockRowsWithQuantity = (rows: readonly BulkProductRow[]): number => stocked(rows).length;

export const noStockText = (storeName?: string | null): string =>
  `${storeName ?? 'The open outlet'} doesn’t sell from this catalog, so it can’t keep stock of it.`;

export const needsStockUnitDecision = (rows: readonly BulkProductRow[]): boolean =>
  unpublishedStockRows(rows).some((row) => unnamedUnits(row).includes('stockUnit'));

interface StockPlace {
  id: string;
  label: string;
  kind?: string;
}

const FLOOR = { id: 'floor', label: 'Floor', kind: 'floor' };

/** Of an outlet that was never opened on this device nothing is known but that it has a floor. */
export const withFloor = (places: readonly StockPlace[]): readonly StockPlace[] =>
  places.some(({ kind }) => kind === FLOOR.kind) ? places : [FLOOR, ...places];

/** As a list may name it. "Aisle 3" is none. */
export const findPlace = (places: readonly StockPlace[], named: string): StockPlace | undefined =>
  places.find(({ id, label }) => id === named.trim() || label.toLowerCase() === named.trim().toLowerCase());

export const countRowsWithOpeningLocation = (rows: readonly BulkProductRow[]): number =>
  unpublishedStockRows(rows).filter(({ openingStockLocation }) => openingStockLocation.trim()).length;

/** For somebody who may not add stock. */
export const clearHeldOpeningStockRows = (rows: readonly BulkProductRow[]): BulkProductRow[] =>
  rows.map((row) => (row.publishedProductId || !(quantityOf(row) > 0) ? row : { ...withoutStock(row), touched: true }));

export const stockStageComplete = (rows: readonly BulkProductRow[]): boolean => stockRowsWithQuantity(rows) === 0;

export interface OpeningStock {
  /** In base units. */
  stock_quantity: number;
  location?: string;
}

export interface StockPlaces {
  /** Those that the outlet has. Where they couldn't be read, the server looks the named one up, or else the chosen one. */
  places?: readonly StockPlace[] | null;
  /** For rows that name none of them. */
  chosenId?: string;
}

export function openingStockForPublish(
  row: BulkProductRow,
  canAdjustStock: boolean,
  stockMode?: StockMode,
  { places, chosenId }: StockPlaces = {},
): OpeningStock {
  if (!canAdjustStock || stockMode === 'none') return { stock_quantity: 0 };
  const named = row.openingStockLocation.trim();
  const place = places && (findPlace(places, named) ?? findPlace(places, chosenId ?? ''));
  const location = places ? place?.id : named || chosenId;
  // The server knows which floor is meant.
  const isPlaced = location && location.toLowerCase() !== FLOOR.id;
  return { stock_quantity: preparePackagingPublish(row).stockQuantity, ...(isPlaced && { location }) };
}
