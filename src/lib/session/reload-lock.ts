import type { RuntimeTarget } from '@/platform/app/runtime';
import { isPosPwaReloadPasscodeLockEnabled } from './session-policy';

/** In the browser's own storage, because the lock must stand before anything else of the page has loaded. */
export const PWA_RELOAD_LOCK_KEY = 'session:pwa_require_lock_v1';

const browserStorage = () => (typeof localStorage === 'undefined' ? null : localStorage);

export function readPwaReloadLockFlag(): boolean {
  try {
    return browserStorage()?.getItem(PWA_RELOAD_LOCK_KEY) === '1';
  } catch {
    return false;
  }
}

export function markPwaReloadLockRequired(): void {
  if (!isPosPwaReloadPasscodeLockEnabled()) return;
  try {
    browserStorage()?.setItem(PWA_RELOAD_LOCK_KEY, '1');
  } catch (error) {
    console.warn('[PwaReloadLock] Failed to mark reload lock', error);
  }
}

export function clearPwaReloadLockRequired(): void {
  try {
    browserStorage()?.removeItem(PWA_RELOAD_LOCK_KEY);
  } catch (error) {
    console.warn('[PwaReloadLock] Failed to clear reload lock', error);
  }
}

/** A browser keeps the session over a reload, so whoever reloads the page proves first that it is theirs. */
export function shouldLockPreservedPwaSession(session: {
  runtime: RuntimeTarget;
  hasStoredCredentials: boolean;
}): boolean {
  return isPosPwaReloadPasscodeLockEnabled() && session.runtime === 'web-browser' && session.hasStoredCredentials;
}
