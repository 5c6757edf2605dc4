/*
 * Decides what a list of suppliers shows. One test of whether an e-mail address is given serves
 * both the caption of a row and the e-mail chips, so the two can't disagree. The search and the
 * chip filter ask only for the field they read and return the same kind of rows, so they can be
 * chained in either order.
 */
import { textSearch } from '@/lib/values/fold';

// The suppliers that stock is received from, as a rolodex: nothing here moves any.

export interface SupplierItem {
  id: string;
  name: string;
  contactName: string;
  phone: string;
  /** "N/A" stands for none. */
  email: string;
}

export const SUPPLIERS_KPI_CHIPS = [
  { id: 'all', label: 'Suppliers' },
  { id: 'email', label: 'With email' },
  { id: 'no_email', label: 'No email' },
] as const;

export type SuppliersKpiChip = (typeof SUPPLIERS_KPI_CHIPS)[number]['id'];

export const SUPPLIERS_SEARCH_PLACEHOLDER = 'Search suppliers...';
export const SUPPLIERS_NEW_HREF = '/merchant/suppliers/new';
export const SUPPLIERS_EMPTY_COPY = 'No suppliers found.';
export const SUPPLIERS_SYNC_MESSAGE = 'Suppliers reflect local vendor records.';
export const SUPPLIERS_ROLODEX_HINT = 'Choosing a supplier here does not change stock.';

/**
 * Missing, blank and "N/A" all count as none. Spaces are trimmed for this test only: callers still
 * show the text as it was stored.
 */
export function hasSupplierEmail(email: string | null | undefined): boolean {
  const text = email?.trim();
  return Boolean(text) && text !== 'N/A';
}

export const supplierRowSubtitle = ({ email, contactName }: Pick<SupplierItem, 'email' | 'contactName'>): string =>
  hasSupplierEmail(email) ? email : contactName;

export const suppliersKpiChipLabel = (label: string, count: number): string => `${label} · ${count}`;

/** By name only. */
export function filterSuppliersBySearch<Item extends Pick<SupplierItem, 'name'>>(
  items: readonly Item[],
  search: string,
): readonly Item[] {
  // A blank search gives back the very array it was handed, not a copy.
  return search.trim() ? items.filter(({ name }) => textSearch(search)(name)) : items;
}

export function filterSuppliersByKpi<Item extends Pick<SupplierItem, 'email'>>(
  items: readonly Item[],
  chip: string,
): readonly Item[] {
  // An unknown chip filters nothing, just like "all".
  if (chip !== 'email' && chip !== 'no_email') return items;
  // For "no_email" the right side is false, so the rows that fail the e-mail test are the ones
  // kept.
  return items.filter(({ email }) => hasSupplierEmail(email) === (chip === 'email'));
}

/** What the form for a new supplier starts from. */
export const emptySupplierForm = () => ({
  name: '',
  contactName: '',
  email: '',
  phone: '',
  website: '',
  taxId: '',
  address: '',
  paymentTerms: '',
  notes: '',
  currency: 'GHS',
});

export type SupplierForm = ReturnType<typeof emptySupplierForm>;
