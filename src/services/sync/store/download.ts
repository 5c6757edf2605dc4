import { isAbortError, throwIfAborted } from '@/lib/async/abort';
import { reportFailure } from '@/lib/diagnostics/report-failure';
import { isOnline } from '@/lib/network';
import { decideCatchUpAction } from '@/lib/sync/cycle/cycle-plan';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { syncService } from '@/services/sync/outbox';
import { fetchBootstrapStatus, returnLostWork } from './freshness';
import { type BootstrapDownloadOptions, type BootstrapDownloadResult, runDownload } from './run-download';

/** Makes an outlet usable on this device: from recent data that is here already, else with a new snapshot. */
export async function downloadAndBootstrapStore(
  storeId: string,
  options: BootstrapDownloadOptions = {},
): Promise<BootstrapDownloadResult> {
  const result = await runDownload(storeId, options).catch((error: unknown) => {
    if (!isAbortError(error)) reportFailure(error, 'Download', { storeId });
    throw error;
  });
  if (result.status === 'fresh' && !options.force && !options.skipCatchUp) {
    catchUpWhenOnline(storeId, options.signal).catch((error) => {
      console.warn('[StoreService] Catch-up failed:', error);
    });
  }
  return result;
}

async function catchUpWhenOnline(storeId: string, signal?: AbortSignal): Promise<void> {
  if (await isOnline()) await catchUpStore(storeId, signal);
}

/** Brings an outlet up to date after the device has been away. Fails only when it is aborted. */
export async function catchUpStore(storeId: string, signal?: AbortSignal): Promise<void> {
  throwIfAborted(signal);
  try {
    const action = decideCatchUpAction(await fetchBootstrapStatus(storeId, { signal }));
    if (action === 'incremental') await syncQuietly('[StoreService] Catch-up incremental sync failed:');
    if (action === 'snapshot') await replaceWithNewSnapshot(storeId, signal);
  } catch (error) {
    if (isAbortError(error)) throw error;
    console.warn('[StoreService] Catch-up failed', error);
  }
}

/** Not before everything has been sent: a change that waits may be what the snapshot lacks. */
async function replaceWithNewSnapshot(storeId: string, signal?: AbortSignal): Promise<void> {
  await returnLostWork(storeId, signal);
  if ((await countUnsent(storeId)) > 0) {
    await syncQuietly('[StoreService] Catch-up pre-snapshot sync failed:');
    throwIfAborted(signal);
    const unsent = await countUnsent(storeId);
    if (unsent > 0) {
      console.info('[StoreService] Catch-up snapshot deferred: changes still waiting to upload', unsent);
      return;
    }
    const action = decideCatchUpAction(await fetchBootstrapStatus(storeId, { signal }));
    if (action !== 'snapshot') return;
  }
  await downloadAndBootstrapStore(storeId, {
    force: true,
    skipPreSync: true,
    skipCatchUp: true,
    signal,
    canWait: true,
  });
}

/** What can't be counted may be there. */
async function countUnsent(storeId: string): Promise<number> {
  try {
    return await syncService.countUnsentForStore(storeId, { sendableOnly: true, protectMoneyReview: true });
  } catch {
    return 1;
  }
}

async function syncQuietly(failure: string): Promise<void> {
  try {
    await triggerForegroundSync('manual');
  } catch (error) {
    console.warn(failure, error);
  }
}
