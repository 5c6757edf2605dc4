import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError, refusedWith } from '@/lib/api/api-error';
import { isOnline } from '@/lib/network';
import { getSessionTokenUserId, isSessionTokenExpired } from '@/lib/session/session-token';
import { isQvStaffSessionActive } from '@/lib/session/staff-embed';
import { apiClient } from '@/services/api';
import { bearer } from '@/services/api/authorization';
import { provideTokenRenewal, type SessionRefreshResult } from '@/services/api/session-answers';
import { rememberOpenStore } from './open-store';
import { runGuardedRefresh } from './refresh-guard';
import { invalidateUserStoresCache } from './user-stores';

export type { SessionRefreshResult } from '@/services/api/session-answers';

const LOGOUT_TIMEOUT_MS = 2500;

/** The stored access token while it can still be used. */
export async function liveToken(): Promise<string | null> {
  const token = await secureStorage.getAuthToken();
  return isSessionTokenExpired(token) ? null : token;
}

export async function requireToken(given?: string): Promise<string> {
  const token = given ?? (await secureStorage.getAuthToken());
  if (!token) throw new ApiError('Not authenticated', 401);
  return token;
}

export async function isAuthenticated(): Promise<boolean> {
  return (await liveToken()) !== null;
}

export async function ensureActiveServerSession(): Promise<'active' | SessionRefreshResult> {
  return (await isAuthenticated()) ? 'active' : refreshSession();
}

/** Renews the access token, once for all callers and tabs that ask at the same time. */
export async function refreshSession(): Promise<SessionRefreshResult> {
  const before = await secureStorage.getRefreshToken();
  return runGuardedRefresh(rotateRefreshToken, async () => {
    const now = await secureStorage.getRefreshToken();
    return Boolean(now) && now !== before && (await isAuthenticated());
  });
}

provideTokenRenewal(refreshSession);

interface TokenAnswer {
  token?: string;
  refresh_token?: string;
  session_id?: string;
}

export async function rotateRefreshToken(): Promise<SessionRefreshResult> {
  const refreshToken = await secureStorage.getRefreshToken();
  if (!refreshToken) return 'missing';
  try {
    const answer = await apiClient.post<TokenAnswer | undefined>(
      '/auth/refresh',
      { refresh_token: refreshToken },
      undefined,
      { skipSessionInvalidation: true },
    );
    if (!answer?.token) {
      console.warn('[AuthService] Refresh response did not contain an access token');
      return 'unavailable';
    }
    if (!(await isStillStored(refreshToken))) return outcomeOfNewerSession();
    const sessionId = answer.session_id?.trim();
    await Promise.all([
      secureStorage.setAuthToken(answer.token),
      storeRefreshToken(answer.refresh_token),
      sessionId && secureStorage.setAuthSessionId(sessionId),
    ]);
    console.info('[AuthService] Server session refreshed');
    return 'refreshed';
  } catch (error) {
    if (refusedWith(error, 401)) {
      if (!(await isStillStored(refreshToken))) return outcomeOfNewerSession();
      await clearServerSession();
      console.warn('[AuthService] Refresh session is no longer valid');
      return 'missing';
    }
    console.warn('[AuthService] Server session refresh unavailable', error);
    return 'unavailable';
  }
}

const isStillStored = async (refreshToken: string) => (await secureStorage.getRefreshToken()) === refreshToken;

/** Somebody signed in or out while the answer was on its way: it must not touch the session that stands now. */
const outcomeOfNewerSession = async (): Promise<SessionRefreshResult> =>
  (await isAuthenticated()) ? 'refreshed' : 'missing';

export async function storeRefreshToken(token: string | null | undefined): Promise<void> {
  const trimmed = token?.trim();
  await (trimmed ? secureStorage.setRefreshToken(trimmed) : secureStorage.clearRefreshToken());
}

