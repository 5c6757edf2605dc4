/*
 * Narrows outlets to those whose name matches a search and sorts the result, which is a new array,
 * so the caller's list keeps its order.
 */
import { textSearch } from '@/lib/values/fold';

export interface OutletOption {
  id: string;
  name: string;
}

/** By name, the selected one first. */
export function filterOutletOptions<Outlet extends OutletOption>(
  outlets: readonly Outlet[],
  search: string,
  selectedId: string | null = null,
): Outlet[] {
  return outlets
    .filter(({ name }) => textSearch(search)(name))
    .sort((a, b) => Number(b.id === selectedId) - Number(a.id === selectedId) || a.name.localeCompare(b.name));
}
