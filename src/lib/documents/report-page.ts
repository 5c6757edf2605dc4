import type { PageOrientation } from './kinds';
import { PAGE_FRAME_STYLES, REPORT_FONT, REPORT_STYLES } from './report-styles';

/**
 * Every printed page of the application but the receipts is built here: whole HTML documents on A4 paper. The text of
 * callers is escaped on the way in; only what they hand over as markup stands as it is.
 */

/** In points: 210 by 297 mm. */
export const A4_PT: Readonly<Record<PageOrientation, { width: number; height: number }>> = {
  portrait: { width: 595, height: 842 },
  landscape: { width: 842, height: 595 },
};

/** From this many columns on a table is set small, and its page lies on its side. */
const MANY_COLUMNS = 7;
/** Longer texts may break even in a column that keeps its texts on one line. */
const LONGEST_UNBROKEN = 24;
const PRINTED_BY = 'Printed from Vesk POS';

let readShopName: () => string | null | undefined = () => null;

/** Whose pages are printed here. Who has two shops files them by it. */
export function provideShopName(read: typeof readShopName): void {
  readShopName = read;
}

function footOf(label: string): string {
  const shop = readShopName();
  return !shop || label.includes(shop) ? label : `${label} · ${shop}`;
}

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

const textOf = (value: unknown) => (value === null || value === undefined ? '' : String(value));

