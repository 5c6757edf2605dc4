import { create } from 'zustand';
import {
  getPackingChecklistKey,
  isLineTicked,
  type PackingChecklist,
  type PackingPage,
  type PackingPageLine,
} from '@/lib/orders/packing/pages';
import type { OrderReportStatusKey } from '@/lib/orders/report/row';

// A phone shows the list and a page on two screens: both must find the same pages, and the same ticks.

export interface PackingFilters {
  period: string;
  institutionName: string | null;
  statuses: readonly OrderReportStatusKey[];
}

export const DEFAULT_PACKING_FILTERS: PackingFilters = { period: 'all', institutionName: null, statuses: ['packing'] };

interface PackingState {
  filtersByOutlet: Readonly<Record<string, PackingFilters>>;
  checklist: PackingChecklist;
}

export const usePackingStore = create<PackingState>(() => ({ filtersByOutlet: {}, checklist: {} }));

export const setPackingFilters = (storeId: string, filters: PackingFilters) =>
  usePackingStore.setState((state) => ({ filtersByOutlet: { ...state.filtersByOutlet, [storeId]: filters } }));

export function togglePackedChecklistItem(page: PackingPage, line: PackingPageLine): void {
  const key = getPackingChecklistKey(page.id, line.key);
  usePackingStore.setState(({ checklist }) => ({
    checklist: { ...checklist, [key]: isLineTicked(page, line, checklist) ? null : line.quantity },
  }));
}

export function clearTicks({ id }: PackingPage): void {
  const isOther = ([key]: [string, unknown]) => !key.startsWith(getPackingChecklistKey(id, ''));
  usePackingStore.setState(({ checklist }) => ({
    checklist: Object.fromEntries(Object.entries(checklist).filter(isOther)),
  }));
}
