import { reportUnforeseen } from '@/lib/diagnostics/report-failure';
import { pauseSync, resumeSync, waitForActiveSync } from '@/services/sync/background-sync';
import { sweepOrphanedLocalWrites } from '@/services/sync/background-sync/upkeep/outbox-sweep';
import { syncService } from '@/services/sync/outbox';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { dropKeptSnapshots, installSnapshots, isDatabaseNew, keepSnapshots, withInstallToItself } from './install';
import { downloadSnapshot, type Outlet, type Progress, type Snapshot, shopProgress } from './snapshots';
import { type SavedRows, wipeUnlessUnsaved } from './wipe';

export { type Outlet, outletName, type Progress } from './snapshots';
export type { SavedRows } from './wipe';

export interface Replacement {
  outlets: readonly Outlet[];
  progress: Progress;
  /** Puts the unsent work where it outlives the wipe, or fails. Called again when more has come meanwhile. */
  saveUnsent(): Promise<SavedRows>;
  /** The last step that may still call it off. */
  beforeWipe(): Promise<void>;
  afterWipe?(): Promise<void>;
  /** What the person reads when the install fails. */
  notInstalled: string;
}

const MOST_SAVES = 3;

let isRunning = false;

/** Lets one repair or restore run at a time. */
export async function asOnlyRestore<T>(work: () => Promise<T>): Promise<T> {
  if (isRunning) throw new Error('A restore is already running on this device.');
  isRunning = true;
  try {
    return await work();
  } catch (error) {
    reportUnforeseen(error, 'Restore');
    throw error;
  } finally {
    isRunning = false;
  }
}

/**
 * The one way in which a device's data is thrown away. All that needs the network comes before the wipe, and the new data
 * is on the device by then: wherever this is interrupted, the next start finds the old data or installs the new.
 */
export async function replaceDeviceData(replacement: Replacement): Promise<void> {
  pauseSync();
  try {
    await waitForActiveSync();
    const snapshots = await downloadAll(replacement);
    await withInstallToItself(async () => {
      const install = await keepSnapshots(snapshots);
      await saveAndWipe(replacement);
      if (!(await isDatabaseNew(install))) {
        throw new Error('The old device database could not be cleared. Your recovery backup is saved; try again.');
      }
      await replacement.afterWipe?.().catch((error) => console.warn('[DeviceRestore] Could not tidy up', error));
      await installSnapshots(install, replacement.progress).catch((cause) => {
        console.warn('[DeviceRestore] The install failed', cause);
        throw new Error(replacement.notInstalled, { cause });
      });
    });
    useSyncAnomalyStore.getState().clearAnomaly();
    await syncService.publishQueueSummaryToEvents();
  } finally {
    resumeSync();
  }
}

async function downloadAll({ outlets, progress }: Replacement): Promise<Snapshot[]> {
  const snapshots: Snapshot[] = [];
  for (const [index, outlet] of outlets.entries()) {
    progress(shopProgress('Downloading', outlet, index, outlets.length));
    snapshots.push(await downloadSnapshot(outlet));
  }
  return snapshots;
}

async function saveAndWipe(replacement: Replacement): Promise<void> {
  for (let saves = 1; ; saves += 1) {
    const saved = await prepareWipe(replacement, saves).catch(async (error) => {
      await dropKeptSnapshots();
      throw error;
    });
    if ((await wipeUnlessUnsaved(saved)) === 'wiped') break;
  }
}

async function prepareWipe(replacement: Replacement, saves: number) {
  if (saves > MOST_SAVES) {
    throw new Error('New changes keep being made on this device. Finish them, then try again. Nothing was cleared.');
  }
  await queueLostSales();
  const saved = await replacement.saveUnsent();
  await replacement.beforeWipe();
  return saved;
}

/** A sale that has lost its outbox row would be in no backup. */
async function queueLostSales(): Promise<void> {
  const { deferred, requeued, failed } = await sweepOrphanedLocalWrites({ force: true });
  if (failed > 0) throw new Error('This device has a sale that could not be backed up. Nothing was cleared.');
  if (deferred > 0 && requeued > 0) await queueLostSales();
}
