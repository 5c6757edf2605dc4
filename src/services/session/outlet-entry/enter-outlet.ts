import { getCriticalConvergenceWarning, storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { setOutletLaunchMessage, useOutletLaunchStore } from '@/stores/outlet-launch-store';
import { outletLeftFor, sendChangesOf } from './leaving';
import { openOutlet } from './open-outlet';

interface EntryProgress {
  stage: string;
  message: string;
}

export type OnEntryProgress = (progress: EntryProgress) => void;

/** Says how far the entry is: on the overlay while a launch runs, and to whoever asked for it. */
export function reportProgress(stage: string, message: string, onProgress?: OnEntryProgress): void {
  setOutletLaunchMessage(message);
  onProgress?.({ stage, message });
}

export interface EnterOutletRequest {
  storeId: string;
  userId?: string | null;
  /** Fetch the outlet's data again although it is here. */
  forceDownload?: boolean;
  /** The caller brings the outlet and the server together afterwards. */
  deferConvergence?: boolean;
  /** Stay at the open outlet while it has changes that the server lacks. */
  guardLeavingStore?: boolean;
  onProgress?: OnEntryProgress;
  signal?: AbortSignal;
}

/** Opens an outlet on this device, without leading anybody there. */
export async function enterOutlet(request: EnterOutletRequest): Promise<{ deviceRequiresAuth: boolean }> {
  const { storeId, forceDownload, deferConvergence, guardLeavingStore, onProgress, signal } = request;
  const stopShowingLife = showLife();
  try {
    if (guardLeavingStore) await assertLeavingStoreSynced(storeId, onProgress);
    const opening = await openOutlet(storeId, {
      force: forceDownload,
      skipCatchUp: deferConvergence,
      signal,
      onProgress({ stage, message }) {
        // The overlay belongs to another entry by then.
        if (!signal?.aborted) reportProgress(stage, message, onProgress);
      },
    });
    if (opening.isBlocked) return { deviceRequiresAuth: true };
    if (!deferConvergence) await convergeWithServer(storeId);
    return { deviceRequiresAuth: false };
  } finally {
    stopShowingLife();
  }
}

const SIGN_OF_LIFE_MS = 10_000;
/** All attempts of a download together may take so long. */
const LONGEST_STEP_MS = 240_000;

/** The overlay ends a launch that stands still, but a slow network takes minutes for an outlet without a new word. */
function showLife(): () => void {
  let left = LONGEST_STEP_MS / SIGN_OF_LIFE_MS;
  const timer = setInterval(() => {
    left -= 1;
    if (left > 0) setOutletLaunchMessage(useOutletLaunchStore.getState().message);
  }, SIGN_OF_LIFE_MS);
  return () => clearInterval(timer);
}

/** Device and server exchange what selling depends on; the session says so when that didn't finish. */
export async function convergeWithServer(storeId: string, isCurrent: () => boolean = () => true): Promise<void> {
  const result = await storeService.ensureCriticalConvergence(storeId);
  if (!isCurrent()) return;
  useAuthStore.getState().setOfflineRecoveryMessage(getCriticalConvergenceWarning(result, 'store-select'));
}

/** A sale that the server lacks could be forgotten once the till belongs to another outlet, so it goes out first. */
export async function assertLeavingStoreSynced(storeId: string, onProgress?: OnEntryProgress): Promise<void> {
  const leaving = outletLeftFor(storeId);
  if (!leaving) return;
  const noteSending = () => reportProgress('sync', 'Sending changes from your current outlet…', onProgress);
  const { left } = await sendChangesOf(leaving, noteSending).catch((error) => {
    console.warn('[outlet-entry] Unsent-work check skipped', error);
    return { left: 0 };
  });
  if (left > 0) {
    throw new Error(
      `${left} change(s) from your current outlet still need to sync. Stay on it until sync finishes, then switch.`,
    );
  }
}
