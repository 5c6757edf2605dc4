/*
 * Writes the stock received in a period as a CSV file and as a printable HTML page. Both builders
 * take the same report, and get their totals, suppliers and days from the helpers in `./lines`, so
 * that the two agree on figures and order. Each swaps its cost formatter once at the top when
 * costs are hidden, and the parts below use that one. In the HTML, `cell` and `section` escape the
 * text they are given, and the rows are then joined as plain strings.
 */
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { csvMoney, quotedCsvBlocks } from '@/lib/documents/csv';
import { buildTableHtml, escapeHtml, kpiStripHtml, wrapReportHtml } from '@/lib/documents/report-page';
import { formatSummedQuantity as units } from '@/lib/quantities/base';
import { countOf } from '@/lib/text/count';
import {
  formatReceivedOn,
  formatReceivedTime,
  type StockReceivedLine,
  type StockReceivedTotals,
  stockReceivedByDay,
  stockReceivedBySupplier,
  stockReceivedTotals,
  TRUNCATION_NOTE,
  uncostedNote,
} from './lines';

export const STOCK_RECEIVED_TITLE = 'Stock received';
export const STOCK_RECEIVED_ORIENTATION = 'landscape';

export interface StockReceivedReport {
  lines: readonly StockReceivedLine[];
  money(cents: number): string;
  storeName: string;
  periodLabel: string;
  timezone: string;
  generatedBy: string;
  generatedAt: Date;
  truncated: boolean;
  /** The server sent no costs to this reader: a total of 0.00 would be untrue. */
  hidesCosts?: boolean;
}

/**
 * An unknown cost leaves the cell empty, so that it can't be read as a cost of zero.
 */
const costCell = (cents: number | null) => (cents === null ? '' : csvMoney(cents));

const csvLine = (line: StockReceivedLine, timezone: string) => ({
  received_on: line.receivedOn,
  received_time: formatReceivedTime(line.receivedAt, timezone),
  reference: line.reference,
  supplier: line.supplierName,
  product: line.productName,
  sku: line.sku,
  barcode: line.barcode,
  qty: line.quantity,
  pack: line.uomName,
  pack_factor: line.packFactor,
  base_qty: line.baseQuantity,
  base_unit: line.baseUnitName,
  unit_cost: costCell(line.unitCostCents),
  line_cost: costCell(line.lineCostCents),
  received_into: line.placeName,
  place_type: line.placeType,
  received_by: line.receivedByName,
  note: line.notes,
});

/**
 * Ties the header list to the keys of `csvLine`: a misspelled header doesn't compile. A key that
 * is missing from the list does compile, and its column is then left out of the file.
 */
type CsvLine = ReturnType<typeof csvLine>;

// biome-ignore format: a list
const CSV_HEADERS: (keyof CsvLine)[] = [
  'received_on', 'received_time', 'reference', 'supplier', 'product', 'sku', 'barcode', 'qty', 'pack', 'pack_factor',
  'base_qty', 'base_unit', 'unit_cost', 'line_cost', 'received_into', 'place_type', 'received_by', 'note',
];

/**
 * Fills a few columns of a line's row, so that totals stand under the figures they sum. The trim
 * is for a day without a date, whose label would otherwise end in a space.
 */
const csvTotal = (label: string, totals: StockReceivedTotals, cost: typeof costCell): Partial<CsvLine> => ({
  received_on: label.trim(),
  product: countOf(totals.lines, 'line'),
  base_qty: totals.baseUnits,
  line_cost: cost(totals.costCents),
});

