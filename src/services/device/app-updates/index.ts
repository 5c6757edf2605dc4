/*
 * Picks the way of updating that fits where the app runs: a package on native, the shell's updater
 * on the desktop, a page reload service in the browser. Callers get the same UpdateAdapter
 * interface in each case. The desktop code is imported only when its adapter is needed.
 */
import { getRuntimeTarget, type RuntimeTarget } from '@/platform/app/runtime';
import { adapterOnDemand } from './adapter-on-demand';
import { readyForUpdate } from './before-update';
import { nativeAdapter } from './native-adapter';
import { pwaUpdateService } from './pwa-update-service';
import type { UpdateAdapter } from './types';

export { blocksUpdate, FINISH_SALE_TITLE, OPEN_SALE_TEXT } from './open-sale';
export { type AppReleasePolicy, fetchAppReleasePolicy, parseVersionNumeric } from './release-policy';
export type { ApplyUpdateOptions, UpdateAdapter, UpdateCheckResult, UpdatePhase } from './types';

const CHECK_INTERVAL_MS = 300_000;

function checkRegularly(check: () => Promise<unknown>): () => void {
  const timer = setInterval(() => void check(), CHECK_INTERVAL_MS);
  return () => clearInterval(timer);
}

const webAdapter: UpdateAdapter = {
  name: 'web-browser-update-adapter',
  startBackgroundChecks() {
    pwaUpdateService.initialize();
    // The returned function ends the timer only; what initialize set up stays.
    return checkRegularly(() => pwaUpdateService.checkForUpdate());
  },
  checkForUpdate: () => pwaUpdateService.checkForUpdate(),
  onUpdateAvailable: (listener) => pwaUpdateService.onUpdateAvailable(listener),
  async applyUpdate({ requiredUpdate: isRequired } = {}) {
    // Preparation goes first, so if it fails nobody has been signed out for an update that can't
    // come. The sign-out in readyForUpdate comes last before the update itself.
    await pwaUpdateService.prepareUpdate();
    await readyForUpdate({ isRequired });
    await pwaUpdateService.applyUpdate();
  },
};

const ADAPTERS: Record<RuntimeTarget, UpdateAdapter> = {
  // Scripts and tests count as native too, and have no package.
  native: nativeAdapter ?? webAdapter,
  'web-electron': adapterOnDemand(
    'electron-update-adapter',
    async () => (await import('./desktop-adapter')).desktopAdapter,
  ),
  'web-browser': webAdapter,
};

export function getUpdateAdapter(): UpdateAdapter {
  return ADAPTERS[getRuntimeTarget()];
}