export function escapeHtml(value: unknown): string {
  return textOf(value).replace(/[&<>"']/g, (character) => ESCAPES[character] ?? character);
}

export interface ReportColumn<Row> {
  header: string;
  value?: (row: Row, index: number) => unknown;
  /** Markup in place of the value's text. */
  html?: (row: Row, index: number) => string;
  align?: 'right' | 'center';
  /** Such as "5%". */
  width?: string;
  nowrap?: boolean;
  /** Left empty, for a pen. */
  blank?: boolean;
}

export interface TableOptions {
  /** One entry a column, printed under the last row. */
  totalRow?: readonly unknown[];
  emptyText?: string;
  compact?: boolean;
  className?: string;
}

const classAttribute = (classes: readonly (string | false | undefined)[]) => {
  const list = classes.filter(Boolean).join(' ');
  return list ? ` class="${escapeHtml(list)}"` : '';
};

function cellClass<Row>(column: ReportColumn<Row> | undefined, isBlank: boolean, isUnbroken: boolean): string {
  const alignment = column?.align === 'right' ? 'num' : column?.align;
  return classAttribute([alignment, isBlank && 'blank', column?.nowrap && isUnbroken && 'nowrap']);
}

function bodyCell<Row>(column: ReportColumn<Row>, row: Row, index: number): string {
  if (column.blank) return `<td${cellClass(column, true, true)}></td>`;
  if (column.html) return `<td${cellClass(column, false, true)}>${column.html(row, index)}</td>`;
  const text = textOf(column.value?.(row, index));
  return `<td${cellClass(column, false, text.length <= LONGEST_UNBROKEN)}>${escapeHtml(text)}</td>`;
}

export function buildTableHtml<Row>(
  columns: readonly ReportColumn<Row>[],
  rows: readonly Row[],
  options: TableOptions = {},
): string {
  const { totalRow, emptyText = 'No rows', compact = columns.length >= MANY_COLUMNS, className } = options;
  const header = columns.map((column) => {
    const width = column.width ? ` style="width: ${escapeHtml(column.width)}"` : '';
    return `<th${cellClass(column, false, true)}${width}>${escapeHtml(column.header)}</th>`;
  });
  const body = rows.map((row, index) => `<tr>${columns.map((column) => bodyCell(column, row, index)).join('')}</tr>`);
  if (rows.length === 0) {
    body.push(`<tr><td colspan="${columns.length}" class="muted center">${escapeHtml(emptyText)}</td></tr>`);
  }
  const total = totalRow?.map((value, at) => `<td${cellClass(columns[at], false, true)}>${escapeHtml(value)}</td>`);
  return [
    `<table${classAttribute([className, compact && 'compact'])}>`,
    `<thead><tr>${header.join('')}</tr></thead>`,
    `<tbody>${body.join('\n')}</tbody>`,
    total ? `<tfoot><tr>${total.join('')}</tr></tfoot>` : '',
    '</table>',
  ].join('');
}

/** A label and its value. */
export type MetaPair = readonly [label: string, value: unknown];

export function metaGridHtml(pairs: readonly MetaPair[]): string {
  const items = pairs
    .filter(([, value]) => textOf(value).trim() !== '')
    .map(
      ([label, value]) =>
        `<div class="meta-item"><span class="meta-label">${escapeHtml(label)}</span><span class="meta-value">${escapeHtml(value)}</span></div>`,
    );
  return items.length > 0 ? `<div class="meta-grid">${items.join('')}</div>` : '';
}

export function signatureBlockHtml(labels: readonly string[]): string {
  const blocks = labels.map(
    (label) =>
      `<div class="sig"><div class="sig-line"></div><div class="sig-label">${escapeHtml(label)}</div><div class="sig-sub">Name / signature / date</div></div>`,
  );
  return blocks.length > 0 ? `<div class="sig-row">${blocks.join('')}</div>` : '';
}

export interface KpiCard {
  label: string;
  value: unknown;
}

export function kpiStripHtml(cards: readonly KpiCard[]): string {
  const items = cards.map(
    ({ label, value }) =>
      `<div class="kpi-card"><div class="kpi-label">${escapeHtml(label)}</div><div class="kpi-value">${escapeHtml(value)}</div></div>`,
  );
  return items.length > 0 ? `<div class="kpi-strip">${items.join('')}</div>` : '';
}

interface A4Page {
  title: string;
  orientation: PageOrientation;
  footerLabel: string;
  content: string;
}

export function a4PageHtml({ title, orientation, footerLabel, content }: A4Page): string {
  const styles = `
@page {
  size: A4 ${orientation};
  margin: 12mm;
  @bottom-right {
    content: "Page " counter(page) " of " counter(pages);
    padding-top: 1mm;
    vertical-align: top;
    font: 9px ${REPORT_FONT};
    color: #64748b;
  }
}
* { box-sizing: border-box; }
html, body { -webkit-print-color-adjust: exact; print-color-adjust: exact; }
${REPORT_STYLES}${PAGE_FRAME_STYLES}`;
  return `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1.0">
<title>${escapeHtml(title)}</title>
<style>${styles}</style>
</head>
<body>
<table class="page-frame">
<tbody><tr><td>${content}</td></tr></tbody>
<tfoot><tr><td><div class="page-footer-space"></div></td></tr></tfoot>
</table>
<div class="page-footer"><span>${PRINTED_BY}</span><span>${escapeHtml(footOf(footerLabel))}</span></div>
</body>
</html>`;
}

export interface ReportOptions {
  meta?: readonly MetaPair[];
  /** Who signs. */
  signatures?: readonly string[];
  /** A note under everything else. */
  footer?: string;
  /** A mark such as "DRAFT". */
  stamp?: string;
  orientation?: PageOrientation;
  /** At the foot of every page, in place of the title. */
  footerLabel?: string;
}

/** A whole page around markup of the caller's own. */
export function wrapReportHtml(title: string, subtitle: string, bodyHtml: string, options: ReportOptions = {}): string {
  const { meta = [], signatures = [], footer, stamp, orientation = 'portrait', footerLabel = title } = options;
  const content = [
    stamp ? `<div class="stamp">${escapeHtml(stamp)}</div>` : '',
    `<h1>${escapeHtml(title)}</h1>`,
    `<p class="subtitle">${escapeHtml(subtitle)}</p>`,
    metaGridHtml(meta),
    bodyHtml,
    signatureBlockHtml(signatures),
    footer ? `<p class="footer">${escapeHtml(footer)}</p>` : '',
  ].join('\n');
  return a4PageHtml({ title, orientation, footerLabel, content });
}

export interface StandardReport<Row> {
  title: string;
  subtitle?: string;
  columns: readonly ReportColumn<Row>[];
  rows: readonly Row[];
  totalRow?: readonly unknown[];
  emptyText?: string;
  compact?: boolean;
  summaryCards?: readonly KpiCard[];
  meta?: readonly MetaPair[];
  footerNote?: string;
  footerLabel?: string;
  stamp?: string;
  signatures?: readonly string[];
  orientation?: PageOrientation;
}

/** The usual report: figures in a strip, and one table under them. */
export function buildStandardReportHtml<Row>(report: StandardReport<Row>): string {
  const { title, subtitle = '', columns, rows, totalRow, emptyText, compact, summaryCards = [] } = report;
  const { meta, footerNote, footerLabel, stamp, signatures } = report;
  const orientation = report.orientation ?? (columns.length >= MANY_COLUMNS ? 'landscape' : 'portrait');
  const body = kpiStripHtml(summaryCards) + buildTableHtml(columns, rows, { totalRow, emptyText, compact });
  return wrapReportHtml(title, subtitle, body, {
    orientation,
    meta,
    footer: footerNote,
    footerLabel,
    stamp,
    signatures,
  });
}
