import { createStore } from 'zustand';
import { showAlert } from '@/components/overlays/alerts';
import { APP_VERSION } from '@/constants/version';
import { fetchAppReleasePolicy, parseVersionNumeric } from '@/services/device/app-updates';
import { apkUpdateService } from '@/services/device/app-updates/apk';
import { type ReinstallInfo, updateService } from '@/services/device/app-updates/update-service';

export interface CheckRules {
  checkIntervalMinutes: number;
  autoShowModal: boolean;
}

interface PromptState {
  updateInfo: ReinstallInfo | null;
  showModal: boolean;
  isChecking: boolean;
}

/** Whether a new package is on offer, and whether its dialog shows. */
export function createReinstallPrompt() {
  const store = createStore<PromptState>()(() => ({ updateInfo: null, showModal: false, isChecking: false }));
  let lastCheckAt = 0;

  async function checkForUpdate({ checkIntervalMinutes, autoShowModal }: CheckRules): Promise<ReinstallInfo | null> {
    if (Date.now() - lastCheckAt < checkIntervalMinutes * 60_000) {
      console.info('[useNativeUpdate] Skipping check - too soon');
      return store.getState().updateInfo;
    }
    lastCheckAt = Date.now();
    store.setState({ isChecking: true });
    try {
      const updateInfo = await findOffer();
      if (updateInfo) store.setState(({ showModal }) => ({ updateInfo, showModal: showModal || autoShowModal }));
      // An update that went on behind a vanished dialog would end in a sign-out in the middle of a sale.
      else if (!apkUpdateService.isUpdating()) store.setState({ updateInfo: null, showModal: false });
      return updateInfo;
    } catch (error) {
      console.warn('[useNativeUpdate] Check failed:', error);
      return null;
    } finally {
      store.setState({ isChecking: false });
    }
  }

  /** For a person who asks. False when nothing could be shown to them. */
  async function showUpdateModal(): Promise<boolean> {
    const offer =
      store.getState().updateInfo ?? (await checkForUpdate({ checkIntervalMinutes: 0, autoShowModal: true }));
    if (!offer) return tellIfUpToDate();
    store.setState({ showModal: true });
    return true;
  }

  return { store, checkForUpdate, showUpdateModal, dismissModal: () => store.setState({ showModal: false }) };
}

async function findOffer(): Promise<ReinstallInfo | null> {
  const [policy, info] = await Promise.all([fetchAppReleasePolicy(APP_VERSION), updateService.checkForReinstall()]);
  // A required update is the gate's matter.
  if (policy?.forceUpdate || info.forceUpdate) return null;
  if (!info.reinstallRequired || isAlreadyOnLatest(info)) return null;
  console.info('[useNativeUpdate] Native update required:', info);
  return info;
}

/** A newer runtime alone would offer the person the very version that they have. */
function isAlreadyOnLatest({ currentVersion, currentRuntimeVersion, latestVersion }: ReinstallInfo): boolean {
  const running = currentVersion || currentRuntimeVersion;
  const latest = parseVersionNumeric(latestVersion || running);
  return latest > 0 && parseVersionNumeric(running) >= latest;
}

async function tellIfUpToDate(): Promise<boolean> {
  const policy = await fetchAppReleasePolicy(APP_VERSION);
  if (!policy || policy.updateAvailable) return false;
  const { currentVersion, latestVersion } = policy;
  showAlert(
    'Up to date',
    `You're running the latest version (v${currentVersion}).\n\nThis matches Quarvel (v${latestVersion}).`,
  );
  return true;
}
