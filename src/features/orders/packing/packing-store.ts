import { create } from 'zustand';
import type { SupplyDraft } from '@/components/orders/OrderLines';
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
  /** What is typed as not supplied, by the id of the line. It lasts as long as the ticks beside it. */
  drafts: Readonly<Record<string, SupplyDraft>>;
}

export const usePackingStore = create<PackingState>(() => ({ filtersByOutlet: {}, checklist: {}, drafts: {} }));

export const setPackingFilters = (storeId: string, filters: PackingFilters) =>
  usePackingStore.setState((state) => ({ filtersByOutlet: { ...state.filtersByOutlet, [storeId]: filters } }));

export function togglePackedChecklistItem(page: PackingPage, line: PackingPageLine): void {
  usePackingStore.setState(({ checklist }) => ({
    checklist: withLineTicked(page, line, checklist, !isLineTicked(page, line, checklist)),
  }));
}

export const draftSupply = (itemId: string, draft: SupplyDraft) =>
  usePackingStore.setState(({ drafts }) => ({ drafts: { ...drafts, [itemId]: draft } }));

/** Once its parcel is packed. */
export function forgetPage(page: PackingPage): void {
  const packed = new Set(page.orders.flatMap(({ items }) => items.map(({ id }) => id)));
  usePackingStore.setState(({ checklist, drafts }) => ({
    checklist: withoutTicksOf(page, checklist),
    drafts: Object.fromEntries(Object.entries(drafts).filter(([itemId]) => !packed.has(itemId))),
  }));
}
