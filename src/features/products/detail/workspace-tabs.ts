/*
 * Decides which tabs of a product's page a viewer gets and which of them is open. The requested
 * tab is looked up among the visible ones, so the filter has to run first.
 */
import { routeText } from '@/lib/catalog/product-context';
import type { ProductWorkspaceSections } from '@/lib/catalog/product-permissions';

export const WORKSPACE_TABS = [
  { key: 'details', label: 'Details' },
  { key: 'stock', label: 'Stock' },
  { key: 'units', label: 'Units & selling' },
  { key: 'prices', label: 'Prices & discounts' },
  { key: 'availability', label: 'Availability' },
  { key: 'images', label: 'Images' },
] as const;

export type WorkspaceTab = (typeof WORKSPACE_TABS)[number];

export const DEFAULT_WORKSPACE_TAB = 'details';

export function visibleWorkspaceTabs(view: {
  sections: ProductWorkspaceSections;
  salesRepCatalogView: boolean;
}): WorkspaceTab[] {
  // Stock depends on the sections alone, even for a sales rep; the rep's view loses just
  // availability and images.
  return WORKSPACE_TABS.filter(({ key }) => {
    if (key === 'stock') return view.sections.showOutletStock || view.sections.isCatalog;
    return !view.salesRepCatalogView || (key !== 'availability' && key !== 'images');
  });
}

/**
 * A hidden or unknown key falls back to details, which the filter above never removes.
 */
export const resolveWorkspaceTab = (asked: unknown, tabs: readonly WorkspaceTab[]): WorkspaceTab['key'] =>
  tabs.find(({ key }) => key === routeText(asked).toLowerCase())?.key ?? DEFAULT_WORKSPACE_TAB;

/**
 * Either condition is enough by itself.
 */
export const isSalesRepCatalogReadOnly = (who: { memberRole: string | null; workspaceMode: string }): boolean =>
  who.memberRole === 'agent' || who.workspaceMode === 'field';
