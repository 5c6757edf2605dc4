/*
 * Replaces the local database of one outlet, and refuses beforehand where a wipe could lose work
 * or would not help. repairDevice passes its gates in order: a known outlet, an empty push queue,
 * a server handshake. rebuildOutlet then hands callbacks to replaceDeviceData, which decides when
 * to save, wipe and install, and a second handshake judges the result. A refusal is an error whose
 * message is meant to be read on screen.
 */
import { secureStorage } from '@/lib/access/secure-storage';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { enqueueSecurityAuditEvent } from '@/services/access/security-audit-queue';
import { asOnlyRestore, replaceDeviceData, type SavedRows } from '@/services/device/replace-data';
import { backupPendingUploadsBeforeUpdate } from '@/services/sync/emergency-rescue-service';
import { readSilentPendingUploadsBackup } from '@/services/sync/emergency-rescue-service/silent-backup';
import { readDatabaseId } from '@/services/sync/emergency-rescue-service/take-over';
import { listUnrestoredBackups, retireBackups } from '@/services/sync/emergency-rescue-service/unrestored';
import { syncService } from '@/services/sync/outbox';
import type { SchemaHandshakeResult } from '@/services/sync/schema-handshake';
import { useAuthStore } from '@/stores/auth-store';
import { type FixEnd, type Report, shakeHands, updateApp } from './steps';
import * as texts from './texts';

/** Gives the device a new database with the open outlet and all that was unsent. Rejects with words for the person. */
export async function repairDevice(report: Report, troubledStoreId?: string): Promise<FixEnd> {
  report('starting', 'Starting fix…');
  // The stored outlet wins; troubledStoreId counts only where storage has none.
  const storeId = (await secureStorage.getCurrentStoreId()) ?? troubledStoreId;
  if (!storeId) throw new Error(texts.NO_OUTLET);
  await assertNothingToPush(storeId);

  report('checking', 'Checking this device…');
  const handshake = await shakeHands(true);
  // Must come before the next line: once this passes, blockSync can only go with the action
  // update_app, so the update needs no further test.
  assertWipeWouldHelp(handshake);
  if (handshake.blockSync) return updateApp(report);

  await rebuildOutlet(storeId, report);

  report('checking', 'Checking this device…');
  // Only a local failure counts against the finished rebuild. Any other reason, even a server that
  // did not answer, still ends as done.
  if ((await shakeHands()).reason === 'local_capability_failed') {
    console.warn('[webRecoveryService] local capability still failing after wipe');
    throw new Error(texts.appUpdateText());
  }
  return 'done';
}

/** Nothing is wiped while sync can still deliver. What waits for another outlet is saved and comes back. */
async function assertNothingToPush(storeId: string): Promise<void> {
  // One row is enough, as only emptiness matters. A queue that cannot be read refuses the repair
  // just as a full one does.
  const rows = await syncService.getPending(1, { storeId }).catch((cause) => {
    console.warn('[webRecoveryService] Could not inspect pushable queue before wipe', cause);
    throw new Error(texts.OUTBOX_UNREADABLE, { cause });
  });
  if (rows.length > 0) throw new Error(texts.SALES_TO_UPLOAD);
}

function assertWipeWouldHelp(handshake: SchemaHandshakeResult): void {
  const { reason, response, blockSync, localCapability, effectiveRecommendedAction } = handshake;
  // Judged before the response, so a device that lacks a column is told to update the app even
  // when the server did not answer.
  const lacksColumns = localCapability.missing.some((item) =>
    ['column_missing', 'table_missing'].includes(item.reason),
  );
  if (reason === 'local_capability_failed' && lacksColumns) {
    console.warn('[webRecoveryService] required columns missing after migration retry; not wiping');
    throw new Error(texts.appUpdateText());
  }
  if (!response) throw new Error(texts.SERVER_OUT_OF_REACH);
  // With blockSync and update_app this passes and repairDevice turns to updateApp; with blockSync
  // and another action it stops here.
  if (blockSync && effectiveRecommendedAction !== 'update_app') throw new Error(texts.SERVER_UPDATING);
}

export function rebuildOutlet(storeId: string, report: Report): Promise<void> {
  return asOnlyRestore(async () => {
    // Read in beforeWipe, because afterwards the database is a new one. While it is null, no
    // backup is retired.
    let oldDatabaseId: string | null = null;
    let isWiped = false;
    await replaceDeviceData({
      outlets: [{ id: storeId, name: useAuthStore.getState().selectedStore?.name }],
      // Lines come from both the download and the install. Until afterWipe sets isWiped they are
      // replaced by one fixed text; then they pass through.
      progress: (line) => (isWiped ? report('preparing', line) : report('checking', 'Downloading outlet data…')),
      saveUnsent() {
        report('saving', texts.BACKING_UP);
        return backUpAndReadBack(storeId);
      },
      async beforeWipe() {
        report('clearing', 'Refreshing this device…');
        oldDatabaseId = await readDatabaseId();
      },
      async afterWipe() {
        isWiped = true;
        report('preparing', 'Updating this device…');
        const payload = { outcome: 'wipe', runtime: getRuntimeTarget() };
        // Not awaited, so the install does not wait for the audit event.
        void enqueueSecurityAuditEvent({
          action: 'device_wipe',
          entityType: 'device',
          entityId: storeId,
          payload,
          flush: true,
        });
      },
      notInstalled: texts.NOT_DOWNLOADED,
    });
    // Reached only when the install succeeded; a failed one rejects above and leaves the older
    // backups alone.
    if (oldDatabaseId) await supersedeBackupsOf(oldDatabaseId, storeId);
  });
}

/** Only what can be read from the backup counts as saved. */
async function backUpAndReadBack(storeId: string): Promise<SavedRows> {
  const { ok, queueCount, error } = await backupPendingUploadsBeforeUpdate(storeId);
  if (!ok) throw new Error(error || texts.BACKUP_FAILED);
  if (queueCount === 0) return [];
  // The queue read here, not the count reported above, is what wipeUnlessUnsaved gets to decide
  // on. A pack from another source than this device is refused.
  const found = await readSilentPendingUploadsBackup();
  if (found?.source !== 'local') throw new Error(texts.BACKUP_FAILED);
  return found.pack.queue;
}

/** The server keeps a backup for each person. One from weeks ago must not bring back what was given up since. */
async function supersedeBackupsOf(databaseId: string, storeId: string): Promise<void> {
  const { ok } = await backupPendingUploadsBeforeUpdate(storeId);
  const isOwed = (await listUnrestoredBackups()).some(({ pack }) => pack.databaseId === databaseId);
  // Both must hold: with a fresh backup but one unrestored pack of the same database, nothing is
  // retired.
  if (ok && !isOwed) await retireBackups(databaseId);
}
