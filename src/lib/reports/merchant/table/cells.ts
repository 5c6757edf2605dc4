/*
 * Decides how one cell of a report reads, by the key of its column. The sets of keys say which are
 * money, percentages or counts, and formatP1CellValue turns a row and a key into text by them.
 * reportCellText lays channel names and written days over that for the screen, while
 * reportFileCell gives bare figures for a file. A money key may differ from the name of its field,
 * so the map of money fields links the two.
 */
import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import { csvMoney } from '@/lib/documents/csv';
import { formatDwellSeconds } from '@/lib/field/visit-map';
import { formatAverage, formatCurrency } from '@/lib/money';
import { averageCents } from '../../sales/totals';
import { reportChannelLabel } from '../labels';
import { escrowBoardReason, escrowBoardStatusLabel } from './escrow-board';

// What a report's table says of a row. The key of a column decides how its value reads.

export type ReportRow = Readonly<Record<string, unknown>>;

/** Columns of money, and the field that holds it in minor units. */
const MONEY_FIELDS = new Map([
  ['unaged', 'unaged'],
  ['ordered_cost', 'total_cost_cents'],
  ['board_amount', 'escrow_net_cents'],
  ...[
    'outstanding',
    'moq',
    'avg_order',
    'tax_vat',
    'tax_nhil',
    'tax_getfund',
    'net',
    'amount',
    'net_merchandise',
    'average_ticket',
    'estimated_value',
    'estimated_cost_value',
    'line_total',
    'net_sales',
    'discounts',
    'returns',
    'unit_cost',
    'cost',
    'received_cost',
    'estimated_cogs',
    'van_sale',
    'collected',
    'booked',
  ].map((key): [string, string] => [key, `${key}_cents`]),
]);

const PERCENT_KEYS = new Set([
  'realisation_pct',
  'sla_pct',
  'cost_coverage_pct',
  'strike_rate',
  'share_pct',
  'attendance_pct',
  'attendance_goal_pct',
  'visits_pct',
  'visits_goal_pct',
  'productive_pct',
  'productive_goal_pct',
]);

const COUNT_KEYS = new Set([
  'net_qty',
  'ticket_count',
  'tx_count',
  'return_count',
  'visit_count',
  'on_hand',
  'quantity_change',
  'order_count',
  'productive_count',
  'fulfilled_count',
  'ended_visits',
  'photo_count',
  'product_count',
  'qty',
  'qty_ordered',
  'qty_received',
  'avg_dwell_seconds',
  'cycle_hours',
  'days_of_cover',
]);

/**
 * Tried in this order, and the first field with a truthy value is shown. The last of each list is
 * also what is read when none has one.
 */
const FIRST_OF = {
  primary: [
    'customer_name',
    'institution_name',
    'category',
    'product',
    'name',
    'cashier_name',
    'agent_name',
    'batch_code',
    'status',
    'channel',
    'hour',
  ],
  secondary: ['store_name', 'product', 'reference', 'date'],
  meta: ['age_label', 'status', 'cycle_hours', 'visit_count', 'hold_reason'],
};

/**
 * Missing, null and unreadable values all become 0: "abc" gives NaN and so 0. Whoever must tell
 * unknown from zero has to check before calling.
 */
const numberOf = (value: unknown): number => {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? number : 0;
};
const textOf = (value: unknown): string => String(value ?? '');

export const isMoneyKey = (key: string): boolean => MONEY_FIELDS.has(key);

/** The field of a row that a column shows. */
export const reportFieldOf = (key: string): string => MONEY_FIELDS.get(key) ?? key;

/**
 * The basket is in none of the sets, because it is worked out from two fields and has none of its
 * own.
 */
export const isNumericReportKey = (key: string): boolean =>
  key === 'basket' || MONEY_FIELDS.has(key) || PERCENT_KEYS.has(key) || COUNT_KEYS.has(key);

