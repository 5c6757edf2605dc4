import { wordOf } from '@/lib/values/words';

export const NO_CUSTOMER = 'Walk-in / unassigned';
const WALK_IN_NAMES = ['walk-in customer', 'walk-in / unassigned', 'walk-in', 'unknown customer'];

export interface TopCustomerRow {
  customerId: string | null;
  name: string;
  visits: number;
  netCents: number;
  /** Empty for somebody who only brought goods back. */
  lastAt: string;
  isDefault: boolean;
}

/** Of a sale's customer, where it has one. Some tills leave it out, and others name the outlet's customer for walk-ins. */
export const isWalkIn = (customer: { name?: unknown; is_default?: unknown } | undefined): boolean =>
  !customer || Boolean(customer.is_default) || WALK_IN_NAMES.includes(wordOf(customer.name));

export const isWalkInCustomerRow = (row: TopCustomerRow) =>
  !row.customerId || isWalkIn({ name: row.name, is_default: row.isDefault });

export const visibleTopCustomerRows = (rows: readonly TopCustomerRow[], includeWalkIn: boolean) =>
  rows.filter((row) => includeWalkIn || !isWalkInCustomerRow(row));
