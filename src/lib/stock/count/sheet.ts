/*
 * Builds the printable page on which one place is counted by hand. The scope picks the products,
 * these become rows sorted by name with their packs from large to small, and the rows decide the
 * columns: one for each pack size, or a single one with write-in slots when there are too many
 * sizes. The page is then wrapped with a sheet number, the scope, the mode and lines for
 * signatures. Nothing is stored or read back here; the result is an HTML string.
 */
import { buildTableHtml, escapeHtml, type ReportColumn, wrapReportHtml } from '@/lib/documents/report-page';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { countOf } from '@/lib/text/count';
import { documentTime, qtyAt, type StockBalances, type StockloomProduct, type StockloomUom } from '../workspace';
import { byName, quantityText } from './texts';

// The blank sheet on which one place is counted with a pen.

export const COUNT_SHEET_SCOPES = ['all', 'in_stock', 'listed'] as const;

export interface CountSheetOptions {
  scope: (typeof COUNT_SHEET_SCOPES)[number];
  /** Without it the count is blind. */
  showSystemQty: boolean;
}

export const DEFAULT_COUNT_SHEET_OPTIONS: CountSheetOptions = { scope: 'all', showSystemQty: false };
export const COUNT_SHEET_SCOPE_LABELS = {
  all: 'All products',
  in_stock: 'In stock only',
  listed: 'Products on this count',
};
/**
 * Single units take up one of these too: three packs and 'pc' fill all four.
 */
export const MAX_COUNT_SHEET_PACK_COLUMNS = 4;

export interface CountSheetRow {
  productId: string;
  name: string;
  sku: string;
  /**
   * Filled in for blind counts as well. Only sheetColumns keeps it off the paper, so don't print
   * rows by another way without checking showSystemQty.
   */
  systemQty: number;
  systemLabel: string;
  /** The largest first. */
  packs: StockloomUom[];
}

export interface CountSheetSource {
  products: readonly StockloomProduct[];
  balances: StockBalances;
  placeId: string;
  options: CountSheetOptions;
  /**
   * Needed for the scope 'listed' alone; without it that scope gives an empty sheet.
   */
  listedIds?: ReadonlySet<string>;
}

/**
 * 'in_stock' takes balances above 0, so a product whose balance is zero or negative isn't on that
 * sheet.
 */
export function productsOnCountSheet({ products, balances, placeId, options, listedIds }: CountSheetSource) {
  if (options.scope === 'all') return products;
  return products.filter(({ id }) =>
    options.scope === 'listed' ? listedIds?.has(id) : qtyAt(balances, id, placeId) > 0,
  );
}

export function buildCountSheetRows(source: CountSheetSource): CountSheetRow[] {
  const rows = productsOnCountSheet(source).map((product) => {
    const { id: productId, name, sku } = product;
    const systemQty = roundBaseQuantity(qtyAt(source.balances, productId, source.placeId));
    // Copied first, because sort works in place and the units belong to the product that was
    // passed in.
    const packs = [...product.uoms].sort((a, b) => b.factor - a.factor);
    return { productId, name, sku, systemQty, systemLabel: quantityText(product, systemQty), packs };
  });
  return rows.sort(byName);
}

/** The packs' labels, largest first; null when they are too many for a column each. */
export function countSheetPackColumns(rows: readonly CountSheetRow[]): string[] | null {
  const sizes = new Map<string, number>();
  // Products may use one label for different sizes. They share a column, placed by the largest: a
  // Crate of 12 and a Crate of 24 rank as 24.
  for (const { label, factor } of rows.flatMap((row) => row.packs))
    sizes.set(label, Math.max(factor, sizes.get(label) ?? 0));
  if (sizes.size > MAX_COUNT_SHEET_PACK_COLUMNS) return null;
  return [...sizes].sort(([, a], [, b]) => b - a).map(([label]) => label);
}

/**
 * Goes into the table as markup and not as text, so the label has to be escaped here.
 */
export const countSheetPackSlotsHtml = ({ packs }: CountSheetRow): string =>
  packs
    .map(
      ({ label }) =>
        `<div class="slot"><span class="slot-label">${escapeHtml(label)}</span><span class="slot-line"></span></div>`,
    )
    .join('');

/**
 * A place code wins over the name. Counted on 3 March 2026 at 9:05, "Main Warehouse" gives
 * CS-MAINWA-20260303-0905. The time stops at the minute.
 */
