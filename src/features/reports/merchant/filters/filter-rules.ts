import { isValidStatementRange } from '@/lib/receivables/statement/period';

export interface ReportOutletOption {
  id: string;
  name: string;
}

/** Both are real days, and the first isn't after the last. */
export const isValidCustomDateRange = (from: string, to: string): boolean => isValidStatementRange({ from, to });

/** By name, the selected one first. */
export function filterOutletOptions<Outlet extends ReportOutletOption>(
  outlets: readonly Outlet[],
  search: string,
  selectedId: string | null = null,
): Outlet[] {
  const wanted = search.trim().toLocaleLowerCase();
  return outlets
    .filter(({ name }) => name.toLocaleLowerCase().includes(wanted))
    .sort((a, b) => Number(b.id === selectedId) - Number(a.id === selectedId) || a.name.localeCompare(b.name));
}
