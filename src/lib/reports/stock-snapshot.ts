/*
 * Builds the request path for one day's stock figures, then turns each answered row into a display
 * line that the tabs, the search and the CSV share. toStockSnapshotLine is the hub: it decides
 * once what counts as unknown, and the later steps read its fields instead of the server's row. An
 * unknown quantity is carried as null, apart from a real 0, until it is worded as "Unknown" or
 * left blank in the CSV. Where the server sends totals for a place, the tabs prefer them to sums
 * over the lines, since rows can be cut.
 */
import { quotedCsvBlocks } from '@/lib/documents/csv';
import { addBaseQuantities, formatObservedQuantity, inParts } from '@/lib/quantities/base';
import { formatStockFigure, looseUnitOf, type PackagingUnit } from '@/lib/quantities/packaging';
import { fold } from '@/lib/values/fold';
import { formatReportUnitsTotal } from './stock';
import { formatReceivedOn } from './stock-received/lines';

/** A line for each product and place, or for each product over all the places. */
export const STOCK_SNAPSHOT_VIEWS = ['by_location', 'combined'] as const;
export type StockSnapshotView = (typeof STOCK_SNAPSHOT_VIEWS)[number];

export interface StockSnapshotQuery {
  date: string;
  view: StockSnapshotView;
  /** Without any the server chooses. */
  locationIds?: readonly string[] | null;
}

/**
 * The location is absent in rows that cover several places. Such a line gets a null placeId and so
 * belongs to no place's tab.
 */
export interface StockSnapshotRow {
  product: { id: string; name: string; sku?: string | null; base_unit?: string | null };
  location?: { id: string; name?: string | null } | null;
  quantity_base: number | null;
  status: string;
  reason?: string | null;
}

/**
 * The id is that of a place: the tabs find their total by comparing it with the place's id.
 */
export interface StockSnapshotTotal {
  id: string;
  quantity_base: number;
  products: number;
  provisional_lines: number;
}

export interface StockSnapshotAnswer {
  rows?: StockSnapshotRow[];
  locations?: { id: string; name: string; code?: string | null; location_type?: string }[];
  selected_location_ids?: string[];
  /** What each place holds, also where the rows were cut. */
  location_totals?: StockSnapshotTotal[];
  summary?: { quantity_base?: number | null; products?: number; unknown_lines?: number; provisional_lines?: number };
  limitations?: string[];
  truncated?: boolean;
  provisional?: boolean;
}

export function stockSnapshotPath(storeId: string, { date, view, locationIds }: StockSnapshotQuery): string {
  const query = new URLSearchParams({ date, view });
  // Each id becomes a parameter of its own: a and b give location_id=a&location_id=b. Null and an
  // empty list both leave the parameter out.
  for (const id of locationIds ?? []) query.append('location_id', id);
  // URLSearchParams escapes the query only, so the store id is escaped here; a slash in it would
  // otherwise split the path.
  return `/stores/${encodeURIComponent(storeId)}/stock-snapshot?${query}`;
}

/**
 * Only null and undefined are unknown; 0 is a known figure and gets formatted.
 */
export const stockSnapshotSummaryQty = (quantity: number | null | undefined): string =>
  quantity === null || quantity === undefined ? 'Unknown' : formatReportUnitsTotal(quantity);

/** The units are needed where the quantity isn't whole. */
export function toStockSnapshotLine(
  { product, location, quantity_base, status, reason }: StockSnapshotRow,
  units: readonly PackagingUnit[] = [],
) {
  // What the server can't vouch for is no figure, even when it sends one.
  const quantityBase = status === 'unknown' ? null : quantity_base;
  const loose = looseUnitOf(units);
  // The base unit follows the figure only when the quantity is known and there is no loose unit.
  // In the other cases this is false, null or empty, and filter(Boolean) drops it from the label.
  const unit = quantityBase !== null && !loose && product.base_unit;
  const figure = quantityBase === null ? 'Unknown' : formatStockFigure(quantityBase, units);
  // Every field put in here also becomes searchable, because searchText joins all the values of
  // this object. Status and the raw quantity are added outside it for that reason.
  const searched = {
    productName: product.name,
    sku: product.sku ?? '',
    placeName: location ? location.name || 'Location' : 'All selected places',
    qtyLabel: [figure, unit].filter(Boolean).join(' '),
    reason: reason ?? '',
  };
  // The id joins product and place, or "all" without a place, so it is unique only while there is
  // one row for each pair. Non-breaking spaces are replaced in searchText so that a typed plain
  // space matches them. Any status but "provisional" and "unknown" is labelled "Known".
  return {
    ...{ ...searched, quantityBase, status },
    id: `${product.id}:${location?.id ?? 'all'}`,
    productId: product.id,
    counted: quantityBase === null ? null : inParts(quantityBase, loose?.part),
    countedIn: loose?.name ?? product.base_unit ?? '',
    placeId: location?.id ?? null,
    statusLabel: status === 'provisional' ? 'Provisional' : status === 'unknown' ? 'Unknown' : 'Known',
    searchText: fold(Object.values(searched).filter(Boolean).join(' ').replaceAll('\u00a0', ' ')),
  };
}