/** Cents that a person may not see are in no row, and their column then says nothing. Few owe here and have credit there. */
export const hasReportColumn = (rows: readonly ReportRow[], key: string): boolean => {
  // credit_elsewhere reads as a sentence and so isn't a money key, which is why its field is named
  // here.
  const field = key === 'credit_elsewhere' ? 'credit_elsewhere_cents' : MONEY_FIELDS.get(key);
  // A key without a money field keeps its column, and so does a table without rows. One row that
  // has the field is enough, and null counts as having it.
  return field === undefined || rows.length === 0 || rows.some((row) => row[field] !== undefined);
};

export function formatP1CellValue(row: ReportRow, key: string, currency?: string | null): string {
  const money = (value: unknown) => formatCurrency(numberOf(value), currency);
  // Must come before the money lookup: unit_cost is a money key too, and a cost that isn't there
  // would read as an amount of 0.
  if (key === 'unit_cost' && row.cost_available !== true) return 'Missing';
  if (key === 'basket') return formatAverage(numberOf(row.net_merchandise_cents), numberOf(row.visit_count), currency);
  // The field holds an average already, so it is divided by 1.
  if (key === 'average_ticket' || key === 'avg_order') return formatAverage(numberOf(row[`${key}_cents`]), 1, currency);
  const field = MONEY_FIELDS.get(key);
  if (field) return money(row[field]);
  // An unknown rate is "n/a", while a real 0 reads "0%".
  if (PERCENT_KEYS.has(key)) return row[key] === undefined || row[key] === null ? 'n/a' : `${numberOf(row[key])}%`;
  switch (key) {
    case 'board_status':
      return escrowBoardStatusLabel(row);
    case 'board_reason':
      return escrowBoardReason(row);
    case 'aging_method':
      return textOf(row.aging_method_label || row.aging_method);
    case 'credit_elsewhere':
      return row.credit_elsewhere_cents ? `${money(row.credit_elsewhere_cents)} at ${textOf(row.credit_outlets)}` : '';
    case 'cost_available':
      return row.cost_available === true ? 'Yes' : 'Missing';
    case 'avg_dwell_seconds':
      // Null is passed on, since numberOf would turn an unknown stay into one of no length.
      return formatDwellSeconds(row[key] === undefined || row[key] === null ? null : numberOf(row[key]));
    case 'primary':
    case 'secondary':
    case 'meta':
      return firstOf(row, FIRST_OF[key]);
    // Without a label, or with an empty one, the field itself is shown, a 0 included.
    default:
      // Seven packets of a carton come with their words: "7 pkt".
      return textOf((COUNT_KEYS.has(key) && row[`${key}_label`]) || row[key]);
  }
}

/** As the organisation's own tables show it: a sales channel by its name, a day as "05 Mar 2024". */
export function reportCellText(row: ReportRow, key: string, currency?: string | null): string {
  if (key === 'channel') return reportChannelLabel(textOf(row.channel));
  return key === 'date' && row.date ? formatCalendarYmd(textOf(row.date)) : formatP1CellValue(row, key, currency);
}

/** For a spreadsheet: figures and days are bare, and a figure that isn't known is empty. */
export function reportFileCell(row: ReportRow, key: string): string | number {
  // Taken first, because reportCellText would write the day out in words.
  if (key === 'date') return textOf(row.date);
  // A stay is numeric, yet it goes into the file as the text that the screen shows.
  if (!isNumericReportKey(key) || key === 'avg_dwell_seconds') return reportCellText(row, key);
  if (key === 'basket') return csvMoney(averageCents(numberOf(row.net_merchandise_cents), numberOf(row.visit_count)));
  const value = row[reportFieldOf(key)];
  // Checked before numberOf, which would write 0 for a figure that nobody knows.
  if (value === undefined || value === null) return '';
  return isMoneyKey(key) ? csvMoney(numberOf(value)) : numberOf(value);
}

/**
 * With {hour: 0} no primary field is truthy, so the last one, hour, is read and shows "0" where a
 * plain search would leave the cell blank.
 */
const firstOf = (row: ReportRow, fields: readonly string[]): string =>
  textOf(row[fields.find((field) => row[field]) ?? fields.at(-1) ?? '']);
