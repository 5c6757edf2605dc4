/*
 * Groups items by their status label and puts the groups in the order of a fixed ranking, so that
 * failures stand first. One result is a list of totals for each label; the other is a flat list in
 * which a header precedes the rows of its group. Rows are sorted by the text of their key, so a
 * caller chooses their order through the key, and newestFirstKey builds one for sorting by time.
 */
import { compareText } from '@/lib/text/compare-text';
import { groupBy } from '@/lib/values/group-by';

// Money that follows payments through states, by what needs somebody first.

const ORDER = [
  ['Failed'],
  ['Needs review'],
  ['Disputed'],
  ['Held back'],
  ['Status unknown'],
  ['Held', 'Ready'],
  ['Processing'],
  ['Queued'],
  ['Paid in'],
  ['Paid'],
  ['Paid out'],
  ['Reversed'],
];

export interface StatusTotal {
  label: string;
  cents: number;
  count: number;
}

export type GroupedEntry<Item> =
  | { type: 'header'; key: string; title: string; count: number; sumCents: number }
  | { type: 'row'; key: string; item: Item };

const labelOf = (status: string) => status.trim() || 'Unknown';

/**
 * The exact match must come first: "Paid out" also contains "paid", and by containment alone it
 * would get rank 9 instead of 10. Containment then places longer labels, such as "Payout failed"
 * at rank 0. Labels that match nothing share the rank after the last.
 */
function rankOf(label: string): number {
  const exact = ORDER.findIndex((labels) => labels.includes(label));
  if (exact >= 0) return exact;
  const text = label.toLowerCase();
  const near = ORDER.findIndex((labels) => labels.some((known) => text.includes(known.toLowerCase())));
  return near < 0 ? ORDER.length : near;
}

/** By label, in the order of urgency; labels of one rank as they first came. */
const grouped = <Item>(items: readonly Item[], statusOf: (item: Item) => string): [string, Item[]][] =>
  [...groupBy(items, (item) => labelOf(statusOf(item)))].sort(([a], [b]) => rankOf(a) - rankOf(b));

export const aggregateByStatus = <Item>(
  items: readonly Item[],
  statusOf: (item: Item) => string,
  centsOf: (item: Item) => number,
): StatusTotal[] =>
  grouped(items, statusOf).map(([label, group]) => ({
    label,
    cents: group.reduce((sum, item) => sum + centsOf(item), 0),
    count: group.length,
  }));

/**
 * The greatest number of milliseconds a JavaScript Date can hold. Subtracting a time from it makes
 * later times smaller, and padding to 16 digits lets text order agree with number order for dates
 * from 1970 on. An unreadable date counts as 1970 and sorts behind later ones.
 */
const LAST_INSTANT = 8.64e15;

/** Sorts the rows of a group by their time, the newest first. */
export const newestFirstKey = (iso: string, key: string): string =>
  `${String(LAST_INSTANT - (Date.parse(iso) || 0)).padStart(16, '0')} ${key}`;

export const groupItemsByStatus = <Item>(
  items: readonly Item[],
  statusOf: (item: Item) => string,
  keyOf: (item: Item) => string,
  centsOf: (item: Item) => number,
): GroupedEntry<Item>[] =>
  grouped(items, statusOf).flatMap(([title, group]) => {
    const sumCents = group.reduce((sum, item) => sum + centsOf(item), 0);
    // A new array, so the sort below leaves the grouped items in their own order.
    const rows = group.map((item) => ({ type: 'row' as const, key: keyOf(item), item }));
    return [
      { type: 'header' as const, key: `header:${title}`, title, count: group.length, sumCents },
      ...rows.sort((a, b) => compareText(a.key, b.key)),
    ];
  });
