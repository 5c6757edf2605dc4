import { useState } from 'react';
import { useUpdateInfo } from '@/components/status/use-app-update-status';
import { getUpdateAdapter } from '@/services/device/app-updates';
import { isDownloadUnderWay, useApkDownloadStore } from '@/stores/apk-download-store';

const percentOf = (fraction = 0) => (Number.isFinite(fraction) ? Math.round(fraction * 100) : 0);

/** Whether the release policy lets nobody go on with this version, and how far the required one is. */
export function useForceUpdateGate() {
  const info = useUpdateInfo();
  const [startedPercent, setStartedPercent] = useState<number | null>(null);
  // Whoever began the download of a package, it shows for as long as it lasts, and no longer: then the button is due.
  const packagePercent = useApkDownloadStore(({ phase, progress }) =>
    isDownloadUnderWay(phase) ? percentOf(progress?.progress) : null,
  );
  const downloadPaused = useApkDownloadStore(({ phase }) => phase === 'paused');
  const reported = info?.phase === 'downloading' ? info.downloadPercent : undefined;
  const mustUpdate = info?.forceUpdate ?? false;

  const applyUpdate = async () => {
    setStartedPercent(0);
    try {
      await getUpdateAdapter().applyUpdate({
        requiredUpdate: mustUpdate,
        onProgress: ({ progress }) => setStartedPercent(percentOf(progress)),
      });
    } finally {
      setStartedPercent(null);
    }
  };
  return {
    mustUpdate,
    latestVersion: info?.latestVersion,
    downloadPercent: packagePercent ?? startedPercent ?? (reported === undefined ? undefined : Math.round(reported)),
    downloadPaused,
    applyUpdate,
  };
}
