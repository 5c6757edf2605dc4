import { formatCurrency } from '@/lib/money';
import { formatSummedQuantity, roundBaseQuantity } from '@/lib/quantities/base';
import { formatP1CellValue, isMoneyKey, type ReportRow, reportFieldOf } from './cells';
import type { ReportColumn } from './columns';

/** What a report's rows come to, by their fields. The server adds up before it cuts a long answer. */
export type ReportTotals = Readonly<Record<string, number>>;

/** Amounts of one thing: their sum says nothing. */
const OF_ONE = new Set([
  'unit_cost_cents',
  'average_ticket_cents',
  'avg_order_cents',
  'moq_cents',
  'credit_elsewhere_cents',
]);

const COUNTS = new Set([
  'net_qty',
  'tx_count',
  'return_count',
  'visit_count',
  'on_hand',
  'order_count',
  'productive_count',
  'fulfilled_count',
  'ended_visits',
  'photo_count',
  'qty_ordered',
  'qty_received',
]);

const isAdded = (field: string) =>
  COUNTS.has(field) || field === 'unaged' || (field.endsWith('_cents') && !OF_ONE.has(field));

/** Takes the rows in portions, so that a long report needn't be added up in one go. */
export function tallyReport() {
  const totals: Record<string, number> = {};
  return {
    add(rows: readonly ReportRow[]): void {
      for (const row of rows) {
        for (const field in row) {
          const value = row[field];
          if (typeof value === 'number' && isAdded(field)) totals[field] = (totals[field] ?? 0) + value;
        }
      }
    },
    totals: (): ReportTotals =>
      Object.fromEntries(Object.entries(totals).map(([field, sum]) => [field, roundBaseQuantity(sum)])),
  };
}

/** What people open a report for, the first that it has. */
const MAIN_KEYS = [
  'net_merchandise',
  'estimated_cogs',
  'net_sales',
  'outstanding',
  'net',
  'estimated_cost_value',
  'estimated_value',
  'ordered_cost',
  'board_amount',
  'amount',
  'ended_visits',
  'visit_count',
  'qty',
  'photo_count',
];

export const mainColumnOf = (columns: readonly ReportColumn[]): ReportColumn | undefined =>
  MAIN_KEYS.flatMap((main) => columns.find(({ key }) => key === main) ?? [])[0];

/** The text of a column's total; null for a column that has none. */
export function reportTotalText(totals: ReportTotals, key: string, currency: string): string | null {
  if (key === 'basket' || key === 'average_ticket')
    return totals.visit_count ? formatP1CellValue(totals, 'basket', currency) : null;
  const total = totals[reportFieldOf(key)];
  if (total === undefined) return null;
  return isMoneyKey(key) ? formatCurrency(total, currency) : formatSummedQuantity(total);
}

/** The totals of a table's columns, the one that people came for first. */
export function reportFigures(columns: readonly ReportColumn[], totals: ReportTotals, currency: string) {
  const main = mainColumnOf(columns);
  return [...(main ? [main] : []), ...columns.filter((column) => column !== main)].flatMap(({ key, label }) => {
    const value = reportTotalText(totals, key, currency);
    return value === null ? [] : [{ key, label, value }];
  });
}