export function buildStockReceivedCsv({ lines, timezone, ...report }: StockReceivedReport): string {
  const totals = stockReceivedTotals(lines);
  // Only the totals need this. Lines without a cost are null and come out empty through
  // `costCell`, but their sum is 0 and would be printed as an amount.
  const cost = report.hidesCosts ? () => '' : costCell;
  // Each day's lines are followed by their own total, so whoever sums a column of the file has to
  // leave out the `day_total` and `grand_total` rows.
  const rows = stockReceivedByDay(lines).flatMap((day) => [
    ...day.lines.map((line) => csvLine(line, timezone)),
    csvTotal(`day_total ${day.receivedOn}`, day.totals, cost),
  ]);
  if (lines.length > 0) rows.push(csvTotal('grand_total', totals, cost));
  // Four blocks: about the report, its key figures, the suppliers, and the lines. The last one
  // picks values by header, so the order of keys in `csvLine` doesn't matter.
  return quotedCsvBlocks(
    [
      ['key', 'value'],
      ['report', STOCK_RECEIVED_TITLE],
      ['store', report.storeName],
      ['period', report.periodLabel],
      ['timezone', timezone],
      ['generated_by', report.generatedBy],
      ['generated_at', report.generatedAt.toISOString()],
      ...(report.truncated ? [['note', TRUNCATION_NOTE]] : []),
    ],
    [
      ['metric', 'value'],
      ['received_at_cost', cost(totals.costCents)],
      ['lines', totals.lines],
      ['receives', totals.receipts],
      ['units_in', totals.baseUnits],
      ['products', totals.products],
      ['suppliers', totals.suppliers],
      ['lines_without_cost', report.hidesCosts ? '' : totals.uncostedLines],
    ],
    [
      ['supplier', 'lines', 'units_in', 'cost'],
      ...stockReceivedBySupplier(lines).map((row) => [row.supplierName, row.lines, row.baseUnits, cost(row.costCents)]),
    ],
    [CSV_HEADERS, ...rows.map((row) => CSV_HEADERS.map((header) => row[header]))],
  );
}

const PAGE_STYLES = `<style>
tr.total td { background: #f8fafc; font-weight: 700; }
tr.note td { color: #64748b; font-style: italic; }
table.day { table-layout: fixed; }
</style>`;

/** Fixed, so that the days' tables line up. */
const DAY_COLUMNS = [
  ['Time', 5],
  ['Reference', 7],
  ['Supplier', 12],
  ['Product', 19],
  ['SKU', 7],
  ['Qty', 13],
  ['Unit cost', 8],
  ['Cost', 9],
  ['Received into', 11],
  ['Received by', 9],
] as const;

/**
 * The text is escaped but `attributes` goes in as it is, so it has to come from the code and not
 * from a line's data.
 */
const cell = (text: unknown, attributes = '') => `<td${attributes}>${escapeHtml(text)}</td>`;
const figure = (text: string) => cell(text, ' class="num"');
const spanning = (columns: number, text = '') => cell(text, ` colspan="${columns}"`);
/**
 * `content` is taken as finished markup, so its text has to be escaped before it gets here. An
 * empty heading leaves out the `h2`, as the grand total needs.
 */
const section = (heading: string, content: string) =>
  `<div class="section">${heading && `<h2>${escapeHtml(heading)}</h2>`}${content}</div>`;

