import { markCleanShutdown } from '@/services/session/shutdown-marks';
import { useAuthStore } from '@/stores/auth-store';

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
