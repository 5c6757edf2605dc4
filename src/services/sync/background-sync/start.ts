import { cancelTrailingSync, installSyncEngine, type RunSyncCycle } from '@/services/local-write/sync-calls';
import { getSyncAdapter } from './adapters';
import type { DesktopHookActions } from './adapters/desktop-hooks';
import { syncForAllTabs } from './other-tabs';
import { ensureGateBReleaseListeners } from './recovery';
import { countLocalWrites } from './upkeep/outbox-counts';

/** The engine loads with the first cycle: the first screen doesn't wait for its code. */
const runSyncCycle: RunSyncCycle = async (trigger, options) => {
  const engine = await import('./engine');
  return engine.runSyncCycle(trigger, options);
};

/**
 * Starts sync for the running application: from here on every request for a sync is answered, and the platform starts
 * one from time to time. The returned function stops what can start a cycle; one that runs is left to its end.
 */
export function startSyncEngine(actions: DesktopHookActions = {}): () => void {
  installSyncEngine(runSyncCycle);
  const adapter = getSyncAdapter();
  void adapter.registerBackgroundSync();
  const detach = adapter.attachLifecycleHooks?.(actions);
  const stopReleasing = ensureGateBReleaseListeners();
  const stopForTabs = syncForAllTabs();
  const stopCounting = countLocalWrites();
  return () => {
    detach?.();
    stopReleasing();
    stopForTabs();
    stopCounting();
    cancelTrailingSync();
    installSyncEngine(null);
  };
}
