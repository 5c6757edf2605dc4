/*
 * Renders a day close as an HTML page and as plain text for a narrow slip. Both take their rows
 * from `figuresOf`, so a figure added there reaches both; `dayCloseCounts` uses the same rows for
 * their notes alone. Amounts are formatted by the functions the caller passes in, and nothing is
 * summed here.
 */
import { PAPER_CONFIG } from '@/constants/printing';
import { buildTableHtml, escapeHtml, wrapReportHtml } from '@/lib/documents/report-page';
import { createPaper, printable } from '@/lib/receipts/slip/paper';
import { formatTenderMethod } from '../sale-rules';
import type { DayCloseTotals, TenderTotal } from './totals';
import { dayCloseNotes } from './wording';

export interface DayClosePrint {
  storeName: string;
  totals: DayCloseTotals;
  /** Without it the figure stays empty. */
  cashExpectedCents?: number | null;
  /** Refunds that never were in a drawer. */
  broughtCents?: number;
  /** That this device lacks sales of the period. */
  olderSales?: string | null;
  money: (cents: number) => string;
  average: (cents: number, count: number) => string;
}

/**
 * One date, or a first and last that are equal, gives a single date. No dates give empty text,
 * which the page's subtitle leaves out.
 */
export function dayCloseDateLabel(dates: readonly string[]): string {
  const [first = '', last = ''] = [dates[0], dates.at(-1)];
  return first === last ? first : `${first} – ${last}`;
}

/**
 * Rows of label, value and an optional note, in the order in which page and slip show them. An
 * expected cash of zero is printed as an amount; only null and undefined leave the value empty.
 */
function figuresOf(print: DayClosePrint): (readonly [string, string, note?: string])[] {
  const { totals, cashExpectedCents, broughtCents = 0, money, average } = print;
  const says = dayCloseNotes(totals, money);
  return [
    ['Gross', money(totals.grossCents), says.gross],
    ['Discounts', money(totals.discountCents), says.discounts],
    ['Returns', money(totals.returnCents), says.returns],
    ['Net', money(totals.netCents), says.net],
    ['Tax', money(totals.taxCents), says.tax],
    ['Tickets', String(totals.txCount)],
    ['Basket', average(totals.netCents, totals.txCount)],
    ['Credit extended', money(totals.creditExtendedCents), says.creditExtended],
    ['Cash expected', cashExpectedCents == null ? '' : money(cashExpectedCents), says.cashExpected],
    ...(broughtCents > 0 ? [['Paid back from elsewhere', money(broughtCents), says.broughtBack] as const] : []),
  ];
}

/** Stands under the rows of the file, whose columns say none of it. */
export function dayCloseCounts(print: DayClosePrint): string {
  // Received has a note but no figure of its own, so it joins here with an empty value, which the
  // next step skips.
  const received = ['Received', '', dayCloseNotes(print.totals, print.money).received] as const;
  // Takes a final full stop off the note and puts one back, so a sentence ends in exactly one
  // whether the note had it or not. Rows without a note yield an empty list and vanish.
  return [...figuresOf(print), received]
    .flatMap(([label, , note]) => (note ? `${label}: ${note.replace(/\.$/, '')}.` : []))
    .join(' ');
}

const CARD_STYLES = `<style>
.figures { display: flex; flex-wrap: wrap; gap: 10px; margin: 12px 0 20px; }
.figure { flex: 1 1 30%; min-width: 38mm; padding: 10px 12px; border: 1px solid #cbd5e1; border-radius: 6px; break-inside: avoid; }
.figure-label { font-size: 9px; letter-spacing: 0.05em; text-transform: uppercase; color: #64748b; }
.figure-note { margin-top: 2px; font-size: 9px; color: #64748b; }
.figure-value { margin-top: 4px; font-size: 16px; font-weight: 700; font-variant-numeric: tabular-nums; }
</style>`;

export function buildDayCloseHtml(print: DayClosePrint & { title: string }): string {
  const { title, storeName, totals, money, olderSales } = print;
  const subtitle = [storeName, dayCloseDateLabel(totals.businessDates), totals.timezone].filter(Boolean).join(' · ');
  // The cards are put into the page as markup, so label, value and note must each be escaped here.
  const cards = figuresOf(print).map(
    ([label, value, note = '']) =>
      `<div class="figure"><div class="figure-label">${escapeHtml(label)}</div><div class="figure-value">${escapeHtml(value)}</div><div class="figure-note">${escapeHtml(note)}</div></div>`,
  );
  const tenders = buildTableHtml<TenderTotal>(
    [
      { header: 'Tender', value: (tender) => formatTenderMethod(tender.method) },
      { header: 'Amount', align: 'right', value: (tender) => money(tender.cents) },
      { header: 'Tickets', align: 'right', value: (tender) => tender.count },
    ],
    totals.tender,
    { emptyText: 'No tender for this day' },
  );
  const missing = olderSales ? `<p><strong>${escapeHtml(olderSales)}</strong></p>` : '';
  const body = `${CARD_STYLES}${missing}<div class="figures">${cards.join('')}</div><h2>Tender split</h2>${tenders}`;
  return wrapReportHtml(title, subtitle, body);
}

const RULE = '-'.repeat(24);
const NOTES = ['Gross: before tax and returns', 'Net: with tax, less returns', 'Tax: less that of returns'];
const WIDTH = PAPER_CONFIG['58mm'].charactersPerLine;

type Figure = readonly [label: string, value: string];

/** One column for all amounts of a slip. Large ones move it to the left, and stand under a label that reaches into it. */
function columnFor(figures: readonly Figure[]) {
  // The longest value sets the column, at most 18. On a paper of 32 characters, a longest value of
  // 10 leaves room for 22, so the column is 18; one of 16 moves it to 16. Lengths are taken after
  // `printable`.
  const start = Math.min(18, WIDTH - Math.max(...figures.map(([, value]) => printable(value).length)));
  // The label must be shorter than the column, which leaves at least one space before the amount.
  // 'Paid back from elsewhere' has 24 characters, so its amount always goes on a second line.
  return ([label, value]: Figure): string[] =>
    label.length < start ? [label.padEnd(start) + value] : [label, ' '.repeat(start) + value];
}

/** Plain text for a receipt printer, which would take a control character in a name for a command. */
export function buildDayCloseReceiptText(print: DayClosePrint): string {
  const { storeName, totals, money, olderSales } = print;
  // Drops the notes, which have no room on a slip. 'Credit ext.' has 11 characters instead of 15,
  // so it stays on one line with its amount down to a column of 12.
  const figures = figuresOf(print).map(([label, value]): Figure => [label.replace('extended', 'ext.'), value]);
  const tenders = totals.tender.map(({ method, cents }): Figure => [method, money(cents)]);
  // A list of none or one, so it can be spread below without another test.
  const missing: Figure[] = totals.notSuppliedCents > 0 ? [['Not supplied', money(totals.notSuppliedCents)]] : [];
  // All three groups must be measured together, or the amounts of one slip would start in
  // different columns.
  const inColumn = columnFor([...figures, ...tenders, ...missing]);
  return createPaper(WIDTH).lines(
    storeName,
    'DAY CLOSE',
    dayCloseDateLabel(totals.businessDates),
    totals.timezone,
    ...(olderSales ? [RULE, olderSales] : []),
    RULE,
    ...figures.flatMap(inColumn),
    RULE,
    ...NOTES,
    ...missing.flatMap(inColumn),
    RULE,
    'TENDER',
    ...(tenders.length > 0 ? tenders.flatMap(inColumn) : ['none']),
    RULE,
    'Powered by Vesk POS',
  );
}
