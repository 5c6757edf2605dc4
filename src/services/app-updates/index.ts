import { APP_VERSION } from '@/constants/version';
import { getRuntimeTarget, type RuntimeTarget } from '@/platform/runtime';
import { adapterOnDemand } from './adapter-on-demand';
import { backupBeforeApplyUpdate, signOutBeforeAppUpdate } from './before-update';
import { pwaUpdateService } from './pwa-update-service';
import { fetchAppReleasePolicy } from './release-policy';
import type { UpdateAdapter, UpdateCheckResult } from './types';

export { OPEN_SALE_TEXT } from './open-sale-text';
export { type AppReleasePolicy, fetchAppReleasePolicy, parseVersionNumeric } from './release-policy';
export type { ApplyUpdateOptions, UpdateAdapter, UpdateCheckResult, UpdatePhase } from './types';

const CHECK_INTERVAL_MS = 300_000;

const listeners = new Set<(info: UpdateCheckResult) => void>();

let running: Promise<UpdateCheckResult> | null = null;

/** The gate, the drawer and the chip all ask when they appear: one answer serves them. */
function checkForUpdate(): Promise<UpdateCheckResult> {
  running ??= askServer().finally(() => {
    running = null;
  });
  return running;
}

async function askServer(): Promise<UpdateCheckResult> {
  const policy = await fetchAppReleasePolicy();
  const info: UpdateCheckResult = {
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
    await backupBeforeApplyUpdate();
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

const ADAPTERS: Record<RuntimeTarget, UpdateAdapter> = {
  native: policyAdapter,
  'web-electron': adapterOnDemand(
    'electron-update-adapter',
    async () => (await import('./desktop-adapter')).desktopAdapter,
  ),
  'web-browser': webAdapter,
};

export function getUpdateAdapter(): UpdateAdapter {
  return ADAPTERS[getRuntimeTarget()];
}
