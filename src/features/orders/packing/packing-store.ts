import { create } from 'zustand';
import {
  isLineTicked,
  type PackingChecklist,
  type PackingPage,
  type PackingPageLine,
  withLineTicked,
  withoutTicksOf,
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
  usePackingStore.setState(({ checklist }) => ({
    checklist: withLineTicked(page, line, checklist, !isLineTicked(page, line, checklist)),
  }));
}

export function clearTicks(page: PackingPage): void {
  usePackingStore.setState(({ checklist }) => ({ checklist: withoutTicksOf(page, checklist) }));
}
