/*
 * Lays out the goods of a receipt: the quantity, unit and price of an item, and the notes indented
 * beneath it. formatItemsTable joins the lines for a whole sale, while the smaller helpers are
 * exported for templates that arrange an item in their own way. Notes may be empty values, which
 * paper.lines leaves out.
 */
import { readRecord } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';
import { receiptLineRemarks } from '../figures';
import type { ReceiptLineItem } from '../receipt-data';
import { type MaybeLine, type Paper, printable, truncate } from './paper';

/**
 * At most three decimals, without trailing zeros: 0.0416667 becomes 0.042 and 2.500 becomes 2.5.
 * NaN and infinity print as 0.
 */
export const formatQuantityValue = (quantity: number): string =>
  Number.isFinite(quantity) ? String(Number(quantity.toFixed(3))) : '0';

export const getDisplayQuantity = (item: ReceiptLineItem): string =>
  formatQuantityValue(item.selected_quantity ?? item.quantity);

export function getUnitDescriptor(item: ReceiptLineItem): string | null {
  const label = item.selected_uom_abbreviation ?? item.selected_uom_name;
  const factor = item.conversion_factor ?? 1;
  if (!label) return null;
  // Of a stock unit that was broken down: 0.042 of it says nothing to a customer.
  return factor <= 1 ? label : `${label} (${formatQuantityValue(factor)} base units)`;
}

/**
 * Says something only for a named unit with a factor above 1: two packs of 12 with a base quantity
 * of 24 give "Base qty: 24". Otherwise the result is an empty value, not a line.
 */
export function baseQuantityNote(item: ReceiptLineItem): MaybeLine {
  const isPack = (item.selected_uom_abbreviation || item.selected_uom_name) && (item.conversion_factor ?? 1) > 1;
  return isPack && `Base qty: ${formatQuantityValue(item.base_quantity ?? item.quantity)}`;
}

export const lineRemarks = (item: ReceiptLineItem): string[] =>
  receiptLineRemarks(item).map(([label, quantity]) => `${label}: ${formatQuantityValue(quantity)}`);

export const indented = (...texts: MaybeLine[]): MaybeLine[] => texts.map((text) => text && `  ${text}`);

export const itemNotes = (item: ReceiptLineItem): MaybeLine[] =>
  indented(getUnitDescriptor(item), baseQuantityNote(item), ...lineRemarks(item));

/** One line, and one more for a number at the end that tells the article from others of its name. */
function cutName({ printableWidth, lines }: Paper, name: string, metadata: unknown): string {
  const number = trimmedText(readRecord(metadata)?.sku);
  // The number is split off only if the name is too long and really ends with it, after a blank.
  if (!number || name.length <= printableWidth || !name.endsWith(` ${number}`))
    return lines(truncate(name, printableWidth));
  // The blank goes with the number. At 30 printable columns, a name of 40 characters ending in "
  // 4711" loses 5, and the remaining 35 are cut to 28 and two dots.
  return lines(truncate(name.slice(0, -number.length - 1), printableWidth), ...indented(number));
}

function itemLine(paper: Paper, item: ReceiptLineItem): string {
  // Cleaned before it is measured, since `printable` can change the length.
  const name = printable(item.product_name);
  const count = `${getDisplayQuantity(item)} x ${paper.money(item.unit_price_cents)}`;
  const amount = paper.money(item.subtotal_cents);
  // The amount ends where the totals do: some printers lose what lies beyond.
  const room = paper.printableWidth - count.length - amount.length - 1;
  // Strictly less, so that a blank stays between name and count. With 30 columns, a count of 11
  // and an amount of 8, room is 10: a name of 9 fits, one of 10 gets its own line.
  if (name.length < room) return paper.lines(`${name.padEnd(room)}${count} ${amount}`);
  return cutName(paper, name, item.metadata) + paper.totalLine(count, amount);
}

export const formatItemsTable = (paper: Paper, items: readonly ReceiptLineItem[]): string =>
  items.map((item) => itemLine(paper, item) + paper.lines(...itemNotes(item))).join('');
