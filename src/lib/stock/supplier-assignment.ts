/*
 * Prepares suppliers for assigning many of them to outlets at once. Suppliers become rows that
 * hold their outlet IDs as a set, and the filter, the change count and the label all work on those
 * rows. Nothing is saved here: the count only tells what an action would change.
 */
import { phoneSearch } from '@/lib/customers/phone';
import { textSearch } from '@/lib/values/fold';
import { supplierContactLine } from './supplier-import/plan';

// Which outlets buy from which suppliers, many at once.

interface AssignableSupplier {
  id: string;
  name: string;
  is_active?: boolean | null;
  contact_name?: string | null;
  contact_phone?: string | null;
  contact_email?: string | null;
  assigned_stores?: readonly { id: string; name: string }[] | null;
}

export interface SupplierAssignRow {
  id: string;
  name: string;
  contact: string;
  phone?: string | null;
  storeIds: ReadonlySet<string>;
  storeNames: string[];
}

export type AssignmentMode = 'add' | 'remove';
export type AssignFilter = 'all' | 'missing' | 'assigned' | 'unassigned' | 'imported';

/**
 * Only an explicit false in is_active leaves a supplier out. Missing stores are read as none, so
 * that the row still appears as unassigned.
 */
export const toSupplierAssignRows = (suppliers: readonly AssignableSupplier[]): SupplierAssignRow[] =>
  suppliers
    .filter(({ is_active }) => is_active !== false)
    .map((supplier) => {
      const stores = supplier.assigned_stores ?? [];
      return {
        id: supplier.id,
        name: supplier.name,
        contact: supplierContactLine(supplier),
        phone: supplier.contact_phone,
        storeIds: new Set(stores.map(({ id }) => id)),
        storeNames: stores.map(({ name }) => name),
      };
    });

export function filterSupplierAssignRows(
  rows: readonly SupplierAssignRow[],
  by: { query: string; filter: AssignFilter; storeIds: readonly string[]; importedIds?: ReadonlySet<string> | null },
): SupplierAssignRow[] {
  const { filter, storeIds, importedIds } = by;
  // Both matchers are made once per call and then used for each row. The query may match either
  // the texts or the phone number.
  const [hasText, hasNumber] = [textSearch(by.query), phoneSearch(by.query)];
  // True for every row when no outlet is chosen, as `every` holds on an empty list. That is why
  // "missing" and "assigned" test the length themselves: without outlets the first keeps all rows
  // and the second none.
  const isOnAll = (row: SupplierAssignRow) => storeIds.every((id) => row.storeIds.has(id));
  const keeps: Record<AssignFilter, (row: SupplierAssignRow) => boolean> = {
    all: () => true,
    missing: (row) => storeIds.length === 0 || !isOnAll(row),
    assigned: (row) => storeIds.length > 0 && isOnAll(row),
    unassigned: (row) => row.storeIds.size === 0,
    imported: (row) => importedIds?.has(row.id) ?? false,
  };
  return rows.filter(
    (row) => (hasText(row.name) || hasText(row.contact) || hasNumber(row.phone)) && keeps[filter](row),
  );
}

/** How many pairs of a supplier and an outlet the action changes. */
export function countAssignmentChanges(
  rows: readonly SupplierAssignRow[],
  selectedIds: ReadonlySet<string>,
  storeIds: readonly string[],
  mode: AssignmentMode,
): number {
  // An add changes the pairs that don't exist yet, a remove those that do. Take outlets A and B,
  // one supplier on A and one on neither: adding changes 1 + 2 = 3 pairs, removing changes 1.
  const isChanged = (row: SupplierAssignRow, storeId: string) => row.storeIds.has(storeId) === (mode === 'remove');
  return rows
    .filter(({ id }) => selectedIds.has(id))
    .reduce((sum, row) => sum + storeIds.filter((storeId) => isChanged(row, storeId)).length, 0);
}

export function assignedOutletsLabel({ storeNames }: SupplierAssignRow): string {
  if (storeNames.length === 0) return 'Not on any outlet';
  // Five outlets read "A, B +3". With two or fewer this is zero or negative, and no suffix is
  // added.
  const rest = storeNames.length - 2;
  return storeNames.slice(0, 2).join(', ') + (rest > 0 ? ` +${rest}` : '');
}
