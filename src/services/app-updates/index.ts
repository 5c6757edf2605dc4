import { APP_VERSION } from '@/constants/version';
import { getRuntimeTarget } from '@/platform/runtime';
import { markCleanShutdown } from '@/services/session/shutdown-marks';
import { useAuthStore } from '@/stores/auth-store';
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

function startBackgroundChecks(): () => void {
  const timer = setInterval(() => void checkForUpdate(), CHECK_INTERVAL_MS);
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

/** Follows the release policy on every target. Only a page can take up a new version by itself: it loads anew. */
const adapter: Omit<UpdateAdapter, 'name'> = {
  startBackgroundChecks,
  checkForUpdate,
  onUpdateAvailable(listener) {
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
    };
  },
  async applyUpdate() {
    if (getRuntimeTarget() !== 'web-browser') {
      throw new Error('Install the new version of Vesk POS on this device, then open it again.');
    }
    await signOutBeforeAppUpdate();
    globalThis.location.reload();
  },
};

export function getUpdateAdapter(): UpdateAdapter {
  return { name: `${getRuntimeTarget()}-update-adapter`, ...adapter };
}
