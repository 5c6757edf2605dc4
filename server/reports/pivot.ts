/*
 * Splits sales, and stock where that makes sense, by dimensions chosen for rows and columns. The
 * request is first reduced to known and permitted choices. Every fact is then added to each place
 * it belongs to: the total, its row, its group, its column and the cells where they cross. Sales
 * go first and stock after them, into the same places, and sorting and cutting wait until all is
 * added. Totals are counted from the facts, not summed from cells, because a sale in two
 * categories is still one sale.
 */
import { startOfMondayWeekYmd } from '../../src/lib/dates/calendar-date';
import { roundBaseQuantity } from '../../src/lib/quantities/base';
import {
  DEFAULT_PIVOT_MEASURES,
  DEFAULT_PIVOT_ROW_DIMS,
  PIVOT_AXIS_LIMIT,
  PIVOT_DIMS,
  PIVOT_MEASURES,
  type PivotDimId,
  type PivotMeasureId,
  stockSplitBlocks,
} from '../../src/lib/reports/merchant/pivot/fields';
import { averageCents } from '../../src/lib/reports/sales/totals';
import { sumCents } from '../../src/lib/sales/cents';
import { spreadCents } from '../../src/lib/sales/undo/goods';
import { shelfNameAt } from '../books/catalog/listings';
import type { Row } from '../data/rows';
import type { Store } from '../data/store';
import {
  type LineFact,
  lineFacts,
  personName,
  type ReportBuilder,
  type ReportScope,
  type SaleFact,
  saleFacts,
} from './scope';
import { eachStockRow } from './stock';

// The organisation's figures, split as somebody arranged them.

const TOTAL = '__total__';
/**
 * Counts values across the top, not figures: with two measures this allows 120 columns of figures.
 */
const MOST_COLUMNS = 60;
/** A header's parts are joined by this. */
const JOINT = ' / ';

/** What an outlet's stock can be split by. */
const STOCK_DIMS: readonly PivotDimId[] = ['store', 'category', 'product'];
const NO_STOCK = 'Stock can only be split by outlet, category and product.';
/**
 * These belong to a line of a sale rather than to the sale, so choosing either makes the pivot go
 * line by line.
 */
const GOODS_DIMS: readonly PivotDimId[] = ['category', 'product'];

/**
 * Takes the usual list where nothing was sent. Sent text is split, trimmed, stripped of repeats
 * and kept in order, and unknown ids drop out, so the result may be empty. Object.hasOwn keeps
 * inherited names such as "toString" from passing as ids.
 */
const listOf = <Id extends string>(text: string | undefined, known: object, usual: readonly string[]): Id[] => {
  const asked = text === undefined ? usual : text.split(',');
  return [...new Set(asked.map((id) => id.trim()))].filter((id): id is Id => Object.hasOwn(known, id));
};

interface Split {
  /**
   * The names along the axis, in the order of its dimensions. They make up the key as well as the
   * label.
   */
  values: string[];
  figures: Figures;
}

/** One cell, one row or everything. */
class Figures {
  private netCents = 0;
  private returnsCents = 0;
  private units = 0;
  /**
   * Null until stock is added, so "no stock was looked at" differs from a quantity of zero. The
   * value below works the same way.
   */
  private stockQuantity: number | null = null;
  private stockCents: number | null = null;
  /**
   * A set of sale ids, since one sale may arrive here once for each of its lines and must count
   * once.
   */
  private readonly tickets = new Set<string>();

  add({ id, isReturn }: SaleFact, netCents: number, units: number): void {
    this.netCents += netCents;
    // Rounded after every addition, so errors of fractional quantities don't pile up.
    this.units = roundBaseQuantity(this.units + units);
    // A return's net is negative: -1200 takes 1200 off the net and puts 1200 on the returns. It
    // counts as no ticket.
    if (isReturn) this.returnsCents -= netCents;
    else this.tickets.add(id);
  }

  hold(quantity: number, cents: number | null): void {
    this.stockQuantity = roundBaseQuantity((this.stockQuantity ?? 0) + quantity);
    // Without a cost the quantity still counts. If no cost ever comes, the value stays null
    // instead of showing 0.
    if (cents !== null) this.stockCents = (this.stockCents ?? 0) + cents;
  }