export function buildStockReceivedHtml(given: StockReceivedReport): string {
  // Works on a copy whose `money` gives a dash for whatever it is asked, so the key figures, the
  // supplier table and the day tables need no check of their own.
  const report = given.hidesCosts ? { ...given, money: () => '—' } : given;
  // `money` is called apart from its object from here on, so a formatter that relies on `this`
  // would fail.
  const { lines, money, timezone } = report;
  const totals = stockReceivedTotals(lines);
  const generated = `Generated ${formatStoreDateTime(report.generatedAt, timezone)} by ${report.generatedBy}`;
  const subtitle = [report.storeName, report.periodLabel, timezone, generated].filter(Boolean).join(' · ');
  // Conditions that don't hold leave `false` in the list, which is filtered out below. With hidden
  // costs the count of uncosted lines is about the reader and not the stock, so that note is
  // dropped.
  const notes = [
    !report.hidesCosts && totals.uncostedLines > 0 && uncostedNote(totals.uncostedLines),
    report.truncated && TRUNCATION_NOTE,
  ];
  const suppliers = buildTableHtml(
    [
      { header: 'Supplier', value: (row) => row.supplierName },
      { header: 'Lines', align: 'right', value: (row) => row.lines },
      { header: 'Units in', align: 'right', value: (row) => units(row.baseUnits) },
      { header: 'Cost', align: 'right', value: (row) => money(row.costCents) },
    ],
    stockReceivedBySupplier(lines),
  );
  const grandTotal = [
    cell(`Grand total · ${countOf(totals.lines, 'line')}`),
    cell(`${units(totals.baseUnits)} units`),
    figure(money(totals.costCents)),
  ];
  const body = [
    PAGE_STYLES,
    kpiStripHtml([
      { label: 'Received at cost', value: money(totals.costCents) },
      { label: 'Lines', value: `${totals.lines} · ${countOf(totals.receipts, 'receive')}` },
      { label: 'Units in', value: `${units(totals.baseUnits)} · ${countOf(totals.products, 'product')}` },
      { label: 'Suppliers', value: totals.suppliers },
    ]),
    ...notes.filter(Boolean).map((note) => `<p class="meta">${escapeHtml(note)}</p>`),
    section('Cost by supplier', suppliers),
    ...stockReceivedByDay(lines).map((day) => section(formatReceivedOn(day.receivedOn), dayTable(day.lines, report))),
    lines.length > 0
      ? section('', `<table><tr class="total">${grandTotal.join('')}</tr></table>`)
      : '<p class="muted">Nothing received in this period.</p>',
  ];
  return wrapReportHtml(STOCK_RECEIVED_TITLE, subtitle, body.join('\n'), { orientation: STOCK_RECEIVED_ORIENTATION });
}

/**
 * Has to be given the report with the swapped `money`, not the caller's own, or hidden costs would
 * show in the day's total as an amount.
 */
function dayTable(lines: readonly StockReceivedLine[], { money, timezone }: StockReceivedReport): string {
  const cost = (cents: number | null) => figure(cents === null ? '—' : money(cents));
  // The pattern matches `Unit cost` and `Cost`, whose cells get the same class from `figure`. The
  // shares add up to 100, so widening one column means narrowing another.
  const header = DAY_COLUMNS.map(
    ([label, share]) => `<th${/cost$/i.test(label) ? ' class="num"' : ''} style="width: ${share}%">${label}</th>`,
  );
  const rows = lines.map((line) => {
    // Ten cells in the order of `DAY_COLUMNS`; a change to one has to be made in both. The arrow
    // around `cell` matters, as a bare `map(cell)` would pass the index on as `attributes`.
    const cells = [
      ...[formatReceivedTime(line.receivedAt, timezone), line.reference || '—', line.supplierName].map((text) =>
        cell(text),
      ),
      ...[line.productName, line.sku || line.barcode, line.qtyLabel].map((text) => cell(text)),
      ...[line.unitCostCents, line.lineCostCents].map(cost),
      ...[line.placeName, line.receivedByName].map((text) => cell(text)),
    ];
    // One blank cell and a span of nine fill the ten columns. A line without notes has an empty
    // string, which adds nothing after its row.
    const note = line.notes && `<tr class="note">${cell('')}${spanning(9, `Note: ${line.notes}`)}</tr>`;
    return `<tr>${cells.join('')}</tr>${note}`;
  });
  const totals = stockReceivedTotals(lines);
  // The spans come to 5 + 1 + 1 + 1 + 2 = 10, which puts the units under `Qty` and the sum under
  // `Cost`.
  const total = [
    spanning(5, `Day total · ${countOf(totals.lines, 'line')}`),
    cell(`${units(totals.baseUnits)} units`),
    cell(''),
    cost(totals.costCents),
    spanning(2),
  ];
  return `<table class="compact day"><thead><tr>${header.join('')}</tr></thead>
<tbody>${rows.join('\n')}<tr class="total">${total.join('')}</tr></tbody></table>`;
}
