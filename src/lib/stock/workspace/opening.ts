import { findProducts, searchTextOf } from '@/lib/catalog/product-search';
import { fold } from '@/lib/values/fold';
import { qtyAt } from './balances';
import type { StockBalances, StockloomPlace, StockloomProduct, StockRecords } from './snapshot';
import { emptyQtyByUom, flattenProductQtyByUom, type QtyByUom } from './units';

// An opening is a product's first stock at a place. After it, only a count corrects the place.

export const OPENING_OFFLINE_REASON = 'Connect to record opening stock, so that no other device records it twice.';
export const OPENING_OFFLINE_HINT = 'You are offline. Connect to record opening stock.';

export interface OpeningDraftLine {
  key: string;
  placeId: string;
  qtyByUom: QtyByUom;
}

type Places = readonly StockloomPlace[];
type Lines = readonly OpeningDraftLine[];

/** A place is opened once: a second opening is one whose answer was lost, or a colleague's. */
export const openingKey = (placeId: string, productId: string): string => ['opening', placeId, productId].join(':');

export const stockRecordKey = (productId: string, placeId: string): string => `${productId}:${placeId}`;

export const placeHasStockDocument = (records: StockRecords, productId: string, placeId: string): boolean =>
  records.has(stockRecordKey(productId, placeId));

/** Stock below 0 doesn't stand in the way; a document does, even when nothing is left. */
export const isOpeningEligibleAtPlace = (
  productId: string,
  placeId: string,
  balances: StockBalances,
  records: StockRecords,
): boolean => qtyAt(balances, productId, placeId) <= 0 && !placeHasStockDocument(records, productId, placeId);

export const eligibleOpeningPlaces = (
  productId: string,
  places: Places,
  balances: StockBalances,
  records: StockRecords,
) => places.filter((place) => isOpeningEligibleAtPlace(productId, place.id, balances, records));

export const openedOpeningPlaces = (
  productId: string,
  places: Places,
  balances: StockBalances,
  records: StockRecords,
) => places.filter((place) => !isOpeningEligibleAtPlace(productId, place.id, balances, records));

export const isOpeningEligible = (productId: string, balances: StockBalances, records: StockRecords, places: Places) =>
  places.some((place) => isOpeningEligibleAtPlace(productId, place.id, balances, records));

/** None of the places has ever held it. */
export const productHasNoOpeningStock = (
  productId: string,
  balances: StockBalances,
  records: StockRecords,
  places: Places,
) => places.length > 0 && places.every((place) => isOpeningEligibleAtPlace(productId, place.id, balances, records));

export const eligibleOpeningProducts = (
  products: readonly StockloomProduct[],
  balances: StockBalances,
  records: StockRecords,
  places: Places,
) => products.filter((product) => isOpeningEligible(product.id, balances, records, places));

export const unusedOpeningPlaces = (eligiblePlaces: Places, lines: Lines, keepPlaceId?: string): StockloomPlace[] =>
  eligiblePlaces.filter(({ id }) => id === keepPlaceId || !lines.some((line) => line.placeId === id));

export function emptyOpeningLine(
  product: StockloomProduct,
  eligiblePlaces: Places,
  lines: Lines,
  key: string,
): OpeningDraftLine {
  const unused = unusedOpeningPlaces(eligiblePlaces, lines);
  const place = unused.find(({ locationType }) => locationType === 'floor') ?? unused[0];
  return { key, placeId: place?.id ?? '', qtyByUom: emptyQtyByUom(product) };
}

/** The drafted lines whose place may still take an opening, else one empty line. */
export function openingDraftLines(
  product: StockloomProduct,
  eligiblePlaces: Places,
  draftLines: Lines | undefined,
  keyPrefix: string,
): OpeningDraftLine[] {
  if (eligiblePlaces.length === 0) return [];
  const kept = (draftLines ?? []).filter((line) => eligiblePlaces.some(({ id }) => id === line.placeId));
  return kept.length > 0 ? kept : [emptyOpeningLine(product, eligiblePlaces, [], `${keyPrefix}-default`)];
}

export const openingLinesHaveQty = (product: StockloomProduct, lines: Lines): boolean =>
  flattenOpeningLines(product, lines).length > 0;

export const flattenOpeningLines = (product: StockloomProduct, lines: Lines) =>
  lines.flatMap(({ placeId, qtyByUom }) =>
    flattenProductQtyByUom(product, qtyByUom).map((line) => ({ placeId, ...line })),
  );

const searchTexts = new WeakMap<StockloomProduct, string>();

function openingTextOf(product: StockloomProduct): string {
  let text = searchTexts.get(product);
  if (text === undefined) {
    // On one line, as a unit typed whole is no code: "tin" means tinned tomatoes before all that is sold in tins.
    text = searchTextOf(product) + product.uoms.map(({ label }) => fold(label)).join(' ');
    searchTexts.set(product, text);
  }
  return text;
}

/** By name, code or unit. */
export const findStockProducts = <Item>(
  items: readonly Item[],
  query: string,
  productOf: (item: Item) => StockloomProduct,
): readonly Item[] => findProducts(items, query, (item) => openingTextOf(productOf(item)));
