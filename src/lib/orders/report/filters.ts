/*
 * Narrows the rows of an order report by typed text, sale origin and facets, and lists the choices
 * a facet can offer. Rows must reach filterReportRows with their search text already folded, since
 * only the query is folded there. A facet turns a row into one string, and that string is at once
 * the option's value, its label and what a chosen filter is compared with. Changing a facet's
 * wording therefore also changes which rows an earlier choice matches.
 */
import { skuMatcher } from '@/lib/catalog/product-search';
import { phoneSearch } from '@/lib/customers/phone';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { barcodeMatcher } from '@/lib/intake/library';
import {
  matchesSaleOriginFilter,
  type SaleOriginFilter,
  saleOriginFilterLabel,
  saleOriginLabel,
} from '@/lib/sales/sale-origin';
import { fold } from '@/lib/values/fold';
import { groupBy } from '@/lib/values/group-by';
import { formatShortOrderReference } from '../order-texts';
import type { OrderReportRow } from './row';
import { customerNameOf, formatReportMethodLabel, salespersonOf } from './wording';

/**
 * Empty parts are dropped and the rest joined by one space, so a query can also match across the
 * end of one field and the start of the next.
 */
const searchedText = (row: OrderReportRow, timezone: string): string =>
  [
    row.id,
    formatShortOrderReference(row.id),
    row.customerName,
    row.customerPhone,
    row.institutionName,
    row.departmentName,
    row.cashierName,
    row.displayStatusLabel,
    row.moneyStatusLabel,
    saleOriginLabel(row.origin),
    saleOriginFilterLabel(row.origin),
    row.sourceLabel,
    row.paymentMethod,
    row.paymentStatus,
    row.escrowStatus,
    row.payoutStatus,
    row.escrowHoldReason,
    row.escrowDisputeReason,
    formatStoreDateTime(row.orderDate, timezone),
    ...row.items.map((item) => item.productName),
  ]
    .filter(Boolean)
    .join(' ');

/** Prepared once for each row, so that a typed letter only compares. */
export const searchTextOf = (row: OrderReportRow, timezone: string): string => fold(searchedText(row, timezone));

export type SearchableRow = OrderReportRow & { searchText: string };

interface Facet {
  title: string;
  of(row: OrderReportRow): string;
}

/**
 * `satisfies` checks each entry against Facet but keeps the literal keys, from which FacetKey is
 * made.
 */
export const FACETS = {
  money: { title: 'Status', of: (row) => row.moneyStatusLabel.trim() || 'Unpaid' },
  channels: { title: 'Source', of: (row) => (row.saleChannel.startsWith('marketplace') ? 'Online' : 'In-store') },
  payments: { title: 'Payment', of: (row) => formatReportMethodLabel(row.paymentMethod) },
  customers: { title: 'Customer', of: customerNameOf },
  institutions: { title: 'Institution', of: (row) => row.institutionName ?? 'N/A' },
  salespeople: { title: 'Salesperson', of: salespersonOf },
} satisfies Record<string, Facet>;

export type FacetKey = keyof typeof FACETS;

/** An empty list narrows nothing. */
export type ReportFilters = { origin: SaleOriginFilter; statuses: readonly string[] } & {
  [Key in FacetKey]?: readonly string[];
};

export function filterReportRows<Row extends SearchableRow>(
  rows: readonly Row[],
  filters: ReportFilters,
  facets: readonly FacetKey[],
  search: string,
): Row[] {
  // The short reference is written with a sign that the id hasn't.
  const query = fold(search).replace(/^#/, '');
  const hasNumber = phoneSearch(query);
  // Only whole: its digits hold nearly every short number, and many a receipt's.
  const isCode = barcodeMatcher(search);
  const isSku = skuMatcher(search.trim());
  const hasCode = ({ items }: Row) =>
    items.some(({ productBarcode, productSku }) => isCode(productBarcode) || isSku(productSku));
  // Facets without a chosen value drop out here, so with none left `every` passes each row. A
  // filter whose key isn't in `facets` has no effect.
  const narrowing = facets.filter((key) => filters[key]?.length);
  // An empty query matches every row, because any text includes ''. Values within one facet are
  // alternatives, while separate facets must all agree.
  return rows.filter(
    (row) =>
      (row.searchText.includes(query) || hasNumber(row.customerPhone) || hasCode(row)) &&
      matchesSaleOriginFilter(row.origin, filters.origin) &&
      narrowing.every((key) => filters[key]?.includes(FACETS[key].of(row))),
  );
}

export interface FilterOption {
  value: string;
  label: string;
  count?: number;
}

/** What is chosen stays on offer when no row has it any more, or it couldn't be taken off. */
export function facetOptions(
  rows: readonly OrderReportRow[],
  key: FacetKey,
  chosen: readonly string[] = [],
): FilterOption[] {
  // A chosen value that no row has gets a count of 0: two "Cash" rows with "Card" chosen give Card
  // 0, Cash 2.
  const groups = groupBy(rows, FACETS[key].of);
  return [...new Set([...groups.keys(), ...chosen])]
    .sort((a, b) => a.localeCompare(b))
    .map((value) => ({ value, label: value, count: groups.get(value)?.length ?? 0 }));
}

/**
 * Returns a new list and leaves the given one alone; taking a value off removes all its copies.
 */
export const toggled = <Value>(list: readonly Value[], value: Value): Value[] =>
  list.includes(value) ? list.filter((other) => other !== value) : [...list, value];
