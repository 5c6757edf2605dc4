import { useState } from 'react';
import { mayLeavePage } from '@/components/navigation/safe-back';
import { DOWNLOAD_PAGE_URL } from '@/constants/deployment';
import { links } from '@/platform/links';
import {
  apkUpdateService,
  DOWNLOAD_CANCELLED,
  findPackageUrl,
  isPackageMissing,
  NOT_THERE_YET,
} from '@/services/device/app-updates/apk';
import { type ReinstallInfo, updateService } from '@/services/device/app-updates/update-service';
import { isDownloadUnderWay, useApkDownloadStore } from '@/stores/apk-download-store';

export type UpdateStage = 'offer' | 'preparing' | 'downloading' | 'paused' | 'installing';

/** Takes a person through the download and the install of a release, and says where they stand. */
export function usePackageUpdate(release: ReinstallInfo, onInstallerOpened: () => void) {
  const { phase, progress } = useApkDownloadStore();
  /** Where they stand whenever no download is under way: before it, or after it. */
  const [step, setStep] = useState<'offer' | 'preparing' | 'installing'>('offer');
  const [problem, setProblem] = useState('');
  const isUnderWay = isDownloadUnderWay(phase);
  if (isUnderWay && step === 'preparing') setStep('installing');

  /** In the browser: the page that the build names, else the package itself. */
  const downloadManually = async () => {
    if (!(await mayLeavePage())) return;
    if (DOWNLOAD_PAGE_URL) return updateService.openDownloadPage(true);
    const url = await findPackageUrl(release.downloadUrl);
    if (!url) return setProblem(NOT_THERE_YET);
    await links.open(url).catch(() => setProblem(NOT_THERE_YET));
  };

  const start = async () => {
    if (!apkUpdateService.isSupported()) return downloadManually();
    if (!(await mayLeavePage())) return;
    setProblem('');
    setStep('preparing');
    const result = await apkUpdateService.downloadAndInstall(release);
    if (!result.success && result.error === DOWNLOAD_CANCELLED) return;
    setStep('offer');
    if (result.success) onInstallerOpened();
    else setProblem(isPackageMissing(result.error) ? NOT_THERE_YET : result.error);
  };

  const cancel = () => {
    setStep('offer');
    return apkUpdateService.cancelDownload();
  };

  const stage: UpdateStage = isUnderWay ? phase : step;
  return { stage, progress: isUnderWay ? progress : null, problem, start, cancel, downloadManually };
}