  get net(): number {
    return this.netCents;
  }

  /** By the names of a row's own fields. */
  fields(): Row {
    return {
      net_merchandise_cents: this.netCents,
      tx_count: this.tickets.size,
      basket_cents: averageCents(this.netCents, this.tickets.size),
      units: this.units,
      returns_cents: this.returnsCents,
      stock_value_cents: this.stockCents,
      soh_qty: this.stockQuantity,
    };
  }
}

/**
 * Leads from a measure's id to the name its figure has in fields(), which isn't always the same:
 * 'basket' is 'basket_cents'.
 */
const FIELD_OF: Record<PivotMeasureId, string> = {
  net_merchandise: 'net_merchandise_cents',
  tx_count: 'tx_count',
  basket: 'basket_cents',
  units: 'units',
  returns_cents: 'returns_cents',
  stock_value: 'stock_value_cents',
};

/** Names as people know them. Where two share one, what tells them apart stands behind it. */
function namer(rows: readonly Row[], moreOf: (row: Row) => unknown): (id: unknown) => string {
  const count = new Map<string, number>();
  // The joint is taken out of names, or one name could look like two parts of a header.
  const nameOf = (row: Row) => String(row.name ?? '').replaceAll(JOINT, '/');
  for (const row of rows) count.set(nameOf(row), (count.get(nameOf(row)) ?? 0) + 1);
  // Rows are grouped by these names, so two outlets called Main would melt into one. With codes A1
  // and B2 they become "Main (A1)" and "Main (B2)".
  const names = new Map(
    rows.map((row) => [row.id, (count.get(nameOf(row)) ?? 0) > 1 ? `${nameOf(row)} (${moreOf(row)})` : nameOf(row)]),
  );
  return (id) => names.get(id as string) ?? 'Unknown';
}

type Item = Pick<LineFact, 'productId'>;

function splitter({ store, merchantId, outlets }: ReportScope) {
  const outletName = namer(outlets, (row) => row.store_code ?? row.city ?? String(row.id).slice(-4));
  const products = store.having('products', 'merchant_id', merchantId);
  const productName = namer(products, (row) => row.sku ?? String(row.id).slice(-4));
  // The name depends on the outlet too, so one product may stand under different categories at two
  // outlets.
  const categoryOf = (storeId: string, productId: string) =>
    (shelfNameAt(store, storeId, store.get('products', productId)) ?? 'Uncategorized').replaceAll(JOINT, '/');
  const partyOf = (customerId: string | null) =>
    String((customerId && store.get('customers', customerId)?.party_type) || 'walk_in');
  const ofGoods = (dim: PivotDimId, storeId: string, { productId }: Item) =>
    dim === 'product' ? productName(productId) : categoryOf(storeId, productId);
  return {
    ofSale: (dim: PivotDimId, sale: SaleFact, item?: Item): string => {
      // Goods are asked for with a line at hand; pivotBuilder passes one whenever such a dimension
      // is chosen.
      if (item && GOODS_DIMS.includes(dim)) return ofGoods(dim, sale.outlet.id, item);
      if (dim === 'store') return outletName(sale.outlet.id);
      if (dim === 'channel') return sale.channel;
      if (dim === 'party_type') return partyOf(sale.customerId);
      // Whatever is left and isn't the week is read as the seller. A new dimension needs its own
      // line above this one.
      return dim === 'week' ? startOfMondayWeekYmd(sale.date) : personName(store, sale.sellerId);
    },
    // Takes anything but the outlet for goods, so it must be called with dimensions from
    // STOCK_DIMS, as holdsStock makes sure.
    ofStock: (dim: PivotDimId, storeId: string, item: Item): string =>
      dim === 'store' ? outletName(storeId) : ofGoods(dim, storeId, item),
  };
}

