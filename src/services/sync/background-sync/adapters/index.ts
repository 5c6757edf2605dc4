import { getRuntimeTarget } from '@/platform/app/runtime';
import { registerBackgroundSync } from '../schedule';
import { attachDesktopHooks, type DesktopHookActions } from './desktop-hooks';

/** What differs between the targets in how sync is started. */
export interface SyncAdapter {
  name: string;
  registerBackgroundSync(): Promise<boolean>;
  /** Follows the window and the computer's sleep until the returned function is called. */
  attachLifecycleHooks?(actions?: DesktopHookActions): () => void;
}

const NATIVE: SyncAdapter = { name: 'native-sync-adapter', registerBackgroundSync };
const BROWSER: SyncAdapter = { name: 'web-browser-sync-adapter', registerBackgroundSync };
const DESKTOP: SyncAdapter = {
  name: 'electron-sync-adapter',
  registerBackgroundSync,
  attachLifecycleHooks: attachDesktopHooks,
};

export function getSyncAdapter(): SyncAdapter {
  const target = getRuntimeTarget();
  if (target === 'native') return NATIVE;
  return target === 'web-electron' ? DESKTOP : BROWSER;
}
