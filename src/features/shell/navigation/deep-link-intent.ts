import { isAuthOnboardingScreen, normalizeNavPath, withoutQuery, withoutTrailingSlashes } from '@/lib/navigation/paths';
import { isRecord } from '@/lib/values/guards';
import { askedAddress } from '@/platform/screen/opening-address';
import { useAuthStore } from '@/stores/auth-store';

// A page opened at a deep path goes through signing in and the landings, which would throw that path away. It is kept
// for this browser tab, for a while, so that the person gets there in the end. Nothing of this happens on a device.

const STORAGE_KEY = 'pos:deep-link-intent';
export const DEEP_LINK_INTENT_TTL_MS = 900_000;
const DEEP_LINK_MAX_RESTORES = 2;
/** Landings may still take the person away for so long after they arrived. */
const DEEP_LINK_SETTLE_MS = 8000;

const LANDING_PATHS: readonly string[] = [
  '/',
  '/index',
  '/store',
  '/home',
  '/merchant',
  '/store-selection',
  '/switch-store',
  '/+not-found',
  '/auth',
];

interface Intent {
  path: string;
  /** When the page was opened, in milliseconds. */
  at: number;
  arrivedAt?: number;
  attempts?: number;
  /** Who was at the page when their session ended. Anybody else who signs in begins where their own work does. */
  userId?: string;
}

const withoutGroups = (path: string) => path.replaceAll(/\/\([^/)]*\)/g, '') || '/';

export function isLandingPath(path: string | null | undefined): boolean {
  if (!path) return true;
  const landing = withoutGroups(withoutTrailingSlashes(withoutQuery(path)));
  return LANDING_PATHS.includes(landing) || landing.startsWith('/auth/');
}

export function isRestorableDeepLink(path: string): boolean {
  return path.startsWith('/') && !path.startsWith('//') && !isLandingPath(path);
}

/** Before the first redirect replaces the address. */
export function captureInitialDeepLink(at = Date.now()): string | null {
  if (!globalThis.location) return null;
  const path = askedAddress();
  if (!isRestorableDeepLink(path)) return null;
  // A step on the way in, such as a wall or a waiting screen: whoever gets past it must not be brought back.
  if (isAuthOnboardingScreen(normalizeNavPath(path).slice(1))) return null;
  const left = read(at);
  write({ path, at, ...(left?.path === path && left.userId && { userId: left.userId }) });
  return path;
}

/** The page is loaded anew because this person's session has ended. */
export function keepPageFor(userId: string | undefined): void {
  const path = captureInitialDeepLink();
  if (path && userId) write({ path, at: Date.now(), userId });
}

export function peekDeepLinkIntent(now = Date.now()): string | null {
  return read(now)?.path ?? null;
}

export function takeDeepLinkIntent(now = Date.now()): string | null {
  const path = peekDeepLinkIntent(now);
  if (path) clearDeepLinkIntent();
  return path;
}

export function markDeepLinkArrived(arrivedAt = Date.now()): void {
  const intent = read(arrivedAt);
  if (intent && !intent.arrivedAt) write({ ...intent, arrivedAt });
}

export function deepLinkArrivedAt(now = Date.now()): number | null {
  return read(now)?.arrivedAt ?? null;
}

/** Whether the person may be brought back once more. */
export function recordDeepLinkRestore(now = Date.now()): boolean {
  const intent = read(now);
  if (!intent) return false;
  const attempts = (intent.attempts ?? 0) + 1;
  if (attempts > DEEP_LINK_MAX_RESTORES) {
    clearDeepLinkIntent();
    return false;
  }
  write({ ...intent, attempts });
  return true;
}

export type DeepLinkRestore = { action: 'arrived' } | { action: 'clear' } | { action: 'go'; href: string };

export function resolveDeepLinkRestore(at: {
  intent: string | null;
  pathname: string | null;
  inAuthFlow: boolean;
  arrivedAt: number | null;
  nowMs: number;
}): DeepLinkRestore | null {
  const { intent, pathname, inAuthFlow, arrivedAt, nowMs } = at;
  if (!intent || inAuthFlow) return null;
  const comparable = (path: string) => withoutTrailingSlashes(withoutQuery(path));
  if (pathname && comparable(pathname) === comparable(intent)) return arrivedAt ? null : { action: 'arrived' };
  const hasMovedOn = !isLandingPath(pathname);
  const hasSettled = arrivedAt !== null && nowMs - arrivedAt > DEEP_LINK_SETTLE_MS;
  return hasMovedOn || hasSettled ? { action: 'clear' } : { action: 'go', href: intent };
}

function read(now: number): Intent | null {
  const intent = parse();
  if (!intent) return null;
  const signedInId = useAuthStore.getState().user?.id;
  const isTheirs = !intent.userId || !signedInId || intent.userId === signedInId;
  if (isTheirs && isRestorableDeepLink(intent.path) && now - intent.at <= DEEP_LINK_INTENT_TTL_MS) return intent;
  clearDeepLinkIntent();
  return null;
}

function parse(): Intent | null {
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? 'null');
    if (!isRecord(stored)) return null;
    const { path, at, arrivedAt, attempts, userId } = stored;
    return {
      path: typeof path === 'string' ? path : '',
      at: Number(at),
      ...(typeof arrivedAt === 'number' && { arrivedAt }),
      ...(typeof attempts === 'number' && { attempts }),
      ...(typeof userId === 'string' && { userId }),
    };
  } catch {
    // Without the browser's storage nothing is remembered.
    return null;
  }
}

function write(intent: Intent): void {
  try {
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify(intent));
  } catch {
    // The person then starts at the landing.
  }
}

export function clearDeepLinkIntent(): void {
  try {
    sessionStorage.removeItem(STORAGE_KEY);
  } catch {
    // There is nothing to clear.
  }
}
