/*
 * Opens the cash drawer on request, behind a permission, and tells the outcome in a toast. The
 * result also goes back to the caller, with a mark of its own for a refusal.
 */
import { useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import type { PrintResult } from '@/lib/printing/print-result';
import { messageOr } from '@/lib/values/error-message';
import { loadPrinterService } from './use-printer';

const FAILED = 'Could not open cash drawer';

/** Opening the drawer without a sale, for those who may. */
export function useOpenCashDrawerAction() {
  const { can, guard } = usePermission();
  const [busy, setBusy] = useState(false);

  const openDrawer = async (printerId?: string): Promise<PrintResult & { denied?: true }> => {
    // Checked before the busy mark is set and the service is loaded; a refusal shows no toast from
    // here.
    if (!guard('sales', 'open_drawer')) return { success: false, denied: true };
    setBusy(true);
    // Failing to load the service and failing to open the drawer end in the same result, so the
    // promise does not reject for either.
    const result = await loadPrinterService()
      .then((service) => service.openCashDrawer(printerId))
      .catch((error) => ({ success: false, error: messageOr(error, FAILED) }));
    setBusy(false);
    if (result.success) showSuccessToast('Cash drawer opened');
    else showWarningToast(result.error || FAILED);
    return result;
  };
  return { openDrawer, busy, canOpen: can('sales', 'open_drawer') };
}
