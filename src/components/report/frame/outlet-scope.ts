/**
 * Works out which outlets a report covers, with null for all of them so that a full selection has
 * just one form. Toggling and labelling both go through the same test of membership.
 */
interface Outlet {
  id: string;
  name: string;
}

/** Null is every outlet. */
type Selection = readonly string[] | null;

export interface OutletScope {
  outlets: readonly Outlet[];
  selectedIds: Selection;
  detail?: string;
  /** Without it the scope is only shown. */
  onChange?: (selectedIds: Selection) => void;
}

export const isOutletSelected = (selection: Selection, id: string) => selection?.includes(id) ?? true;

/** One outlet always stays. */
export function toggleOutletSelection(outlets: readonly Outlet[], selection: Selection, outletId: string): Selection {
  // Keeps an id when exactly one holds: it was selected, or it is the one toggled. The result
  // follows the outlets' order.
  const next = outlets.map(({ id }) => id).filter((id) => isOutletSelected(selection, id) !== (id === outletId));
  if (next.length === 0) return selection;
  return next.length === outlets.length ? null : next;
}

/**
 * A single outlet goes by its name, even when it is the only one there is.
 */
export function outletScopeChipLabel({ outlets, selectedIds }: OutletScope): string {
  const selected = outlets.filter(({ id }) => isOutletSelected(selectedIds, id));
  if (selected.length <= 1) return selected[0]?.name || 'Outlets';
  return selected.length === outlets.length
    ? `All ${outlets.length} outlets`
    : `${selected.length} of ${outlets.length} outlets`;
}
