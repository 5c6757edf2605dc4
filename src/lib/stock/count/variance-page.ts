/*
 * Turns a finished variance document into a printable HTML report: totals first, then the short
 * and over tables, then the matched products. buildCountVarianceHtml puts the sections together
 * and wrapReportHtml frames them with title, details, signatures and footer. The money writer is
 * handed down to the sections that show values; where it is null they leave out those figures and
 * the Value column. Headings, notes and totals go through escapeHtml here, while table cells are
 * handed to buildTableHtml as plain values.
 */
import {
  buildTableHtml,
  escapeHtml,
  type MetaPair,
  type ReportColumn,
  wrapReportHtml,
} from '@/lib/documents/report-page';
import { formatSummedQuantity } from '@/lib/quantities/base';
import { countOf } from '@/lib/text/count';
import { documentTime } from '../workspace';
import type { CountVarianceDoc, CountVarianceLine } from './variance';

/**
 * Caps the printed rows alone: the heading and the note still give the full number of matched
 * products.
 */
export const MATCHED_LIST_LIMIT = 50;

/** Writes a whole amount. Null for a reader who may not see costs: the page then has no values. */
export type CostText = ((amount: number) => string) | null;

type Column = ReportColumn<CountVarianceLine>;

const DRAFT_NOTE = 'Draft: figures are from this device before posting. The posted count may differ if stock moved.';
/**
 * Stands in the style attribute, so it wins over ordinary stylesheet rules for the "totals" class.
 */
const TOTALS_ACROSS =
  'display: grid; grid-template-columns: repeat(3, 1fr); width: auto; max-width: none; margin: 0 0 8px';
const NONE = '<p class="muted">None.</p>';
const NUMBER: Column = { header: '#', value: (_, index) => index + 1, align: 'right', width: '5%' };
const PRODUCT: Column = { header: 'Product', value: (line) => line.name };
const SKU: Column = { header: 'SKU', value: (line) => line.sku, nowrap: true, width: '11%' };

const note = (text: string) => `<p class="meta">${escapeHtml(text)}</p>`;
const section = (heading: string, body: string) => `<div class="section"><h2>${escapeHtml(heading)}</h2>${body}</div>`;
const figure = (header: string, value: Column['value'], width = '15%'): Column => ({
  header,
  value,
  align: 'right',
  width,
});

/**
 * For a draft, doc.at is labelled as the time of printing; for a posted count it is the time of
 * posting. The footer takes the clock anew, so a later reprint of a posted count shows both times.
 */
export function buildCountVarianceHtml(doc: CountVarianceDoc, money: CostText): string {
  const isDraft = doc.status === 'draft';
  const body = [
    isDraft ? note(DRAFT_NOTE) : '',
    totalsSection(doc, money),
    differencesSection('Short', doc.short, doc.totals.shortValueGhs, money),
    differencesSection('Over', doc.over, doc.totals.overValueGhs, money),
    matchedSection(doc.matched),
  ];
  return wrapReportHtml(`Stock Count Variance${isDraft ? ' (Draft)' : ''}`, doc.storeName ?? '', body.join('\n'), {
    stamp: isDraft ? 'DRAFT' : undefined,
    meta: [
      ['Ref', doc.ref],
      ['Count on', doc.placeName],
      ['Counted by', doc.countedBy],
      ['Posted by', doc.postedBy],
      [isDraft ? 'Printed' : 'Posted', documentTime(doc.at)],
      ['Status', isDraft ? 'Draft (not posted)' : 'Posted'],
    ],
    signatures: ['Counted by', 'Checked by', 'Approved by'],
    footer: `Printed ${documentTime(new Date())}`,
  });
}

function totalsSection({ short, over, matched, totals }: CountVarianceDoc, money: CostText): string {
  const figures: MetaPair[] = [
    ['Counted lines', totals.countedLines],
    ['Short', short.length],
    ['Over', over.length],
    ['Matched', matched.length],
    ['Net qty (base units)', `${totals.netQty > 0 ? '+' : ''}${formatSummedQuantity(totals.netQty)}`],
  ];
  if (money) {
    figures.push(
      ['Short value', money(totals.shortValueGhs)],
      ['Over value', money(totals.overValueGhs)],
      ['Net value', money(totals.netValueGhs)],
    );
  }
  // Counted as zero for a reader without costs, which drops both the figure and the caveat below:
  // either would speak of costs.
  const uncosted = money ? totals.uncostedLines : 0;
  if (uncosted > 0) figures.push(['Uncosted lines', uncosted]);
  const entries = figures.map(
    ([label, value]) => `<div>${escapeHtml(label)}: <strong>${escapeHtml(value)}</strong></div>`,
  );
  const caveat = `— No buy cost for ${countOf(uncosted, 'line')} with a difference; values cover costed lines only.`;
  return section(
    'Totals',
    `<div class="totals" style="${TOTALS_ACROSS}">${entries.join('')}</div>${uncosted > 0 ? note(caveat) : ''}`,
  );
}

function differencesSection(
  title: string,
  lines: readonly CountVarianceLine[],
  total: number,
  money: CostText,
): string {
  // The widths named here add up to 72% with the Value column and 61% without it; Product names
  // none and is left the rest.
  const columns = [
    NUMBER,
    PRODUCT,
    SKU,
    figure('System', (line) => line.systemLabel),
    figure('Counted', (line) => line.countedLabel),
    figure('Variance', (line) => line.varianceLabel),
    ...(money ? [figure('Value', ({ valueGhs }) => (valueGhs === null ? '—' : money(valueGhs)), '11%')] : []),
  ];
  // Must have as many cells as there are columns: seven with values, where the label stands under
  // Variance and the sum under Value, and six without. The sum comes from the document's totals,
  // to which lines showing a dash add nothing.
  const totalRow = [
    '',
    countOf(lines.length, 'line'),
    '',
    '',
    '',
    ...(money ? [`${title} value`, money(total)] : ['']),
  ];
  return section(`${title} (${lines.length})`, lines.length > 0 ? buildTableHtml(columns, lines, { totalRow }) : NONE);
}

/**
 * System and Variance are left out, since a matched line's variance is zero. With 120 matches the
 * heading and the note say 120 and the table ends at 50.
 */
function matchedSection(lines: readonly CountVarianceLine[]): string {
  const columns = [NUMBER, PRODUCT, { ...SKU, width: '14%' }, figure('Counted', (line) => line.countedLabel, '22%')];
  const more = `${lines.length} products matched the system figure; the first ${MATCHED_LIST_LIMIT} are listed.`;
  const table = buildTableHtml(columns, lines.slice(0, MATCHED_LIST_LIMIT));
  const body = (lines.length > MATCHED_LIST_LIMIT ? note(more) : '') + table;
  return section(`Matched (${lines.length})`, lines.length > 0 ? body : NONE);
}
