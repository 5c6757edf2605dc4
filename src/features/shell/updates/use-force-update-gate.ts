import { useState } from 'react';
import { useUpdateInfo } from '@/components/use-app-update-status';
import { getUpdateAdapter } from '@/services/app-updates';

const percentOf = (fraction: number) => (Number.isFinite(fraction) ? Math.round(fraction * 100) : 0);

/** Whether the release policy lets nobody go on with this version, and how far the required one is. */
export function useForceUpdateGate() {
  const info = useUpdateInfo();
  const [startedPercent, setStartedPercent] = useState<number | null>(null);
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
    downloadPercent: startedPercent ?? (reported === undefined ? undefined : Math.round(reported)),
    applyUpdate,
  };
}
