/*
 * Raises an outlet to the newest store protocol on the server, then replaces this device's copy of
 * its data with a forced download. The upgrade keeps a fixed order: flush critical changes, ask
 * the server, write the recovery state, download. A device whose outlet was upgraded elsewhere
 * enters at the download. A refused upgrade or a failed download comes back as a result with a
 * text for the person.
 */
import {
  createUpgradeRefreshPendingState,
  getSyncRecoveryState,
  setSyncRecoveryState,
} from '@/db/marks/sync-recovery-state';
import { buildStoreProtocolHeaders, CURRENT_MAX_STORE_PROTOCOL_VERSION } from '@/lib/sync/store-protocol';
import { apiClient } from '@/services/api';
import { flushCriticalOutboundBeforeUpgrade } from '@/services/sync/background-sync/recovery';
import { storeService } from '@/services/sync/store';
import { invalidateBootstrapFreshness } from './local-version';

export type ProtocolResult = { ok: true } | { ok: false; error: string };
type OnProgress = (message: string) => void;

/** Moves the whole outlet to the newest protocol, once this device's own sales and stock changes have arrived. */
export async function upgradeOutletProtocol(storeId: string, onProgress?: OnProgress): Promise<ProtocolResult> {
  report(onProgress, 'Checking pending uploads…');
  const { remainingCritical } = await flushCriticalOutboundBeforeUpgrade();
  // Nothing has been asked of the server yet, so stopping here leaves the outlet on its present
  // protocol.
  if (remainingCritical > 0) {
    return failed(
      'This outlet still has sales or stock changes waiting to upload. Sync first, then try upgrading again.',
    );
  }

  report(onProgress, 'Upgrading this outlet…');
  let answer: { upgrade_committed?: unknown } | undefined;
  try {
    answer = await apiClient.post(
      `/stores/${encodeURIComponent(storeId)}/protocol/upgrade`,
      { max_store_protocol_version: CURRENT_MAX_STORE_PROTOCOL_VERSION },
      buildStoreProtocolHeaders(),
    );
  } catch (error) {
    return failed(messageOf(error) ?? 'Could not upgrade this outlet.');
  }
  // Just the boolean `true` counts. An empty answer, `1` or `'true'` ends the run here, before the
  // recovery state is written.
  if (answer?.upgrade_committed !== true) {
    return failed('The outlet upgrade did not return a committed completion status. Try again.');
  }
  // From here on the change feed speaks of data that this device hasn't got. It waits for the download, whatever
  // becomes of this run.
  await setSyncRecoveryState(storeId, createUpgradeRefreshPendingState(await getSyncRecoveryState(storeId)));

  report(onProgress, 'Refreshing outlet data on this device…');
  const refreshFailure = 'Upgrade succeeded but this device could not refresh outlet data.';
  // The critical changes went out at the top of this run, so the download skips its own sync
  // beforehand.
  return downloadAnew(storeId, { skipPreSync: true }, refreshFailure);
}

/** For a device whose outlet was upgraded from another one. */
export async function refreshOutletAfterProtocolChange(
  storeId: string,
  onProgress?: OnProgress,
): Promise<ProtocolResult> {
  report(onProgress, 'Refreshing outlet data…');
  return downloadAnew(storeId, { skipPreSync: false }, 'Could not refresh outlet data.');
}

async function downloadAnew(
  storeId: string,
  { skipPreSync }: { skipPreSync: boolean },
  failureText: string,
): Promise<ProtocolResult> {
  // Stands outside the `try`, so an error here rejects the caller's promise and doesn't become a
  // result.
  await invalidateBootstrapFreshness(storeId);
  try {
    await storeService.downloadAndBootstrapStore(storeId, { force: true, skipPreSync });
    return { ok: true };
  } catch (error) {
    return failed(messageOf(error) ?? failureText);
  }
}

const failed = (error: string): ProtocolResult => ({ ok: false, error });

/**
 * An `Error` with an empty message gives null, just like a thrown value that is no `Error`. An
 * empty string would get past the callers' `??` and leave the person without a text.
 */
const messageOf = (error: unknown): string | null => (error instanceof Error && error.message) || null;

function report(onProgress: OnProgress | undefined, message: string): void {
  try {
    onProgress?.(message);
  } catch {
    // Whoever watches doesn't stop the work.
  }
}
