/*
 * Shapes the server's rows of received stock into flat lines, and filters, groups and sums those
 * for display. Rows go through `toStockReceivedLine` once, which settles the fallbacks for missing
 * values and prepares the search text; the later steps read only lines. `stockReceivedTotals` does
 * the summing for suppliers, days and the chart alike, so a change to it shows in all of them.
 */
import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import { parseStoreInstant } from '@/lib/dates/store-instant';
import { storeWallClock } from '@/lib/dates/store-timezone';
import { addBaseQuantities, formatGroupedQuantity } from '@/lib/quantities/base';
import { fold } from '@/lib/values/fold';
import { groupBy } from '@/lib/values/group-by';
import type { DayRange } from '../date-range-id';

type Text = string | null;

export interface StockReceivedRow {
  id: string;
  consignment_id: string;
  reference?: Text;
  notes?: Text;
  received_on?: Text;
  received_at?: Text;
  supplier: { id: Text; name: string };
  product: { id: string; name: string; sku?: Text; barcode?: Text };
  uom: { name?: Text; abbreviation?: Text; factor?: number | Text; base_name?: Text };
  quantity?: number | null;
  base_quantity?: number | null;
  unit_cost_cents: number | null;
  line_cost_cents: number | null;
  location: { id: Text; name: string; location_type: string };
  received_by: { name?: Text } | null;
}

export interface StockReceivedAnswer {
  rows: StockReceivedRow[];
  truncated: boolean;
}

/**
 * The note below spells this number out, so the two have to change together.
 */
export const MOST_RECEIVED_LINES = 5000;
export const TRUNCATION_NOTE = 'Newest 5,000 lines only. Pick a shorter period to see the rest.';
const CHART_SUPPLIERS = 8;

/** Without days, the whole history. */
export function stockReceivedPath(storeId: string, days: DayRange | null): string {
  const query = new URLSearchParams(days ? { from: days.start, to: days.end } : { all_dates: '1' });
  return `/stores/${encodeURIComponent(storeId)}/stock-received?${query}`;
}

export function toStockReceivedLine(row: StockReceivedRow) {
  const { supplier, product, uom, location, received_by: receiver } = row;
  const uomName = uom.name || uom.abbreviation || 'unit';
  // The factor may come as text. Missing, unreadable or zero becomes 1, which also keeps the base
  // quantity out of `qtyLabel`.
  const packFactor = Number(uom.factor) || 1;
  const [quantity, baseQuantity] = [Number(row.quantity) || 0, Number(row.base_quantity) || 0];
  // Shown for packs of more than one: 3 cartons of 12 bottles read "3 carton (36 bottle)", while a
  // factor of 1 leaves just "3 carton".
  const inBaseUnits = ` (${formatGroupedQuantity(baseQuantity)} ${uom.base_name || 'base units'})`;
  // What is put in here lands on the line and in `searchText` alike, so a new field becomes
  // searchable by being added to this object.
  const searched = {
    productName: product.name,
    sku: product.sku ?? null,
    barcode: product.barcode ?? null,
    supplierName: supplier.name,
    reference: row.reference ?? '',
    placeName: location.name,
    receivedByName: receiver ? receiver.name || 'Staff' : '—',
  };
  return {
    ...{ ...searched, uomName, packFactor, quantity, baseQuantity },
    id: row.id,
    receiptId: row.consignment_id,
    notes: row.notes ?? '',
    receivedOn: row.received_on ?? '',
    receivedAt: row.received_at ?? '',
    supplierId: supplier.id,
    productId: product.id,
    baseUnitName: uom.base_name || uomName,
    qtyLabel: `${formatGroupedQuantity(quantity)} ${uomName}${packFactor <= 1 ? '' : inBaseUnits}`,
    unitCostCents: row.unit_cost_cents,
    lineCostCents: row.line_cost_cents,
    placeId: location.id || 'floor',
    placeType: location.location_type,
    searchText: fold(Object.values(searched).filter(Boolean).join(' ')),
  };
}

export type StockReceivedLine = ReturnType<typeof toStockReceivedLine>;
type Lines = readonly StockReceivedLine[];

/**
 * A location without an id has `floor` as its place, so such lines share one entry. The name is
 * that of the place's first line.
 */
