/*
 * Provides the handshake and the app update that a repair is built from. shakeHands makes sure of
 * a session before it asks the server. updateApp goes through refreshWebAppFiles, which backs up
 * first and then takes the path of the current runtime; only when that path resolves is the
 * episode ended, so a failed update leaves the episode's state as it was.
 */
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { authService } from '@/services/access/auth';
import { invalidateSessionAndPrompt } from '@/services/api/session-expiry';
import { backupBeforeApplyUpdate } from '@/services/device/app-updates/before-update';
import { markOwnReload } from '@/services/session/shutdown-marks';
import { runSchemaHandshake, type SchemaHandshakeResult } from '@/services/sync/schema-handshake';
import { useQuickFixStore } from '@/stores/quick-fix-store';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { appUpdateText, PASSCODE_NEEDED } from './texts';

type FixPhase =
  'starting' | 'checking' | 'saving' | 'clearing' | 'preparing' | 'updating_app' | 'restarting' | 'done' | 'failed';
export type Report = (phase: FixPhase, message: string) => void;

/** "reloading": an update of the application has taken over. */
export type FixEnd = 'done' | 'reloading';

export async function shakeHands(forceLocalSchemaReconcile = false): Promise<SchemaHandshakeResult> {
  // Only 'missing' stops here. The token is read after this check, so the handshake uses what the
  // check left in storage.
  if ((await authService.ensureActiveServerSession()) === 'missing') {
    await invalidateSessionAndPrompt({ source: 'quick-fix' });
    throw new Error(PASSCODE_NEEDED);
  }
  return runSchemaHandshake({
    token: await secureStorage.getAuthToken(),
    deviceId: await getOrCreateDeviceId(),
    storeId: await secureStorage.getCurrentStoreId(),
    forceLocalSchemaReconcile,
  });
}

/**
 * Shared by two phases, so the words stay the same while updating_app turns into restarting.
 */
const GETTING_UPDATE = 'Getting the latest update…';

/** The assistant must not open again for what is solved. */
export function endEpisode(): void {
  useSyncAttentionStore.getState().clearPendingPull();
  useQuickFixStore.getState().resetAutoEpisode();
}

export async function updateApp(report: Report): Promise<FixEnd> {
  report('updating_app', GETTING_UPDATE);
  await refreshWebAppFiles(() => report('restarting', GETTING_UPDATE));
  endEpisode();
  return 'reloading';
}

/** Takes the newest version that this target can get by itself. `onRestart` hears of it once nothing can stop it. */
export async function refreshWebAppFiles(onRestart = () => {}): Promise<void> {
  // Awaited ahead of all three runtimes: if the backup rejects, no update is fetched or applied.
  await backupBeforeApplyUpdate();
  const runtime = getRuntimeTarget();
  if (runtime === 'native') return reloadWithNewestBundle(onRestart);
  if (runtime === 'web-electron') {
    // Imported on demand, so each runtime loads only its own updater.
    const { electronUpdateService } = await import('@/services/device/app-updates/electron-update-service');
    return electronUpdateService.applyUpdate({ onRestart });
  }
  const { pwaUpdateService } = await import('@/services/device/app-updates/pwa-update-service');
  // A browser with nothing newer gets an error, while the native path reloads even without a new
  // bundle.
  if (!(await pwaUpdateService.checkForUpdate()).updateAvailable) throw new Error(appUpdateText());
  await pwaUpdateService.prepareUpdate();
  // After the check and the preparation, so a failure in either is never preceded by the
  // restarting phase.
  onRestart();
  await pwaUpdateService.applyUpdate();
}

async function reloadWithNewestBundle(onRestart: () => void): Promise<void> {
  const updates = await import('@/services/device/app-updates/ota-updates');
  if (updates.isUpdatesEnabled()) {
    // Now, as a new bundle signs out first. The restart comes without one, too.
    onRestart();
    // A failed download is only logged; the reload below still happens, with the bundle the device
    // already has.
    await updates
      .checkAndDownloadUpdate()
      .catch((error) => console.warn('[webRecoveryService] Native OTA check failed during recovery', error));
  }
  // Where nothing new came the session goes on, behind the lock.
  await markOwnReload();
  await updates
    .reloadApp()
    .catch((error) => console.warn('[webRecoveryService] Native reload unavailable; continuing in-process', error));
}
