import { secureStorage } from '@/lib/access/secure-storage';
import { shouldLockPreservedPwaSession } from '@/lib/session/reload-lock';
import { subscribeToAppState } from '@/platform/app/app-state';
import { getRuntimeTarget, type RuntimeTarget } from '@/platform/app/runtime';
import { keyValueStore } from '@/platform/storage/key-value';
import { authService } from '@/services/access/auth';
import { logoutOrInvalidate } from '@/services/api/session-expiry';
import { useAuthStore } from '@/stores/auth-store';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { isAwaitingPasscode } from './sign-up/awaiting-passcode';

/** "1" after a run that signed out and quit, "0" while one is running: so a crash, too, leaves "0" behind. */
const CLEAN_SHUTDOWN_KEY = 'session:clean_shutdown_v1';

/** When the application last asked for a reload of its own. The next start uses it up. */
const OWN_RELOAD_KEY = 'session:own_reload_v1';
const OWN_RELOAD_MS = 60_000;

/** A reload that the person asked for here ends no session. Called right before it. */
export const markOwnReload = (): Promise<void> => keyValueStore.setItem(OWN_RELOAD_KEY, String(Date.now()));

async function takeOwnReload(): Promise<boolean> {
  const at = Number(await keyValueStore.getItem(OWN_RELOAD_KEY));
  if (at) await keyValueStore.removeItem(OWN_RELOAD_KEY);
  return Math.abs(Date.now() - at) < OWN_RELOAD_MS;
}

export async function markCleanShutdown(): Promise<void> {
  await mark('1', '[SessionShutdown] Failed to mark clean shutdown');
}

export async function markUncleanShutdown(): Promise<void> {
  await mark('0', '[SessionShutdown] Failed to mark unclean shutdown');
}

async function mark(value: '0' | '1', failure: string): Promise<void> {
  try {
    await keyValueStore.setItem(CLEAN_SHUTDOWN_KEY, value);
  } catch (error) {
    console.warn(failure, error);
  }
}

/**
 * A phone ends applications that nobody looks at without a word, so from the moment this one is left the run counts as
 * unclean. The returned function ends that.
 */
export function installQuitSignOutGuard(): () => void {
  return subscribeToAppState((state) => {
    if (state !== 'active') void markUncleanShutdown();
  });
}

/** The desktop window closes for good: nobody stays signed in behind it. Never fails. */
export async function signOutOnAppQuit(): Promise<void> {
  try {
    const { isAuthenticated, logout } = useAuthStore.getState();
    if (isAuthenticated) {
      console.info('[SessionShutdown] Signing out on app quit');
      await logout();
      await authService.serverHeardOfSignOut();
    }
  } catch (error) {
    console.error('[SessionShutdown] signOutOnAppQuit failed', error);
  }
  await markCleanShutdown();
}

/** In a browser tab a reload is part of the day's work; anywhere else the application was ended. */
export function shouldPreserveSessionAcrossReload(target: RuntimeTarget): boolean {
  return target === 'web-browser';
}

let hasRun = false;

/** On a shared till nobody inherits a session that its owner didn't end. Runs once, before the session is taken up. */
export async function enforceLoginAfterUncleanShutdown(): Promise<void> {
  if (hasRun) return;
  hasRun = true;
  try {
    const runtime = getRuntimeTarget();
    const isOwnReload = await takeOwnReload();
    if (isOwnReload || shouldPreserveSessionAcrossReload(runtime)) await lockPreservedSession(runtime, isOwnReload);
    else await endSessionAfterUncleanShutdown();
  } catch (error) {
    console.error('[SessionShutdown] enforceLoginAfterUncleanShutdown failed', error);
  }
}

async function lockPreservedSession(runtime: RuntimeTarget, isOwnReload: boolean): Promise<void> {
  const tokens = await Promise.all([secureStorage.getAuthToken(), secureStorage.getRefreshToken()]);
  const hasStoredCredentials = tokens.some(Boolean) || useAuthStore.getState().isAuthenticated;
  const { lock, unlock } = useSessionLockStore.getState();
  const isLeftOpen = isOwnReload
    ? !hasStoredCredentials
    : !shouldLockPreservedPwaSession({ runtime, hasStoredCredentials });
  if (isLeftOpen) return unlock();
  if (await isAwaitingPasscode(await secureStorage.getUserId())) return unlock();
  console.info('[SessionShutdown] PWA reload — keeping session and requiring passcode lock');
  lock('reload');
}

async function endSessionAfterUncleanShutdown(): Promise<void> {
  if ((await keyValueStore.getItem(CLEAN_SHUTDOWN_KEY)) === '1') return markUncleanShutdown();
  if (!useAuthStore.getState().isAuthenticated && !(await secureStorage.getAuthToken())) return;
  // Signed out, nobody could get into that account again, nor make another one with the same number.
  if (await isAwaitingPasscode(await secureStorage.getUserId())) return;

  console.warn('[SessionShutdown] Unclean exit detected — clearing session');
  await logoutOrInvalidate('[SessionShutdown] logout() failed; invalidating locally', 'Please sign in again.');
}

export function forgetUncleanShutdownCheckForTests(): void {
  hasRun = false;
}