export type StockSnapshotLine = ReturnType<typeof toStockSnapshotLine>;
type Lines = readonly StockSnapshotLine[];

/** Null when there are lines and none of them is known. */
export function stockSnapshotPlaceQuantity(lines: Lines): number | null {
  // An unknown quantity turns into an empty list, which flatMap removes, while 0 stays in.
  // Quantities of null and 4 leave [4]; null and null leave nothing, and the result is then null
  // instead of a sum.
  const known = lines.flatMap((line) => line.quantityBase ?? []);
  return lines.length > 0 && known.length === 0 ? null : addBaseQuantities(known);
}

/**
 * Counts of 0 give no text, so the result can be spread into a longer list or joined into an empty
 * string.
 */
const doubts = (provisional: number, unknown: number): string[] => [
  ...(provisional > 0 ? [`${provisional} provisional`] : []),
  ...(unknown > 0 ? [`${unknown} unknown`] : []),
];

/**
 * The join is empty when both counts are 0, and the fallback text takes over. Counts of 2 and 1
 * give "2 provisional · 1 unknown".
 */
export const stockSnapshotSummaryMeta = (provisional = 0, unknown = 0): string =>
  doubts(provisional, unknown).join(' · ') || 'Known lines only';

export const stockSnapshotLocationTabs = (
  places: readonly { id: string; name: string }[],
  all: Lines,
  totals: readonly StockSnapshotTotal[] = [],
) =>
  places.map(({ id, name }) => {
    const lines = all.filter((line) => line.placeId === id);
    const count = (status: string) => lines.filter((line) => line.status === status).length;
    // Without a total for this place, the figures below are worked out from its lines.
    const total = totals.find((one) => one.id === id);
    const size = total?.products ?? lines.length;
    const quantity = stockSnapshotSummaryQty(total ? total.quantity_base : stockSnapshotPlaceQuantity(lines));
    // A total carries no count of unknown lines, so that number comes from the lines at hand in
    // either case.
    const doubtful = doubts(total?.provisional_lines ?? count('provisional'), count('unknown'));
    const products = size === 1 ? '1 product' : `${size} products`;
    // Both texts tell the same facts; the spoken one names what each number is. With one product,
    // the summary starts with "1 ·" and the spoken text has "1 product" after the name.
    return {
      id,
      name,
      summary: [size, quantity, ...doubtful].join(' · '),
      spoken: [name, products, `quantity ${quantity}`, ...doubtful].join(', '),
    };
  });

export type StockSnapshotTab = ReturnType<typeof stockSnapshotLocationTabs>[number];

/** "5 Mar 2025" */
export const formatSnapshotDate = (day: string): string => formatReceivedOn(day).replace(/^0(?=\d [A-Z])/, '');

export function filterStockSnapshot(lines: Lines, query: string): Lines {
  // The query must be folded just like searchText, or the two can't match. It is looked for as one
  // phrase, in the order name, SKU, place, quantity, reason, so it may run from the end of one
  // field into the next.
  const wanted = fold(query.trim());
  return lines.filter((line) => line.searchText.includes(wanted));
}

export function buildStockSnapshotCsv(
  lines: Lines,
  about: Record<'storeName' | 'dateLabel' | 'view' | 'timezone' | 'generatedBy', string> & {
    limitations: readonly string[];
  },
): string {
  // The first block describes the report, with one "note" row for each limitation, and the second
  // holds the lines. Quantity and unit have separate columns, hence counted and countedIn in place
  // of the ready-made qtyLabel. An unknown quantity is an empty cell, and the raw status beside it
  // tells it from 0.
  return quotedCsvBlocks(
    [
      ['field', 'value'],
      ['report_id', 'stock_snapshot'],
      ['store', about.storeName],
      ['as_of', about.dateLabel],
      ['view', about.view],
      ['timezone', about.timezone],
      ['generated_by', about.generatedBy],
      ...about.limitations.map((text) => ['note', text]),
    ],
    [
      ['Product', 'SKU', 'Location', 'Quantity', 'Unit', 'Status', 'Note'],
      ...lines.map((line) => [
        line.productName,
        line.sku,
        line.placeName,
        line.counted === null ? '' : formatObservedQuantity(line.counted),
        line.countedIn,
        line.status,
        line.reason,
      ]),
    ],
  );
}
