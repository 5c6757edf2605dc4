import { findProducts, searchTextOf } from '@/lib/catalog/product-search';
import { buildCsv } from '@/lib/documents/csv';
import { addBaseQuantities } from '@/lib/quantities/base';
import {
  breakdownStock,
  inLooseUnits,
  matchesStockQtyFilter,
  qtyAt,
  type StockBalances,
  type StockloomPlace,
  type StockloomProduct,
  type StockQtyFilter,
  type StockStatus,
  stockHeadline,
  stockStatus,
  unitsWord,
} from '@/lib/stock/workspace';

export interface StockListRow {
  product: StockloomProduct;
  byPlace: { place: StockloomPlace; qty: number }[];
  /** Over the visible places only, as are the value and the status. */
  total: number;
  valueCents: number;
  status: StockStatus;
}

export const STOCK_QTY_FILTERS: readonly { value: StockQtyFilter; label: string }[] = [
  { value: 'all', label: 'All qty' },
  { value: 'hide-zeros', label: 'Hide zeros' },
  { value: 'zeros-only', label: 'Zeros only' },
];

export const STOCK_ALERTS = {
  ok: null,
  low: { label: 'Low', tone: 'warningStrong' },
  empty: { label: 'Empty', tone: 'danger' },
} as const;

export function stockListRow(
  product: StockloomProduct,
  visiblePlaces: readonly StockloomPlace[],
  balances: StockBalances,
): StockListRow {
  const byPlace = visiblePlaces.map((place) => ({ place, qty: qtyAt(balances, product.id, place.id) }));
  const total = addBaseQuantities(byPlace.map(({ qty }) => qty));
  const valueCents = Math.round(total * product.unitCostGhs * 100) || 0;
  return { product, byPlace, total, valueCents, status: stockStatus(total, product.reorderFloor) };
}

export function buildStockListRows(from: {
  products: readonly StockloomProduct[];
  visiblePlaces: readonly StockloomPlace[];
  balances: StockBalances;
  stockQtyFilter: StockQtyFilter;
}): StockListRow[] {
  return from.products
    .map((product) => stockListRow(product, from.visiblePlaces, from.balances))
    .filter(({ total }) => matchesStockQtyFilter(total, from.stockQtyFilter));
}

const searchTexts = new WeakMap<readonly StockListRow[], string[]>();

export function searchStockRows(rows: readonly StockListRow[], query: string): readonly StockListRow[] {
  if (!query.trim()) return rows;
  const texts = searchTexts.get(rows) ?? rows.map(({ product }) => searchTextOf(product));
  searchTexts.set(rows, texts);
  return findProducts(rows, query, (_row, index) => texts[index] ?? '');
}

/** Each place's stock by pack, largest first. The total adds the places' packs: loose units in two places make no crate. */
export function stockBreakdown({ product, byPlace, total }: StockListRow) {
  const packs = [...product.uoms].sort((a, b) => b.factor - a.factor);
  const lines = byPlace.map(({ place, qty }) => {
    // More was sold than a place held: that is split too, or the columns wouldn't add up.
    const split = breakdownStock(product, Math.abs(qty));
    const counts = packs.map((pack) => Math.sign(qty) * (split.find(({ uomId }) => uomId === pack.id)?.count ?? 0));
    return { key: place.id, name: place.name, counts, qty: inLooseUnits(product, qty) };
  });
  const counts = packs.map((_, at) => addBaseQuantities(lines.map((line) => line.counts[at])));
  return {
    packs,
    lines:
      lines.length > 1 ? [...lines, { key: 'total', name: 'Total', counts, qty: inLooseUnits(product, total) }] : lines,
  };
}

const STOCK_CSV_HEADERS = ['Product', 'SKU', 'Barcode', 'Warehouse', 'Status', 'Quantity', 'Base qty', 'Base unit'];

export function buildStocksCsv(rows: readonly StockListRow[], visiblePlaces: readonly StockloomPlace[]): string {
  const places = visiblePlaces.map(({ name }) => name).join(' + ');
  const lines = rows.map(({ product, status, total }) => [
    product.name,
    product.sku,
    product.barcode,
    places,
    STOCK_ALERTS[status]?.label ?? 'In stock',
    stockHeadline(product, total),
    String(inLooseUnits(product, total)),
    unitsWord(product),
  ]);
  return buildCsv(STOCK_CSV_HEADERS, lines);
}

export function stocksCsvFileName(places: readonly StockloomPlace[], filter: StockQtyFilter, date: Date): string {
  const slug =
    places[0]?.name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || 'place';
  const place = ['no-place', slug][places.length] ?? `${places.length}-places`;
  return `stocks_${place}_${filter}_${date.toISOString().slice(0, 10)}.csv`;
}
