/*
 * Replaces an outlet's data by a full download, unattended, once no sale is under way and no
 * sendable change is waiting. The checks run in a fixed order, and the first that fails ends the
 * run with its own refusal. Refusals and download errors come back as results, which the caller
 * sorts into deferrals, failures and mere skips.
 */
import { isAbortError } from '@/lib/async/abort';
import { noteFailedWrite } from '@/platform/storage/no-room';
import { backupPendingUploadsBeforeUpdate } from '@/services/sync/emergency-rescue-service';
import { syncService } from '@/services/sync/outbox';
import { storeService } from '@/services/sync/store';
import { isAnybodyMidSale } from '@/stores/till';

export type HeadlessRefusal = 'no_store' | 'deferred_selling' | 'pushable_outbox' | 'backup_failed' | 'import_failed';
export type HeadlessResult = { ok: true } | { ok: false; skipped: HeadlessRefusal };

const refused = (skipped: HeadlessRefusal): HeadlessResult => ({ ok: false, skipped });

const running = new Map<string, Promise<HeadlessResult>>();

/**
 * Downloads the outlet over its data with nobody watching. The import is one transaction and leaves the outbox alone, so
 * a failure has nothing to put back. On a slow line a run takes minutes: whoever asks meanwhile shares it.
 */
export async function runHeadlessAutoBootstrap(storeId: string): Promise<HeadlessResult> {
  if (!storeId) return refused('no_store');
  // The entry goes when the run settles, refused or not, so a later call starts afresh instead of
  // getting an old result.
  const run = running.get(storeId) ?? replaceQuietly(storeId).finally(() => running.delete(storeId));
  running.set(storeId, run);
  return run;
}

async function replaceQuietly(storeId: string): Promise<HeadlessResult> {
  if (await isAnybodyMidSale()) return refused('deferred_selling');
  try {
    await storeService.returnLostWork(storeId);
  } catch {
    return refused('import_failed');
  }
  // Counted after lost work has been returned, so that any change put back is included. Unsent
  // changes that can't be sent don't stop the run.
  if ((await syncService.countUnsentForStore(storeId, { sendableOnly: true })) > 0) return refused('pushable_outbox');
  if (!(await backupPendingUploadsBeforeUpdate()).ok) return refused('backup_failed');

  try {
    const status = await storeService.fetchBootstrapStatus(storeId, { repair: true });
    console.info('[AnomalyEscalation] Headless bootstrap status', storeId, status);
    await storeService.downloadAndBootstrapStore(storeId, {
      force: true,
      skipPreSync: true,
      skipCatchUp: true,
      canWait: true,
    });
    return { ok: true };
  } catch (error) {
    // An abort counts as a deferral, so the caller adds no failure and no back-off follows.
    if (isAbortError(error)) return refused('deferred_selling');
    console.warn('[AnomalyEscalation] Headless bootstrap failed', error);
    noteFailedWrite(error);
    return refused('import_failed');
  }
}
