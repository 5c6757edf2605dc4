/*
 * Wraps an adapter so that each operation first awaits load(). The two that return a stop function
 * must do so before the code is there, so startOnceLoaded hands out its own.
 */
import type { UpdateAdapter } from './types';

type Operations = Omit<UpdateAdapter, 'name'>;

/** An adapter whose code comes with its first use, so that a browser never loads that of another target. */
export function adapterOnDemand(name: string, load: () => Promise<Operations>): UpdateAdapter {
  const startOnceLoaded = (start: (adapter: Operations) => () => void) => {
    let isWanted = true;
    let stop: (() => void) | undefined;
    load().then(
      (adapter) => {
        // If the caller stopped during loading, the adapter is never started; if later, its own
        // stop function is called.
        if (isWanted) stop = start(adapter);
      },
      (error: unknown) => console.warn(`[AppUpdate] Could not load ${name}`, error),
    );
    return () => {
      isWanted = false;
      stop?.();
    };
  };
  return {
    name,
    startBackgroundChecks: () => startOnceLoaded((adapter) => adapter.startBackgroundChecks()),
    checkForUpdate: async () => (await load()).checkForUpdate(),
    onUpdateAvailable: (listener) => startOnceLoaded((adapter) => adapter.onUpdateAvailable(listener)),
    applyUpdate: async (options) => (await load()).applyUpdate(options),
  };
}
