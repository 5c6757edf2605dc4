/*
 * Keeps a merchant's suppliers: listing, creating, changing and deleting them, importing them from
 * rows, and assigning them to stores. An import has two calls, one that answers with a plan for
 * the rows and one that carries it out. The second takes the rows again along with the chosen
 * lines, as nothing is held here between the two.
 */
import type { AssignmentMode } from '@/lib/stock/supplier-assignment';
import type { SupplierImportRow } from '@/lib/stock/supplier-import/columns';
import type { SupplierImportPlanEntry, SupplierImportResult } from '@/lib/stock/supplier-import/plan';
import type { Changes } from '@/lib/values/changes';
import { apiClient } from '@/services/api';
import type { StoreRef } from './catalogs';
import { merchantPath } from './paths';

/**
 * What a caller may give for a new supplier; only the name is required. The update takes these
 * fields too.
 */
export interface SupplierFields {
  name: string;
  contact_name?: string | null;
  contact_phone?: string | null;
  contact_email?: string | null;
  address?: string | null;
  description?: string | null;
}

/**
 * The server's view of a supplier. `assigned_stores` is no part of `SupplierFields`, so it isn't
 * changed by saving the supplier but through `changeSupplierAssignments`.
 */
export interface MerchantSupplier extends SupplierFields {
  id: string;
  is_active: boolean;
  assigned_stores: StoreRef[];
}

export const listMerchantSuppliers = (merchantId: string): Promise<MerchantSupplier[]> =>
  apiClient.get(merchantPath(merchantId, 'suppliers'));

export const createMerchantSupplier = (merchantId: string, supplier: SupplierFields): Promise<MerchantSupplier> =>
  apiClient.post(merchantPath(merchantId, 'suppliers'), supplier);

/**
 * Takes `is_active` besides the plain fields, which creating doesn't, so a supplier is switched on
 * or off here and keeps its id.
 */
export const updateMerchantSupplier = (
  merchantId: string,
  supplierId: string,
  changes: Changes<SupplierFields & { is_active: boolean }>,
): Promise<MerchantSupplier> => apiClient.patch(merchantPath(merchantId, 'suppliers', supplierId), changes);

/** What would become of each row of a file: one entry a row, in their order. */
export const planMerchantSupplierImport = (
  merchantId: string,
  rows: readonly SupplierImportRow[],
): Promise<{ entries: SupplierImportPlanEntry[] }> =>
  apiClient.post(merchantPath(merchantId, 'suppliers', 'import', 'plan'), { rows });

/** With the same `import_id` a repeat makes no second supplier. */
export const importMerchantSuppliers = (
  merchantId: string,
  file: { import_id: string; rows: readonly SupplierImportRow[]; include_lines: readonly number[] },
): Promise<SupplierImportResult> => apiClient.post(merchantPath(merchantId, 'suppliers', 'import'), file);

/** Leaves every pair that isn't named as it is. */
export const changeSupplierAssignments = (
  merchantId: string,
  change: { mode: AssignmentMode; supplier_ids: readonly string[]; store_ids: readonly string[] },
): Promise<{ changed_count: number }> => apiClient.post(merchantPath(merchantId, 'suppliers', 'assignments'), change);

/**
 * Answers with nothing, so a caller that shows the list has to drop the supplier itself or ask for
 * the list again.
 */
export const deleteMerchantSupplier = (merchantId: string, supplierId: string): Promise<void> =>
  apiClient.delete(merchantPath(merchantId, 'suppliers', supplierId));
