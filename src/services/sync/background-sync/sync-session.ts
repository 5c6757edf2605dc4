import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { throwIfAborted } from '@/lib/async/abort';
import { normalizeId } from '@/lib/ids/normalize-id';
import { getSessionTokenIssuedAtMs, getSessionTokenUserId } from '@/lib/session/session-token';
import { authService } from '@/services/access/auth';
import { readMemberStanding } from '@/services/access/membership';
import { currentSyncStoreId, syncService } from '@/services/sync/outbox';
import { useAuthStore } from '@/stores/auth-store';
import type { ActiveSessionContext } from './cycle-context';

export const SESSION_EXPIRED_MESSAGE = 'Session expired. Please sign in again to continue syncing changes.';

/** The session as it stands now. What can't be read counts as absent. */
export async function readActiveAuthSessionContext(): Promise<ActiveSessionContext> {
  const [token, storedUserId, storeId] = await Promise.all([
    secureStorage.getAuthToken(),
    secureStorage.getUserId(),
    currentSyncStoreId(),
  ]);
  const userId =
    normalizeId(storedUserId) ??
    normalizeId(getSessionTokenUserId(token)) ??
    normalizeId(useAuthStore.getState().user?.id);
  return { userId, storeId, tokenIat: getSessionTokenIssuedAtMs(token) };
}

/**
 * An outlet that was opened without the server left the session at the one from before: it follows now. Where none is
 * open, as in the Control Centre, it goes from one outlet whose work waits here to the next.
 */
export async function followOpenOutlet(): Promise<ActiveSessionContext> {
  const session = await readActiveAuthSessionContext();
  const openStoreId = await secureStorage.getCurrentStoreId();
  const storeId = openStoreId ? !session.storeId && openStoreId : await findNextWaitingOutlet(session);
  if (!storeId) return session;
  await authService.moveSessionTo(storeId);
  return readActiveAuthSessionContext();
}

/** None where an outlet is open: its cycles serve it alone. */
export async function findNextWaitingOutlet({ userId, storeId }: ActiveSessionContext): Promise<string | null> {
  if (!userId || (await secureStorage.getCurrentStoreId())) return null;
  const queues = await syncService.listQueueCountsByOutlet();
  const waiting = queues.flatMap((outlet) => (outlet.pending > 0 ? [outlet.storeId] : []));
  const next = waiting.indexOf(storeId ?? '') + 1;
  for (const id of [...waiting.slice(next), ...waiting.slice(0, next)]) {
    if (id !== storeId && (await readMemberStanding(id, userId)) === 'active') return id;
  }
  return null;
}

/**
 * Runs a request of the cycle, and once more with a new token when the server no longer knows the session. Cycles run
 * without anybody looking, so the API client must not answer a 401 by signing out: pass it `skipSessionInvalidation`.
 */
export async function runSyncRequestWithAuthRefresh<T>(
  request: (tokenOverride: string | null) => Promise<T>,
  signal?: AbortSignal,
): Promise<T> {
  try {
    return await request(null);
  } catch (error) {
    if (signal?.aborted || !(error instanceof ApiError) || error.statusCode !== 401) throw error;
    const outcome = await authService.refreshSession();
    throwIfAborted(signal);
    const token = outcome === 'refreshed' ? await secureStorage.getAuthToken() : null;
    if (!token) throw error;
    return request(token);
  }
}

export type SessionCheck = Awaited<ReturnType<typeof authService.ensureActiveServerSession>>;

/** Lets the till show whether the server backs its session. Only a sure "no" asks for the passcode again. */
export function updateAuthModeAfterSessionCheck(outcome: SessionCheck, conclusive: boolean): void {
  try {
    const { user, authMode, setAuthMode } = useAuthStore.getState();
    if (!user) return;
    const isBacked = outcome === 'active' || outcome === 'refreshed';
    const next = isBacked ? 'online' : outcome === 'missing' && conclusive ? 'reauth_required' : authMode;
    if (next !== authMode) setAuthMode(next);
  } catch (error) {
    console.warn('[backgroundSync] Failed to update auth mode after session check', error);
  }
}