/** Takes the server session off this device; who is signed in stays. */
export async function clearServerSession(): Promise<void> {
  await Promise.all([
    secureStorage.clearAuthToken(),
    secureStorage.clearRefreshToken(),
    secureStorage.clearAuthSessionId(),
  ]);
}

const logoutBody = (refreshToken: string | null) => (refreshToken ? { refresh_token: refreshToken } : undefined);

/** Ends a session at the server that this device no longer uses. */
export async function revokeSession(token: string | null, refreshToken: string | null): Promise<void> {
  try {
    await apiClient.post('/auth/logout', logoutBody(refreshToken), token ? bearer(token) : undefined, {
      skipSessionInvalidation: true,
      withoutSession: true,
    });
  } catch (error) {
    console.warn('[AuthService] Superseded session revocation unavailable', error);
  }
}

let hearsOfSignOut: Promise<void> = Promise.resolve();

/** Settles once the server has heard of the last sign-out, or can't be reached soon. */
export const serverHeardOfSignOut = (): Promise<void> => hearsOfSignOut;

/** Signs out on this device, and at the server when it can be reached soon: the next person needn't wait for that. */
export async function logout(): Promise<void> {
  const [token, refreshToken] = await Promise.all([secureStorage.getAuthToken(), secureStorage.getRefreshToken()]);
  if (token || refreshToken) hearsOfSignOut = tellOfSignOut(token, refreshToken);
  try {
    invalidateUserStoresCache();
    await secureStorage.clear();
  } catch (error) {
    console.error('[AuthService] Logout failed:', error);
    throw error;
  }
}

async function tellOfSignOut(token: string | null, refreshToken: string | null): Promise<void> {
  if (!(await isOnline())) return;
  try {
    await apiClient.post('/auth/logout', logoutBody(refreshToken), token ? bearer(token) : undefined, {
      skipSessionInvalidation: true,
      timeoutMs: LOGOUT_TIMEOUT_MS,
      retry: false,
    });
  } catch (error) {
    console.warn('[AuthService] Server logout unavailable', error);
  }
}

/** Stores a token that the server gave in place of another one, unless that person's session ended meanwhile. */
export async function replaceToken(previous: string, next: string): Promise<void> {
  // The staff console's session never outlives its page.
  if (isQvStaffSessionActive()) return;
  const stored = await secureStorage.getAuthToken();
  if (stored && getSessionTokenUserId(stored) === getSessionTokenUserId(previous))
    await secureStorage.setAuthToken(next);
}

export interface StoreContextAnswer {
  token?: string;
  [member: string]: unknown;
}

/** Moves the session to another outlet. Without the server only this device knows; the next sync moves the token. */
export async function switchStoreContext(
  storeId: string | null | undefined,
  merchantId?: string | null,
): Promise<StoreContextAnswer | null> {
  if (!storeId) return null;
  try {
    await rememberOpenStore(storeId);
  } catch (error) {
    console.warn('[AuthService] The open outlet could not be remembered', error);
    return null;
  }
  return moveSessionTo(storeId, merchantId);
}

/** Has the server give the session a token for an outlet: the open one, or any where none is open. */
export async function moveSessionTo(storeId: string, merchantId?: string | null): Promise<StoreContextAnswer | null> {
  try {
    const token = (await isOnline()) ? await liveToken() : null;
    if (!token) return null;
    const answer = await apiClient.post<StoreContextAnswer | undefined>(
      '/auth/context',
      { store_id: storeId, ...(merchantId && { merchant_id: merchantId }) },
      // With the outlet named, somebody who has left its team hears of it.
      { ...bearer(token), 'X-Store-Id': storeId },
      { skipSessionInvalidation: true },
    );
    // Nothing syncs while token and open outlet disagree, so an answer for an outlet left meanwhile is too late.
    const openId = await secureStorage.getCurrentStoreId();
    if (answer?.token && (!openId || openId === storeId)) await replaceToken(token, answer.token);
    return answer ?? null;
  } catch (error) {
    console.warn('[AuthService] switchStoreContext failed; the session stays at the outlet from before', error);
    return null;
  }
}