export function countSheetNumber(placeName: string, now: Date, placeCode?: string | null): string {
  const code = (placeCode || placeName).toUpperCase().replace(/[^A-Z0-9]/g, '');
  const digits = (...parts: number[]) => parts.map((part) => String(part).padStart(2, '0')).join('');
  const day = digits(now.getFullYear(), now.getMonth() + 1, now.getDate());
  // A name without any Latin letter or digit leaves nothing after the clean-up, hence the fixed
  // word.
  return `CS-${code.slice(0, 6) || 'PLACE'}-${day}-${digits(now.getHours(), now.getMinutes())}`;
}

export const countSheetTitle = (text: string) => `Count sheet ${text}`.trim();

/** With many packs the shares of the other columns would leave the name none, so it has a least width. */
const SHEET_STYLES = `<style>
.count-sheet td { height: 26px; vertical-align: middle; }
.count-sheet td:nth-child(2) { min-width: 44mm; }
.count-sheet td.center { border-left: 1px solid #9ca3af; }
.slot { display: inline-flex; align-items: flex-end; gap: 4px; width: 50%; min-width: 24mm; padding-right: 2mm; white-space: nowrap; }
.slot-label { flex: none; font-size: 10px; color: #374151; }
.slot-line { flex: 1; min-width: 8mm; height: 16px; border-bottom: 1px solid #9ca3af; }
</style>`;
const INSTRUCTION =
  'Write the quantity found in each pack size, then the total in single units. Write 0 when none are found; do not leave a line empty.';

/**
 * "Product" must stay the second column, since the least width in SHEET_STYLES is tied to that
 * position. It has no width of its own and gets what the others leave.
 */
function sheetColumns(rows: readonly CountSheetRow[], showSystemQty: boolean): ReportColumn<CountSheetRow>[] {
  type Column = ReportColumn<CountSheetRow>;
  const system: Column = { header: 'System', value: (row) => row.systemLabel, align: 'right', width: '14%' };
  // Null from countSheetPackColumns becomes undefined here, and that is what brings in the single
  // "Count" column below.
  const packs = countSheetPackColumns(rows)?.map(
    (header): Column => ({
      header,
      // An empty cell is there to be written in, and a dash says that the product has no such
      // pack.
      value: (row) => (row.packs.some(({ label }) => label === header) ? '' : '—'),
      align: 'center',
      width: '10%',
    }),
  );
  return [
    { header: '#', value: (_, index) => index + 1, align: 'right', width: '5%' },
    { header: 'Product', value: (row) => row.name },
    { header: 'SKU', value: (row) => row.sku, nowrap: true, width: '11%' },
    ...(showSystemQty ? [system] : []),
    ...(packs ?? [{ header: 'Count', html: countSheetPackSlotsHtml, width: '30%' }]),
    { header: 'Counted total', blank: true, width: '12%' },
    { header: 'Remarks', blank: true, width: '15%' },
  ];
}

export interface BlankCountSheet {
  storeName: string;
  placeName: string;
  placeCode?: string | null;
  rows: readonly CountSheetRow[];
  options: CountSheetOptions;
  printedBy: string;
  now?: Date;
}

export function buildBlankCountSheetHtml(sheet: BlankCountSheet): string {
  // One moment serves both the sheet number and the printed time, so the two can't disagree. Pass
  // it in for a result that can be repeated.
  const { placeName, rows, options, now = new Date() } = sheet;
  const table = buildTableHtml(sheetColumns(rows, options.showSystemQty), rows, {
    className: 'count-sheet',
    emptyText: 'No products for this sheet',
  });
  return wrapReportHtml(
    'Stock Count Sheet',
    sheet.storeName,
    `${SHEET_STYLES}<p class="meta">${INSTRUCTION}</p>${table}`,
    {
      meta: [
        ['Count on', placeName],
        ['Sheet no', countSheetNumber(placeName, now, sheet.placeCode)],
        ['Printed by', sheet.printedBy],
        ['Printed', documentTime(now)],
        ['Products', COUNT_SHEET_SCOPE_LABELS[options.scope]],
        ['Mode', options.showSystemQty ? 'With system qty' : 'Blind count'],
      ],
      signatures: ['Counted by', 'Checked by', 'Posted by'],
      footer: countOf(rows.length, 'product'),
    },
  );
}
