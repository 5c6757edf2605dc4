import { secureStorage } from '@/lib/access/secure-storage';
import { normalizeId } from '@/lib/ids/normalize-id';
import { authService } from '@/services/access/auth';
import { asOnlyRestore, type Outlet, type Progress, replaceDeviceData } from '@/services/device/replace-data';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { closeOpenOutlet, setSelectedStore } from '@/services/session/open-outlet';
import {
  backupPendingUploadsBeforeUpdate,
  restorePendingUploadsBackupIfNeeded,
} from '@/services/sync/emergency-rescue-service';
import { retireBackups } from '@/services/sync/emergency-rescue-service/unrestored';
import { syncService } from '@/services/sync/outbox';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { flushTillPersist, useCartStore, useParkedTillStore } from '@/stores/cart';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { type ArchivePlan, archiveBeforeWipe } from './archive';
import { bindOutlet, listServerResetOutlets } from './outlets';

export { DeviceDataUnreadableError, type ServerResetArchive } from './archive';
export { listServerResetOutlets } from './outlets';

export interface RestoreOptions {
  /** The person agrees to go on with only the last backup where the outbox can't be read. */
  allowUnreadableData?: boolean;
}

export type RestoreOutcome = Pick<ArchivePlan, 'archives' | 'incompleteBackup'>;

const NOT_ALLOWED = 'Ask an owner or manager to restore this device.';

/** Rebuilds the device with this one outlet, which is open afterwards. Rejects with words for the person. */
export function restoreDeviceFromServer(
  storeId: string,
  progress: Progress = () => {},
  options: RestoreOptions = {},
): Promise<RestoreOutcome> {
  return asOnlyRestore(async () => {
    const outcome = await restore(storeId, progress, options);
    setSelectedStore(await storeService.getLocalStore(storeId));
    return outcome;
  });
}

/** Rebuilds the device with every outlet that the person may restore; none is open afterwards. */
export function restoreThisDeviceFromServer(
  progress: Progress = () => {},
  options: RestoreOptions = {},
): Promise<RestoreOutcome> {
  return asOnlyRestore(async () => {
    const outcome = await restore(undefined, progress, options);
    await closeOpenOutlet();
    return outcome;
  });
}

async function restore(storeId: string | undefined, progress: Progress, options: RestoreOptions) {
  progress('Checking your access…');
  const eligible: Outlet[] = await listServerResetOutlets();
  const outlets = eligible.filter(({ id }) => storeId === undefined || id === storeId);
  if (outlets.length === 0) throw new Error(NOT_ALLOWED);
  await sendWhatCanBeSent();

  const allowUnreadableData = options.allowUnreadableData === true;
  let plan: Omit<ArchivePlan, 'saved'> = { archives: [], incompleteBackup: false, covers: null };
  await replaceDeviceData({
    outlets,
    progress,
    async saveUnsent() {
      const archived = await archiveBeforeWipe({ eligible, requiredStoreId: storeId, allowUnreadableData, progress });
      plan = archived;
      return archived.saved;
    },
    async beforeWipe() {
      if (storeId) await bindOutlet(storeId);
      progress('Replacing saved data on this device…');
    },
    async afterWipe() {
      // Only now: had the wipe failed, the old database would go on with backups that nobody restores.
      if (plan.covers) await retireBackups(plan.covers);
      await emptyTill();
    },
    notInstalled: 'The download has not finished installing. Try Restore from server again; your backup is saved.',
  });
  // The outbox is empty, so this clears the places; a backup that no archive covers is put aside first.
  await backupPendingUploadsBeforeUpdate();
  useSyncAttentionStore.getState().clearPendingPull();
  return { archives: plan.archives, incompleteBackup: plan.incompleteBackup };
}

/** What is archived reaches the books only through support, so whatever can still go the usual way does. */
async function sendWhatCanBeSent(): Promise<void> {
  const { currentStoreId } = useAuthStore.getState();
  await restorePendingUploadsBackupIfNeeded(currentStoreId);
  // The download asks again, but by then nothing is sent any more.
  if (currentStoreId)
    await storeService
      .returnLostWork(currentStoreId)
      .catch((error) => console.warn('[DeviceRestore] Could not ask whether the server has lost changes', error));
  await sendForOtherOutlets();
  await triggerForegroundSync('manual').catch((error) => console.warn('[DeviceRestore] The last sync failed', error));
}

/** A sync serves one outlet. What can't go is archived like the rest. */
async function sendForOtherOutlets(): Promise<void> {
  const before = await secureStorage.getCurrentStoreId();
  const waiting = await syncService.listQueueCountsByOutlet().catch(() => []);
  const others = waiting.filter(({ storeId }) => storeId !== normalizeId(before));
  for (const { storeId } of others) {
    try {
      await bindOutlet(storeId);
      await triggerForegroundSync('manual');
    } catch (error) {
      console.warn('[DeviceRestore] The changes of another outlet could not be sent', error);
    }
  }
  if (others.length === 0) return;
  if (before) await authService.switchStoreContext(before);
  else await secureStorage.clearCurrentStoreId();
}

async function emptyTill(): Promise<void> {
  useCartStore.getState().clearLiveSale();
  useCartStore.getState().setStoreId(null);
  useParkedTillStore.getState().clearAllSessions();
  await flushTillPersist();
}