export const stockReceivedPlaces = (lines: Lines): { id: string; name: string }[] =>
  [...groupBy(lines, (line) => line.placeId)].map(([id, [first]]) => ({ id, name: first?.placeName ?? '' }));

/** Without `placeIds` every place passes; with an empty list none does. */
export function filterStockReceived(lines: Lines, search: string, placeIds: readonly string[] | null): Lines {
  // Folded like `searchText`, or the two wouldn't match. The search is one run of text and not
  // separate words, so a supplier followed by a product finds nothing where the line has them the
  // other way round.
  const wanted = fold(search.trim());
  return lines.filter((line) => (!placeIds || placeIds.includes(line.placeId)) && line.searchText.includes(wanted));
}

/**
 * Suppliers without an id are told apart by name, so two of them with the same name count as one.
 */
const supplierKey = (line: StockReceivedLine) => line.supplierId || line.supplierName;

/**
 * A null cost adds 0 to the sum and one to `uncostedLines`, whereas a cost of 0 counts as known.
 * Receipts are counted by `receiptId`, so a delivery of five products makes five lines and one
 * receipt.
 */
export function stockReceivedTotals(lines: Lines) {
  const distinct = (keyOf: (line: StockReceivedLine) => string) => new Set(lines.map(keyOf)).size;
  return {
    lines: lines.length,
    receipts: distinct((line) => line.receiptId),
    suppliers: distinct(supplierKey),
    products: distinct((line) => line.productId),
    baseUnits: addBaseQuantities(lines.map((line) => line.baseQuantity)),
    costCents: lines.reduce((sum, line) => sum + (line.lineCostCents ?? 0), 0),
    uncostedLines: lines.filter((line) => line.lineCostCents === null).length,
  };
}

export type StockReceivedTotals = ReturnType<typeof stockReceivedTotals>;

/**
 * Where no line has a cost, the suppliers tie at 0 and the units decide, then the name. The chart
 * relies on this order when it cuts the list to its first suppliers.
 */
export const stockReceivedBySupplier = (lines: Lines) =>
  [...groupBy(lines, supplierKey).values()]
    .map((own) => ({ supplierName: own[0]?.supplierName ?? '', ...stockReceivedTotals(own) }))
    .sort(
      (a, b) => b.costCents - a.costCents || b.baseUnits - a.baseUnits || a.supplierName.localeCompare(b.supplierName),
    );

/**
 * Newest first. Dates written as year, month, day sort rightly as text, and lines without a date
 * have an empty key, which puts them last.
 */
export const stockReceivedByDay = (lines: Lines) =>
  [...groupBy(lines, (line) => line.receivedOn)]
    .sort(([a], [b]) => (a < b ? 1 : -1))
    .map(([receivedOn, own]) => ({ receivedOn, lines: own, totals: stockReceivedTotals(own) }));

/** By cost, or by units where no line has one. */
export function stockReceivedChart(lines: Lines) {
  // Chosen once for the whole chart, so that bars of cents and bars of units never stand side by
  // side. Among costed suppliers, one without costs gets a bar of 0.
  const byCost = stockReceivedTotals(lines).costCents > 0;
  const points = stockReceivedBySupplier(lines)
    .slice(0, CHART_SUPPLIERS)
    .map(({ supplierName: name, costCents, baseUnits }) => ({
      label: name.length > 10 ? `${name.slice(0, 9)}…` : name,
      value: Math.max(0, byCost ? costCents : baseUnits),
    }));
  return byCost
    ? ({ title: 'Cost received by supplier', unit: 'cents', points } as const)
    : ({ title: 'Units received by supplier', unit: 'count', points } as const);
}

/** "05 Mar 2025" */
export const formatReceivedOn = (day: string): string =>
  /^\d{4}-(0[1-9]|1[0-2])-\d\d$/.test(day) ? formatCalendarYmd(day) : day || '—';

/**
 * An instant that can't be parsed gives an empty string. The padding turns 9 and 5 into "09:05".
 */
export function formatReceivedTime(instant: string, timezone: string): string {
  const at = parseStoreInstant(instant);
  if (!at) return '';
  const { hour, minute } = storeWallClock(at, timezone);
  return [hour, minute].map((part) => String(part).padStart(2, '0')).join(':');
}

export const uncostedNote = (count: number): string =>
  `${count} line(s) have no buy cost — shown as — and add nothing to the totals.`;
