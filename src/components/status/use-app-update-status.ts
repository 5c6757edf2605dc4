/*
 * Holds the latest word on app updates and turns it into flags for a notice, along with the action
 * that installs one. `useUpdateInfo` listens to the adapter and asks it once; `useAppUpdateStatus`
 * reads the phase from what is held.
 */
import { useEffect, useState } from 'react';
import { mayEndSession } from '@/components/navigation/may-end-session';
import { showAlert } from '@/components/overlays/alerts';
import {
  blocksUpdate,
  FINISH_SALE_TITLE,
  getUpdateAdapter,
  OPEN_SALE_TEXT,
  type UpdateCheckResult,
} from '@/services/device/app-updates';

/** Follows the target's updates: once asked for, then as they are published. What comes last is held. */
export function useUpdateInfo(): UpdateCheckResult | null {
  const [info, setInfo] = useState<UpdateCheckResult | null>(null);
  useEffect(() => {
    // The check can't be called off, so an answer that comes after unmounting is dropped by this
    // flag.
    let isMounted = true;
    const adapter = getUpdateAdapter();
    const hold = (next: UpdateCheckResult) => {
      if (isMounted) setInfo(next);
    };
    // Subscribed before the check starts, so that nothing published while it runs is missed.
    const unsubscribe = adapter.onUpdateAvailable(hold);
    adapter.checkForUpdate().then(hold, () => {
      // The next check may succeed.
    });
    return () => {
      isMounted = false;
      unsubscribe();
    };
  }, []);
  return info;
}

export function useAppUpdateStatus() {
  const updateInfo = useUpdateInfo();
  const phase = updateInfo?.phase ?? 'idle';
  const isDownloading = phase === 'downloading' || phase === 'checking' || phase === 'available';
  const isReady = phase === 'downloaded';
  const isVisible = isDownloading || isReady || (updateInfo?.updateAvailable ?? false);

  const applyUpdate = async () => {
    // An open sale holds back an ordinary update but not a forced one. Both still have to pass
    // `mayEndSession`.
    if (blocksUpdate() && !updateInfo?.forceUpdate) {
      return showAlert(FINISH_SALE_TITLE, OPEN_SALE_TEXT);
    }
    if (await mayEndSession()) await getUpdateAdapter().applyUpdate({ requiredUpdate: updateInfo?.forceUpdate });
  };
  return { updateInfo, isVisible, isReady, isDownloading, applyUpdate };
}
