import { confirmCatalogChange } from '@/components/organisation/confirm-catalog-change';
import { confirm } from '@/components/overlays/alerts';
import { normalizeOutletDisplayName } from '@/lib/organisation/outlet-form';
import { isGhanaOutletForm } from '@/lib/tax';
import {
  FiscalPendingDisableError,
  type OutletSaveInput,
  saveOutletConfiguration,
} from '@/services/organisation/outlets';

/** What stops a save before anything is asked or sent. */
export function outletSaveFault({ after: { form } }: OutletSaveInput, canUpdateSettings: boolean): string | null {
  const named = normalizeOutletDisplayName(form.displayName);
  if (!named.ok) return named.error;
  if (form.storeTypeScope === 'open_market' && !form.openMarketId) return 'Select an open market for this outlet.';
  if (isGhanaOutletForm(form) && !canUpdateSettings) return 'You need settings:update to change Ghana EVAT.';
  return null;
}

/** False when the person thought better of it. */
export async function saveWithQuestions(input: OutletSaveInput): Promise<boolean> {
  const { merchantId, before, after } = input;
  const { catalogId } = after.form;
  if (catalogId && catalogId !== before.form.catalogId) {
    if (!(await confirmCatalogChange(merchantId, before.storeId, catalogId))) return false;
  }
  try {
    await saveOutletConfiguration(input);
  } catch (error) {
    if (!(error instanceof FiscalPendingDisableError)) throw error;
    const isSure = await confirm(
      'Pending EVAT documents',
      `${error.pending ?? 'Some'} fiscal events are still pending or failed. Disable EVAT anyway?`,
      { cancelText: 'Keep on', confirmText: 'Disable anyway', destructive: true },
    );
    if (!isSure) return false;
    await saveOutletConfiguration({ ...input, confirmFiscalDisable: true });
  }
  return true;
}
