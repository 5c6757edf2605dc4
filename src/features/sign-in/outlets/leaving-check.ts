/*
 * Answers whether the open outlet may be left for another. Its own unsent changes are sent first,
 * and any that stay behind stop the switch with an alert. If it had none, waiting changes of
 * others only raise a question.
 */
import { confirm, showAlert } from '@/components/overlays/alerts';
import { isOnline } from '@/lib/network';
import { outletLeftFor, sendChangesOf } from '@/services/session/outlet-entry';
import { syncService } from '@/services/sync/outbox';

/** Whether the open outlet may be left: what it sold has to reach the server while this device still belongs to it. */
export async function checkPendingSyncBeforeSwitch(
  targetId: string,
  { signal, onSending }: { signal?: AbortSignal; onSending?: () => void } = {},
): Promise<boolean> {
  const leaving = outletLeftFor(targetId);
  if (!leaving) return true;
  try {
    const { found, left } = await sendChangesOf(leaving, onSending);
    // The person may have called the switch off during the sending, so this answers no, without an
    // alert.
    if (signal?.aborted) return false;
    // With 3 found and 0 left the switch goes on unasked; with 3 found and 1 left the alert names
    // 1.
    if (found === 0) return await acceptsOtherChanges();
    if (left === 0) return true;
    showAlert(
      'Sync Required',
      (await isOnline())
        ? `${left} change(s) from the current store still need to sync. Stay on this store until sync finishes, then switch.`
        : `${left} change(s) from the current store have not synced yet. Connect to the internet and sync before switching stores.`,
    );
    return false;
  } catch (error) {
    console.warn('[StoreSelectionScreen] Error checking sync status:', error);
    return true;
  }
}

async function acceptsOtherChanges(): Promise<boolean> {
  const { pending, processing } = await syncService.getSummary();
  // Changes being sent right now count as well: 1 pending and 2 processing ask about 3.
  const others = pending + processing;
  if (others === 0) return true;
  return confirm(
    'Pending Changes',
    `There are ${others} other changes waiting to sync. They are kept and retried later. You can continue, or wait until sync finishes.`,
    { cancelText: 'Wait', confirmText: 'Continue Anyway', destructive: true },
  );
}