/** A sale's goods with what came off the sale as a whole, so that every split adds up to the same. */
function goodsOf(store: Store, sale: SaleFact): LineFact[] {
  const lines = lineFacts(store, sale);
  // A sale without lines becomes one line with its whole net, or its money would be missing from a
  // split by goods.
  if (lines.length === 0)
    return [{ sale, productId: '', quantity: 0, units: 0, netCents: sale.netCents, isSpoilt: false }];
  // The gap between the sale and its lines is spread by their worth. Lines of 600 and 400 in a
  // sale of 900 leave -100; in proportion that is -60 and -40, so 540 and 360. Signs are dropped
  // because a return's lines may be negative, and where every line is worth nothing they share
  // equally.
  const worth = lines.map(({ netCents }) => Math.abs(netCents));
  const shares = spreadCents(
    sale.netCents - sumCents(lines, ({ netCents }) => netCents),
    worth.some(Boolean) ? worth : lines.map(() => 1),
  );
  return lines.map((line, index) => ({ ...line, netCents: line.netCents + (shares[index] ?? 0) }));
}

/**
 * Joined by a character that names don't normally hold, so different lists don't end up with the
 * same key. No values give an empty key.
 */
const keyOf = (values: readonly string[]) => values.join('\u0000');

export const pivotBuilder: ReportBuilder = async (scope) => {
  const { query } = scope;
  // Who may not see staff gets the pivot without the seller, not a refusal.
  const mayShow = (dim: PivotDimId) => dim !== 'seller' || scope.maySeeStaff;
  // An empty list isn't sent: whoever names the figures has arranged the rows too.
  const usualRows = query.measures ? [] : DEFAULT_PIVOT_ROW_DIMS;
  // What isn't permitted goes before the cut, so it doesn't use up a place on the axis.
  const rowDims = listOf<PivotDimId>(query.row_dims, PIVOT_DIMS, usualRows).filter(mayShow).slice(0, PIVOT_AXIS_LIMIT);
  // A dimension asked for on both axes stays with the rows.
  const colDims = listOf<PivotDimId>(query.col_dims, PIVOT_DIMS, [])
    .filter((dim) => mayShow(dim) && !rowDims.includes(dim))
    .slice(0, PIVOT_AXIS_LIMIT);
  const asked = listOf<PivotMeasureId>(query.measures, PIVOT_MEASURES, DEFAULT_PIVOT_MEASURES);
  // A list without a known measure falls back to net sales, so the pivot has something to show.
  const measures: PivotMeasureId[] = asked.length > 0 ? asked : ['net_merchandise'];
  const dims = [...rowDims, ...colDims];

  const total = new Figures();
  const [rows, groups, columns] = [new Map<string, Split>(), new Map<string, Split>(), new Map<string, Split>()];
  const cells = new Map<string, Figures>();
  // Makes a split when it is first met, so the maps hold just the combinations that occur.
  const splitOf = (splits: Map<string, Split>, values: string[]) => {
    const split = splits.get(keyOf(values)) ?? { values, figures: new Figures() };
    splits.set(keyOf(values), split);
    return split.figures;
  };
  // Names every sum a fact goes into. With two row dimensions and one for columns there are six:
  // total, row, group, column, and the cells of row and group in that column.
  const placesOf = (partOf: (dim: PivotDimId) => string): Figures[] => {
    const [row, column] = [rowDims.map(partOf), colDims.map(partOf)];
    const places = [total, splitOf(rows, row)];
    // A sale of two categories is one sale of its outlet: a group counts for itself.
    const group = rowDims.length > 1 ? row.slice(0, 1) : null;
    if (group) places.push(splitOf(groups, group));
    if (colDims.length === 0) return places;
    places.push(splitOf(columns, column));
    for (const values of group ? [row, group] : [row]) {
      // Groups and rows share one map of cells. Their keys can't meet, as a group exists only
      // beside rows of two or more values, whose keys hold a joint that the group's key lacks.
      const key = `${keyOf(values)}\u0001${keyOf(column)}`;
      const cell = cells.get(key) ?? new Figures();
      cells.set(key, cell);
      places.push(cell);
    }
    return places;
  };

  const split = splitter(scope);
  const isByGoods = dims.some((dim) => GOODS_DIMS.includes(dim));
  for (const [index, sale] of (await saleFacts(scope)).entries()) {
    // Lets other work in after every 500 sales.
    if (index % 500 === 499) await scope.pause();
    if (isByGoods) {
      for (const line of goodsOf(scope.store, sale))
        for (const place of placesOf((dim) => split.ofSale(dim, sale, line)))
          place.add(sale, line.netCents, line.quantity);
    } else {
      // Lines are read just for the units here, so they are left alone when nobody asked for
      // units.
      const lines = measures.includes('units') ? lineFacts(scope.store, sale) : [];
      const units = lines.reduce((sum, { quantity }) => sum + quantity, 0);
      for (const place of placesOf((dim) => split.ofSale(dim, sale))) place.add(sale, sale.netCents, units);
    }
  }
  // Stock has no week, channel or seller. One such dimension on either axis keeps stock out, and
  // the answer carries a note if its value was asked for.
  const holdsStock = !stockSplitBlocks(dims) && dims.every((dim) => STOCK_DIMS.includes(dim));
  if (holdsStock) {
    await eachStockRow(scope, (item, outlet) => {
      // As in "Stock value": goods that were sold before anybody entered them take nothing off it.
      if (item.onHand <= 0) return;
      // Costs are permitted outlet by outlet. Where they aren't, the quantity is still added, so a
      // value over several outlets covers the permitted ones.
      const cents = scope.maySeeCosts(outlet.id) ? item.costValueCents : null;
      for (const place of placesOf((dim) => split.ofStock(dim, outlet.id, item))) place.hold(item.onHand, cents);
    });
  }

  const largest = ([, a]: [string, Split], [, b]: [string, Split]) => b.figures.net - a.figures.net;
  const inTime = ([a]: [string, Split], [b]: [string, Split]) => a.localeCompare(b);
  // With the week first, the columns run by time and the latest are kept; otherwise the largest
  // are. Of 70 weeks the oldest 10 are hidden and reported as hidden_columns.
  const isByTime = colDims[0] === 'week';
  const sorted = [...columns].sort(isByTime ? inTime : largest);
  const shown = isByTime ? sorted.slice(-MOST_COLUMNS) : sorted.slice(0, MOST_COLUMNS);
  // Numbers the cells by their place among the shown columns. Rows, groups, the total and the list
  // of columns must all use that same order, or figures land under the wrong header. A cell
  // nothing fell into has null, not 0.
  const cellsOf = (figuresOf: (columnKey: string) => Figures | undefined): Row =>
    Object.fromEntries(
      shown.flatMap(([key], index) => {
        const fields = figuresOf(key)?.fields();
        return measures.map((measure) => [`c${index}:${measure}`, fields?.[FIELD_OF[measure]] ?? null]);
      }),
    );
  // Serves rows and groups alike. A group has one value, so its further dimensions stay undefined.
  // Without row dimensions there is a single row, called "All".
  const rowOf = ([key, { values, figures }]: [string, Split]): Row => ({
    row_key: key || 'all',
    row_label: values.join(JOINT) || 'All',
    ...Object.fromEntries(rowDims.map((dim, index) => [dim, values[index]])),
    ...figures.fields(),
    ...cellsOf((columnKey) => cells.get(`${key}\u0001${columnKey}`)),
  });
  // Takes its cells from the columns' own sums, which also count what falls into each column
  // across all rows.
  const totalRow: Row = {
    ...{ row_key: TOTAL, row_label: 'Total', is_total: true },
    ...total.fields(),
    ...cellsOf((columnKey) => columns.get(columnKey)?.figures),
  };
  // Without column dimensions the columns point straight at the row's fields; with them, at the
  // numbered cells.
  return {
    // First, so that a long answer that is cut keeps it.
    rows: [totalRow, ...[...rows].sort(rowDims[0] === 'week' ? inTime : largest).map(rowOf)],
    group_rows: [...groups].map(rowOf),
    columns:
      colDims.length === 0
        ? measures.map((measure) => ({ key: FIELD_OF[measure], measure, header: measure }))
        : shown.flatMap(([, { values }], index) =>
            measures.map((measure) => ({
              ...{ key: `c${index}:${measure}`, col_key: `c${index}`, measure },
              header: [...values, measure].join(JOINT),
            })),
          ),
    ...(!holdsStock && measures.includes('stock_value') && { stock_note: NO_STOCK }),
    ...{ row_dims: rowDims, col_dims: colDims, measures },
    ...(columns.size > shown.length && { hidden_columns: columns.size - shown.length }),
  };
};
