import { confirm, showAlert } from '@/components/alerts';
import { isOnline } from '@/lib/network';
import { triggerForegroundSync } from '@/services/background-sync';
import { syncService } from '@/services/sync-service';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

/** Whether the open outlet may be left: what it sold has to reach the server while this device still belongs to it. */
export async function checkPendingSyncBeforeSwitch(targetId: string): Promise<boolean> {
  const openId = openStoreIdOf(useAuthStore.getState());
  if (!openId || openId.toLowerCase() === targetId.toLowerCase()) return true;
  const countLeaving = () => syncService.countUnsentForStore(openId, { sendableOnly: true });
  try {
    const leaving = await countLeaving();
    if (leaving === 0) return await acceptsOtherChanges();
    if (!(await isOnline())) {
      return refuse(
        `${leaving} change(s) from the current store have not synced yet. Connect to the internet and sync before switching stores.`,
      );
    }
    await triggerForegroundSync().catch((error) => {
      console.warn('[StoreSelectionScreen] Flush before switch failed', error);
    });
    const left = await countLeaving();
    if (left === 0) return true;
    return refuse(
      `${left} change(s) from the current store still need to sync. Stay on this store until sync finishes, then switch.`,
    );
  } catch (error) {
    console.warn('[StoreSelectionScreen] Error checking sync status:', error);
    return true;
  }
}

function refuse(message: string): false {
  showAlert('Sync Required', message);
  return false;
}

async function acceptsOtherChanges(): Promise<boolean> {
  const { pending, processing } = await syncService.getSummary();
  const others = pending + processing;
  if (others === 0) return true;
  return confirm(
    'Pending Changes',
    `There are ${others} other changes waiting to sync. They are kept and retried later. You can continue, or wait until sync finishes.`,
    { cancelText: 'Wait', confirmText: 'Continue Anyway', destructive: true },
  );
}
