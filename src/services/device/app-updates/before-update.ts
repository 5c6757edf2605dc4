import { markCleanShutdown } from '@/services/session/shutdown-marks';
import { useAuthStore } from '@/stores/auth-store';
import { blocksUpdate, OPEN_SALE_TEXT } from './open-sale';

/** No update may lose work that the server doesn't have yet. A failure stops no update. */
export async function backupBeforeApplyUpdate(): Promise<void> {
  try {
    const { backupPendingUploadsBeforeUpdate } = await import('@/services/sync/emergency-rescue-service');
    const { ok, error } = await backupPendingUploadsBeforeUpdate();
    if (!ok) console.warn('[AppUpdate] Pending-upload backup failed; continuing with update:', error);
  } catch (error) {
    console.warn('[AppUpdate] Pending-upload backup threw; continuing with update', error);
  }
}

/** The start after an update is no unclean one, and nobody inherits the session. A failure stops no update. */
export async function signOutBeforeAppUpdate(): Promise<void> {
  try {
    const { isAuthenticated, logout } = useAuthStore.getState();
    if (isAuthenticated) {
      console.info('[AppUpdate] Signing out before update');
      await logout();
    }
    await markCleanShutdown();
  } catch (error) {
    console.warn('[AppUpdate] Sign-out before update failed (continuing with update)', error);
  }
}

/** The backup takes its time, in which the next sale may have begun. Only a required update may end one. */
export async function readyForUpdate({ isRequired = false }: { isRequired?: boolean } = {}): Promise<void> {
  await backupBeforeApplyUpdate();
  if (blocksUpdate() && !isRequired) throw new Error(OPEN_SALE_TEXT);
  await signOutBeforeAppUpdate();
}
