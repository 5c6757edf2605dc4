import { APP_VERSION } from '@/constants/version';
import { getRuntimeTarget } from '@/platform/runtime';
import { markCleanShutdown } from '@/services/session/shutdown-marks';
import { useAuthStore } from '@/stores/auth-store';
import { pwaUpdateService } from './pwa-update-service';
import { fetchAppReleasePolicy } from './release-policy';
import type { UpdateAdapter, UpdateInfo } from './types';

export { type AppReleasePolicy, fetchAppReleasePolicy, parseVersionNumeric } from './release-policy';
export type { ApplyUpdateOptions, UpdateAdapter, UpdateInfo, UpdatePhase } from './types';

const CHECK_INTERVAL_MS = 300_000;

const listeners = new Set<(info: UpdateInfo) => void>();

let running: Promise<UpdateInfo> | null = null;

/** The gate, the drawer and the chip all ask when they appear: one answer serves them. */
function checkForUpdate(): Promise<UpdateInfo> {
  running ??= askServer().finally(() => {
    running = null;
  });
  return running;
}

async function askServer(): Promise<UpdateInfo> {
  const policy = await fetchAppReleasePolicy();
  const info: UpdateInfo = {
    currentVersion: APP_VERSION,
    latestVersion: policy?.latestVersion ?? APP_VERSION,
    // An update that nobody here can install is no offer; a required one must be told all the same.
    updateAvailable: policy?.forceUpdate ?? false,
    forceUpdate: policy?.forceUpdate ?? false,
    releaseNotes: policy?.releaseNotes,
  };
  // Without an answer nothing new is known: whoever was told of an update keeps it.
  if (policy) for (const listener of [...listeners]) listener(info);
  return info;
}

function checkRegularly(check: () => Promise<unknown>): () => void {
  const timer = setInterval(() => void check(), CHECK_INTERVAL_MS);
  return () => clearInterval(timer);
}

/** The start after an update is no unclean one, and nobody inherits the session. A failure stops no update. */
async function signOutBeforeAppUpdate(): Promise<void> {
  try {
    const { isAuthenticated, logout } = useAuthStore.getState();
    if (isAuthenticated) await logout();
    await markCleanShutdown();
  } catch (error) {
    console.warn('[AppUpdate] Sign-out before update failed (continuing with update)', error);
  }
}

const webAdapter: UpdateAdapter = {
  name: 'web-browser-update-adapter',
  startBackgroundChecks() {
    pwaUpdateService.initialize();
    return checkRegularly(() => pwaUpdateService.checkForUpdate());
  },
  checkForUpdate: () => pwaUpdateService.checkForUpdate(),
  onUpdateAvailable: (listener) => pwaUpdateService.onUpdateAvailable(listener),
  async applyUpdate() {
    await pwaUpdateService.prepareUpdate();
    await signOutBeforeAppUpdate();
    await pwaUpdateService.applyUpdate();
  },
};

/** Follows the release policy alone, until this target can install an update by itself. */
const policyAdapter: UpdateAdapter = {
  name: `${getRuntimeTarget()}-update-adapter`,
  startBackgroundChecks: () => checkRegularly(checkForUpdate),
  checkForUpdate,
  onUpdateAvailable(listener) {
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
    };
  },
  async applyUpdate() {
    throw new Error('Install the new version of Vesk POS on this device, then open it again.');
  },
};

export function getUpdateAdapter(): UpdateAdapter {
  return getRuntimeTarget() === 'web-browser' ? webAdapter : policyAdapter;
}
