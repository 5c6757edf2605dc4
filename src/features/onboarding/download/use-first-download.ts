/*
 * Runs the first download of a new store and holds what the screen shows of it. It starts by
 * itself only when the open store is the one just created; otherwise, and after a failure, start
 * does it. When the data is there, the flow is noted as downloaded, the closing words stay for a
 * moment, and goOn picks the way out.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useStepWork } from '@/components/signup';
import { delay } from '@/lib/dates/time';
import { closeOpenOutlet } from '@/services/session/open-outlet';
import { type DownloadStepKey, type DownloadStepStatus, downloadNewStore } from '@/services/session/sign-up';
import { ownerWizardService } from '@/services/settings/owner-wizard';
import { useAuthStore } from '@/stores/auth-store';
import { onboardingData, updateOnboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { leaveOnboarding, openStep } from '../frame/navigation';

const TIME_TO_READ_MS = 800;

export function useFirstDownload() {
  const [statuses, setStatuses] = useState<Partial<Record<DownloadStepKey, DownloadStepStatus>>>({});
  const [progress, setProgress] = useState('');
  const [warning, setWarning] = useState<string | null>(null);
  const [isDone, setIsDone] = useState(false);
  const { isBusy, error, run } = useStepWork('An unexpected error occurred while preparing offline data.');
  // Tells the running download whether the screen is still mounted. A ref is needed because the
  // async function would keep seeing the state of the render that started it.
  const isShown = useRef(false);

  async function download(): Promise<void> {
    const storeId = useAuthStore.getState().selectedStore?.id;
    // A retry clears the old statuses; with no store open the first step is marked as failed
    // before the throw.
    setStatuses(storeId ? {} : { prepare: 'error' });
    setWarning(null);
    if (!storeId) throw new Error('We could not find your newly created store. Please go back and try again.');
    const closingWords = await downloadNewStore(storeId, {
      // Merges into the latest statuses, so quick reports in a row don't overwrite each other.
      onStep: (key, status) => setStatuses((before) => ({ ...before, [key]: status })),
      onProgress: setProgress,
      onWarning: setWarning,
    }).catch((failure) => {
      console.error('[BootstrapScreen] Failed to bootstrap store', failure);
      setProgress('Tap retry to try again.');
      // Without this the code below would treat the failure as a finished download.
      throw failure;
    });
    // If the person left, createdStoreId stays set, so coming back to the same store starts the
    // download again.
    if (!isShown.current) return;
    setProgress(closingWords);
    setIsDone(true);
    await noteDownloaded(storeId);
    await delay(TIME_TO_READ_MS);
    // Continue is already there during the pause; if it took the person away, this must not
    // navigate a second time.
    if (isShown.current) goOn();
  }

  const start = () => void run(download);
  // Only for the outlet that was just made: an address alone starts nothing.
  const startIfNew = useEffectEvent(() => {
    const { createdStoreId } = onboardingData();
    if (createdStoreId && createdStoreId === useAuthStore.getState().selectedStore?.id) start();
  });
  useEffect(() => {
    isShown.current = true;
    startIfNew();
    return () => {
      isShown.current = false;
    };
  }, []);

  return { statuses, progress, warning, error, isBusy, isDone, start, goOn };
}

function isOwnStoreFlow(): boolean {
  const { isAddingStoreForSelf, isCreatingFirstStore } = onboardingData();
  return Boolean(isAddingStoreForSelf || isCreatingFirstStore);
}

async function noteDownloaded(storeId: string): Promise<void> {
  useOnboardingStore.getState().goToNext();
  // Cleared so that opening this step later doesn't start another download by itself.
  updateOnboardingData({ createdStoreId: undefined });
  // The steps have asked for the papers: the first opening doesn't ask again.
  await ownerWizardService
    .markComplete(storeId)
    .catch((error) => console.warn('[BootstrapScreen] Failed to mark owner wizard complete after signup', error));
}

/**
 * The summary is for a fresh sign-up with a username. Somebody adding a store or making a first
 * one closes the open outlet and leaves instead.
 */
function goOn(): void {
  const showsSummary = !isOwnStoreFlow() && onboardingData().username;
  if (showsSummary) {
    openStep('account-summary');
    return;
  }
  void closeOpenOutlet();
  leaveOnboarding();
}
