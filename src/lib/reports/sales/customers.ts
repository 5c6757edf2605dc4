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

export const isWalkInCustomerRow = (row: TopCustomerRow) =>
  !row.customerId || row.isDefault || WALK_IN_NAMES.includes(wordOf(row.name));

export const visibleTopCustomerRows = (rows: readonly TopCustomerRow[], includeWalkIn: boolean) =>
  rows.filter((row) => includeWalkIn || !isWalkInCustomerRow(row));
