/*
 * Supplies a supplier list page with its bulk actions and with the sheet that is open, if there is
 * one. The page places both; the hook keeps which sheet is open and decides by rights which
 * actions appear. An import can lead straight into assigning the suppliers it brought in.
 */
import { type ReactNode, useState } from 'react';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import type { PageHeaderAction } from '@/components/report';
import type { MerchantSupplier } from '@/services/catalog/business-api-service';
import { AssignSuppliersSheet } from './AssignSuppliersSheet';
import { SupplierImportSheet } from './SupplierImportSheet';

/**
 * One value for both sheets, so they can't be open together. For assigning, null ids mean it was
 * started from the page and not after an import.
 */
type OpenSheet = { kind: 'import' } | { kind: 'assign'; importedIds: ReadonlySet<string> | null };

/** What is done to many suppliers at once, for each page that lists them. */
export function useManySuppliers(
  merchantId: string,
  suppliers: readonly MerchantSupplier[] = [],
  onChanged: () => void,
): { actions: PageHeaderAction[]; sheet: ReactNode } {
  const { can } = useMerchantRights();
  // Assigning needs the right to settings, importing the one to the warehouse, so a user may have
  // either without the other.
  const mayAssign = can('settings', 'update');
  const [open, setOpen] = useState<OpenSheet | null>(null);
  const close = () => setOpen(null);
  const actions: PageHeaderAction[] = [];
  if (can('warehouse', 'update')) {
    actions.push({
      key: 'import',
      label: 'Import from a file',
      icon: 'cloud-upload-outline',
      onPress: () => setOpen({ kind: 'import' }),
    });
  }
  // With no suppliers there is nothing to assign, while importing stays on offer for an empty
  // list.
  if (mayAssign && suppliers.length > 0) {
    actions.push({
      key: 'assign',
      label: 'Assign to outlets',
      icon: 'git-network-outline',
      onPress: () => setOpen({ kind: 'assign', importedIds: null }),
    });
  }
  const sheet =
    open?.kind === 'import' ? (
      <SupplierImportSheet
        merchantId={merchantId}
        onClose={close}
        onImported={onChanged}
        onAssign={
          mayAssign
            ? (importedIds) => {
                // This path replaces the import sheet without its close handler, which would
                // otherwise have reported the import, so the reload is asked for here.
                onChanged();
                setOpen({ kind: 'assign', importedIds });
              }
            : undefined
        }
      />
    ) : open?.kind === 'assign' ? (
      <AssignSuppliersSheet
        merchantId={merchantId}
        suppliers={suppliers}
        importedIds={open.importedIds}
        onClose={close}
        onChanged={onChanged}
      />
    ) : null;
  return { actions, sheet };
}
