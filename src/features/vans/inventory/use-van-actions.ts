import { router } from 'expo-router';
import { type ReactNode, useState } from 'react';
import { useVanUnsettledPrompt } from '@/components/field/use-van-unsettled-prompt';
import type { VanHolder } from '@/components/field/VanSettleSheet';
import { showAlert, showError } from '@/components/overlays/alerts';
import { fieldStockTransferHref } from '@/lib/field/field-selling';
import { vanInventoryRosterCard } from '@/lib/field/van-inventory';
import { ApiError } from '@/services/api';
import { getFloorLocationId } from '@/services/stock/places';
import {
  deleteFieldStock,
  isFieldStockConfirmError,
  unassignFieldStock,
  type VanInventoryRow,
} from '@/services/stock/vans';

export interface VanActions {
  /** The row whose action runs. */
  busyId: string | null;
  transfer(row: VanInventoryRow, kind: 'stock-up' | 'return'): void;
  openAssign(row: VanInventoryRow): void;
  unassign(row: VanInventoryRow): void;
  /** True when nothing is left to confirm. */
  remove(row: VanInventoryRow): Promise<boolean>;
  /** For the screen to draw. */
  sheet: ReactNode;
}

const errMessage = (error: unknown): string => (error instanceof ApiError ? error.message : 'Request failed.');

interface VanChange {
  onDone(): void;
  /** True when the person was asked to settle the van first. */
  onUnsettled?(error: unknown): boolean;
}

/** Runs a change. Where the server asks first, the same change is repeated with the person's yes. */
export async function changeVan(
  change: (isConfirmed: boolean) => Promise<unknown>,
  then: VanChange,
  isConfirmed = false,
): Promise<void> {
  try {
    await change(isConfirmed);
  } catch (error) {
    if (then.onUnsettled?.(error)) return;
    if (!isFieldStockConfirmError(error)) return showError('Van Inventory', errMessage(error));
    return showAlert('Van Inventory is in use', errMessage(error), [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Continue', onPress: () => void changeVan(change, then, true) },
    ]);
  }
  then.onDone();
}

export const holderOf = ({ assigned_user_id: userId, assignee_name: name }: VanInventoryRow): VanHolder => ({
  userId: userId ?? '',
  displayName: name ?? 'The sales rep',
});

interface VanScreen {
  storeId: string | null;
  canManage: boolean;
  reload(): void;
  openAssign(row: VanInventoryRow): void;
}

export function useVanActions({ storeId, canManage, reload, openAssign }: VanScreen): VanActions {
  const [busyId, setBusyId] = useState<string | null>(null);
  const unsettled = useVanUnsettledPrompt(storeId, reload, 'You can now reassign or unassign the van.');
  const onRow = (row: VanInventoryRow, work: () => Promise<unknown>) => {
    setBusyId(row.id);
    return work().finally(() => setBusyId(null));
  };

  const openTransfer = async (row: VanInventoryRow, kind: 'stock-up' | 'return') => {
    if (!storeId) return;
    try {
      const floorLocationId = await getFloorLocationId(storeId);
      router.push(fieldStockTransferHref({ kind, fieldStockLocationId: row.id, floorLocationId }));
    } catch (error) {
      const fallback = 'Could not open Transfer. Sync the outlet if floor stock is missing.';
      showError('Transfer', error instanceof Error ? error.message : fallback);
    }
  };

  const unassign = async (row: VanInventoryRow) => {
    if (!storeId) return;
    const change = (confirm_in_use: boolean) =>
      onRow(row, () => unassignFieldStock(storeId, row.id, { confirm_in_use }));
    const onUnsettled = (error: unknown) => unsettled.prompt(error, holderOf(row), 'Could not unassign the van');
    await changeVan(change, { onDone: reload, onUnsettled });
  };

  const remove = async (row: VanInventoryRow) => {
    if (!storeId || !canManage || !vanInventoryRosterCard(row).canDelete) return true;
    try {
      await onRow(row, () => deleteFieldStock(storeId, row.id));
    } catch (error) {
      showError('Van Inventory', error instanceof ApiError ? error.message : 'Could not delete.');
      return false;
    }
    reload();
    return true;
  };

  return {
    busyId,
    transfer: (row, kind) => void onRow(row, () => openTransfer(row, kind)),
    openAssign,
    unassign: (row) => void unassign(row),
    remove,
    sheet: unsettled.sheet,
  };
}
