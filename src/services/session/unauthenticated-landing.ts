import { getLocalDb, isFirstDatabaseUnderWay } from '@/db';
import { STORAGE_KEYS, secureStorage } from '@/lib/access/secure-storage';
import { delay } from '@/lib/dates/time';
import { keyValueStore } from '@/platform/storage/key-value';
import { logoutOrInvalidate, SIGN_IN_ROUTE } from '@/services/api/session-expiry';
import { getObservedPathname, replaceRoute } from '@/stores/navigation';

// Where somebody goes who isn't signed in: a device that was used before asks for the passcode, a new one says hello.

const WELCOME_ROUTE = '/auth/welcome';
const VISITED_KEY = 'auth:has_visited';

/** The database may still be opening when the application starts. */
const SECOND_LOOK_MS = 150;

type Landing = typeof SIGN_IN_ROUTE | typeof WELCOME_ROUTE;

/** Only the sign-in screen is remembered: a new device may be set up at any moment. */
let remembered: typeof SIGN_IN_ROUTE | null = null;

export async function resolveUnauthenticatedLanding(): Promise<Landing> {
  if (remembered) return remembered;
  if (!(await hasDevicePriorSetup())) {
    remembered = null;
    return WELCOME_ROUTE;
  }
  await markAppVisited();
  remembered = SIGN_IN_ROUTE;
  return remembered;
}

let underWay: Promise<void> | null = null;

/** At the start, the first route and the navigation check both ask for it: the screen is to be drawn once. */
export function navigateToUnauthenticatedLanding(): Promise<void> {
  underWay ??= resolveUnauthenticatedLanding()
    .then(replaceRoute)
    .finally(() => {
      underWay = null;
    });
  return underWay;
}

/**
 * On most screens the navigation check leads away as soon as the session ends. Whoever it has let stay goes now; a second
 * time would draw the sign-in screen anew, and lose the number that somebody has typed there meanwhile.
 */
export async function signOutAndLeave(): Promise<void> {
  const signedOutAt = getObservedPathname();
  await logoutOrInvalidate('[Session] Sign-out failed; ending the session on this device');
  if (getObservedPathname() === signedOutAt) await navigateToUnauthenticatedLanding();
}

/** Finds the landing out ahead of time, when the application starts. */
export function primeUnauthenticatedLanding(): void {
  void resolveUnauthenticatedLanding();
}

export function getCachedUnauthenticatedLanding(): Landing {
  return remembered ?? WELCOME_ROUTE;
}

/** Before the device's data is wiped. */
export function resetUnauthenticatedLandingCache(): void {
  remembered = null;
}

export async function hasDevicePriorSetup(): Promise<boolean> {
  if (await secureStorage.getItem(STORAGE_KEYS.CURRENT_STORE_ID)) return true;
  if (await hasLocalOutletOrUser()) return true;
  await delay(SECOND_LOOK_MS);
  return hasLocalOutletOrUser();
}

async function hasLocalOutletOrUser(): Promise<boolean> {
  try {
    if (await isFirstDatabaseUnderWay()) return false;
    const db = await getLocalDb();
    const found = await db.getFirstAsync<{ any: number }>(
      'SELECT EXISTS (SELECT 1 FROM stores) OR EXISTS (SELECT 1 FROM users) AS any',
    );
    return found?.any === 1;
  } catch {
    return false;
  }
}

export async function hasReturningWelcomeVisitor(): Promise<boolean> {
  const visited = await keyValueStore.getItem(VISITED_KEY).catch(() => null);
  return visited === '1';
}

export async function markAppVisited(): Promise<void> {
  await keyValueStore.setItem(VISITED_KEY, '1').catch(() => {});
}

/** The first welcome screen of a device leads with signing up, every later one with signing in. */
export async function resolveWelcomeCtaHierarchy(): Promise<'login-primary' | 'signup-primary'> {
  if (await hasReturningWelcomeVisitor()) return 'login-primary';
  await markAppVisited();
  return 'signup-primary';
}
