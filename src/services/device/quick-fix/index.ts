/*
 * Turns a kind of fix into work on the application, the outlet or this device. `runQuickFixAction`
 * settles the kind, `runFix` chooses the work, and whatever is thrown on the way ends in one
 * `catch` that makes a result of it. Refreshing an outlet and clearing its data both save unsent
 * changes to a file first, and go no further if that fails.
 */
import { secureStorage } from '@/lib/access/secure-storage';
import { messageOr } from '@/lib/values/error-message';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { requireStoreId } from '@/services/access/store-context-guard';
import { exportAndShareRescuePack } from '@/services/sync/emergency-rescue-service/pack-file';
import { syncService } from '@/services/sync/outbox';
import { healthFromHandshakeResponse, mapRecommendedActionToQuickFixKind } from '@/services/sync/schema-handshake';
import {
  type ProtocolResult,
  refreshOutletAfterProtocolChange,
  upgradeOutletProtocol,
} from '@/services/sync/store-protocol';
import type { QuickFixKind } from '@/stores/quick-fix-store';
import { rebuildOutlet, repairDevice } from './repair';
import { endEpisode, type FixEnd, type Report, refreshWebAppFiles, shakeHands, updateApp } from './steps';
import { BACKING_UP, BACKUP_FAILED, DONE, NO_OUTLET, SERVER_OUT_OF_REACH } from './texts';

export type QuickFixResult = { ok: true; reloading?: boolean } | { ok: false; error: string };

/** Carries out a quick fix, for the outlet named where none is open. Never fails: the result has words for the person. */
export async function runQuickFixAction(
  kind: QuickFixKind,
  onProgress?: Report,
  troubledStoreId?: string,
): Promise<QuickFixResult> {
  // Asked for by name, waiting succeeds with nothing to do. When "manual" finds that the owner has
  // to act, it is an error below, because the person wanted a fix and this device can't give it.
  if (kind === 'wait_for_owner') return { ok: true };
  const report = safely(onProgress);
  try {
    const needed = kind === 'manual' ? await findNeededFix() : kind;
    if (needed === 'wait_for_owner') return { ok: false, error: 'The owner has to upgrade this outlet first.' };
    // While a reload is under way the work isn't over, so the episode stays open and "done" isn't
    // reported.
    if ((await runFix(needed, report, troubledStoreId)) === 'reloading') return { ok: true, reloading: true };
    endEpisode();
    report('done', DONE);
    return { ok: true };
  } catch (cause) {
    console.warn('[webRecoveryService] The quick fix failed', { kind, runtime: getRuntimeTarget() }, cause);
    const fallback =
      kind === 'update_app'
        ? 'Could not update the app. Try again.'
        : 'Something went wrong. Tap Repair this device again.';
    const error = messageOr(cause, fallback);
    report('failed', error);
    return { ok: false, error };
  }
}

/**
 * Makes a report that can be called without a check: with no callback it does nothing.
 */
const safely =
  (report?: Report): Report =>
  (phase, message) => {
    try {
      report?.(phase, message);
    } catch {
      // Whoever watches doesn't stop the work.
    }
  };

async function findNeededFix(): Promise<QuickFixKind> {
  const { response, reason, localCapability } = await shakeHands();
  // Without an answer from the server there is nothing to choose a fix by, so none is attempted.
  if (!response) throw new Error(SERVER_OUT_OF_REACH);
  const { recommended_action } = healthFromHandshakeResponse(response, {
    localCapabilityFailed: reason === 'local_capability_failed',
    missing: localCapability.missing,
  });
  // A recommended action that has no quick fix of its own leads to a refresh of the device.
  return mapRecommendedActionToQuickFixKind(recommended_action) ?? 'refresh_device';
}

async function runFix(kind: QuickFixKind, report: Report, troubledStoreId?: string): Promise<FixEnd> {
  if (kind === 'update_app') return updateApp(report);
  // Comes before the outlet check because a repair can be given `troubledStoreId` when none is
  // open. The two kinds below need the stored outlet.
  if (kind !== 'upgrade_outlet' && kind !== 'refresh_device') return repairDevice(report, troubledStoreId);
  const storeId = await secureStorage.getCurrentStoreId();
  if (!storeId) throw new Error(NO_OUTLET);
  if (kind === 'upgrade_outlet') {
    return ended(await upgradeOutletProtocol(storeId, (message) => report('updating_app', message)));
  }
  // Has to be finished before the refresh begins. If the file can't be made this throws, and the
  // refresh doesn't start.
  await saveMySalesBeforeWipe(report);
  return ended(await refreshOutletAfterProtocolChange(storeId, (message) => report('checking', message)));
}

/**
 * Makes an exception of a failed result, so that its words reach the person through the `catch` of
 * `runQuickFixAction`.
 */
function ended(result: ProtocolResult): FixEnd {
  if (!result.ok) throw new Error(result.error);
  return 'done';
}

/** All 0 when the outbox can't be read. */
export async function getWebRecoveryImpact() {
  const { pending, processing, failed } = await syncService.getSummary().catch((error) => {
    console.warn('[webRecoveryService] Failed to inspect sync queue before recovery', error);
    return { pending: 0, processing: 0, failed: 0 };
  });
  // Changes being sent and failed ones count as unsynced too: 3 pending, 1 processing and 2 failed
  // make 6.
  const totalUnsyncedChanges = pending + processing + failed;
  return { pendingChanges: pending, processingChanges: processing, failedChanges: failed, totalUnsyncedChanges };
}

/** The person gets a file of what is unsent, if anything is. */
async function saveMySalesBeforeWipe(report: Report): Promise<void> {
  if ((await getWebRecoveryImpact()).totalUnsyncedChanges === 0) return;
  report('saving', BACKING_UP);
  const exported = await exportAndShareRescuePack();
  // Throwing is what stops the callers, as both go on to replace local data right after this.
  if (!exported.ok) throw new Error(exported.error || BACKUP_FAILED);
}

/** A repair that doesn't wait for the outbox to be sent, and then takes the newest version. */
export async function clearOfflineDataAndReload(): Promise<void> {
  const report = safely();
  // The order matters: save, rebuild, then fetch new files. A failure of the first two reaches the
  // caller, while one of the last is only logged, since the rebuild is complete by then.
  await saveMySalesBeforeWipe(report);
  await rebuildOutlet(await requireStoreId(), report);
  await refreshWebAppFiles().catch((error) => console.warn('[webRecoveryService] No update was taken', error));
}
