import { writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { type AuthUser, parseAuthUser } from '@/lib/access/auth-user';
import { STORAGE_KEYS, secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { normalizePhoneDigits } from '@/lib/countries/phone';
import { nowIso } from '@/lib/dates/time';
import { isRecord } from '@/lib/values/guards';
import { filledText, numberOr } from '@/lib/values/server-row';
import { offlineLoginPhoneKey } from '@/services/access/offline-passcode/login-phones';
import { upsertLocalUserRow } from '@/services/access/offline-passcode/people-rows';
import type { PasscodeMeta } from '@/services/access/offline-passcode/seed';
import { apiClient } from '@/services/api';
import { rememberOpenStore } from './open-store';
import { clearServerSession, revokeSession, storeRefreshToken } from './session-tokens';
import { invalidateUserStoresCache } from './user-stores';

/** What every kind of sign-in answers. */
export interface AuthResponse {
  token: string;
  refresh_token: string | null;
  session_id: string | null;
  user: AuthUser;
  /** The outlet that the session is bound to. */
  store: { id: string; name: string } | null;
  membershipId: string | null;
  passcode: PasscodeMeta | null;
}

export interface PasscodeLogin {
  phone: string;
  passcode: string;
  storeId?: string | null;
}

/** Sign-in calls go out without the stored session: a wrong passcode must not end it. */
const SIGN_IN = { withoutSession: true } as const;

/** A sign-in that stores nothing yet. */
export async function requestLogin(
  { phone, passcode, storeId }: PasscodeLogin,
  signal?: AbortSignal,
): Promise<AuthResponse> {
  try {
    return readAuthResponse(
      await apiClient.post('/auth/login-passcode', { phone, passcode, ...(storeId && { storeId }) }, undefined, {
        ...SIGN_IN,
        signal,
      }),
    );
  } catch (error) {
    if (error instanceof ApiError && error.statusCode === 409) {
      console.info('[AuthService] Login requires store selection (409)');
    } else console.error('Login failed:', error);
    throw error;
  }
}

export async function login(credentials: PasscodeLogin, signal?: AbortSignal): Promise<AuthResponse> {
  const answer = await requestLogin(credentials, signal);
  await storeAuthData(answer, { loginPhone: credentials.phone });
  return answer;
}

export async function register(account: Record<string, unknown>): Promise<AuthResponse> {
  try {
    const answer = readAuthResponse(await apiClient.post('/auth/register', account, undefined, SIGN_IN));
    await storeAuthData(answer);
    return answer;
  } catch (error) {
    console.error('Registration failed:', error);
    throw error;
  }
}

/** Signs a member in by an outlet's code and their own passcode. */
export async function storeLogin(memberId: string, passcode: string): Promise<AuthResponse> {
  try {
    const body = { member_id: memberId, passcode };
    const answer = readAuthResponse(await apiClient.post('/auth/store/store-login', body, undefined, SIGN_IN));
    answer.user.username ||= `member-${memberId}`;
    await storeAuthData(answer);
    if (answer.store) await rememberOpenStore(answer.store.id);
    return answer;
  } catch (error) {
    console.error('[AuthService] storeLogin failed:', error);
    throw error;
  }
}

/** Half an answer must not become half a session. */
function readAuthResponse(answer: unknown): AuthResponse {
  const given = isRecord(answer) ? answer : {};
  const token = filledText(given.token);
  const user = parseAuthUser(given.user);
  if (!token || !user) throw new ApiError('The server sent an incomplete sign-in answer. Please try again.');

  const { store, passcode } = given;
  // A sign-in by outlet code may name the outlet by its id alone.
  const storeId = filledText(isRecord(store) ? store.id : given.store_id);
  return {
    token,
    refresh_token: trimmedText(given.refresh_token),
    session_id: trimmedText(given.session_id),
    user,
    store: storeId ? { id: storeId, name: (isRecord(store) && filledText(store.name)) || '' } : null,
    membershipId: filledText(given.membershipId),
    passcode: isRecord(passcode)
      ? {
          version: numberOr(passcode.version, 1),
          requires_rotation: Boolean(passcode.requires_rotation),
          last_rotated_at: filledText(passcode.last_rotated_at),
        }
      : null,
  };
}

const trimmedText = (value: unknown) => filledText(value)?.trim() || null;

type UserSwitchCleanup = (previousUserId: string, nextUserId: string) => Promise<void>;

let cleanUpForNextUser: UserSwitchCleanup | null = null;

/** The session service lends its clean-up: it reaches into sync and the till, which in turn use this service. */
export function provideUserSwitchCleanup(cleanup: UserSwitchCleanup): void {
  cleanUpForNextUser = cleanup;
}

/** Makes the answer of a sign-in the session of this device. */
export async function storeAuthData(answer: AuthResponse, { loginPhone }: { loginPhone?: string } = {}): Promise<void> {
  const { user } = answer;
  const [previousUserId, previousToken, previousRefreshToken] = await Promise.all([
    secureStorage.getUserId(),
    secureStorage.getAuthToken(),
    secureStorage.getRefreshToken(),
  ]);
  if (previousUserId && previousUserId !== user.id) {
    // Without it, the next user would find the last one's cart and outlet.
    if (!cleanUpForNextUser) throw new Error('The session service is not loaded');
    await cleanUpForNextUser(previousUserId, user.id);
  }

  invalidateUserStoresCache();
  await secureStorage.clearLegacyGlobalStoreId();
  const writes = await Promise.allSettled([
    secureStorage.setAuthToken(answer.token),
    storeRefreshToken(answer.refresh_token),
    answer.session_id ? secureStorage.setAuthSessionId(answer.session_id) : secureStorage.clearAuthSessionId(),
    secureStorage.setUserId(user.id),
    secureStorage.setUsername(user.username),
    answer.passcode?.requires_rotation
      ? secureStorage.setItem(STORAGE_KEYS.PASSCODE_CHANGE_DUE, '1')
      : secureStorage.removeItem(STORAGE_KEYS.PASSCODE_CHANGE_DUE),
  ]);
  const failed = writes.find((write) => write.status === 'rejected');
  if (failed) {
    // One person's token under another one's name is worse than none.
    await clearServerSession();
    throw failed.reason;
  }
  if (previousRefreshToken && previousRefreshToken !== answer.refresh_token) {
    void revokeSession(previousToken, previousRefreshToken);
  }
  await mirrorUser(user, loginPhone);
}

/** Keeps the person on this device, so that the till can show them and sign them in without the server. */
async function mirrorUser(user: AuthUser, loginPhone: string | undefined): Promise<void> {
  const digits = normalizePhoneDigits(loginPhone ?? user.phone);
  try {
    await withDbTransaction(async (db) => {
      await upsertLocalUserRow(db, {
        id: user.id,
        username: user.username,
        email: user.email || null,
        phone: digits || user.phone || null,
        role: user.role,
        first_name: user.first_name || null,
        last_name: user.last_name || null,
        country_code: user.country_code || null,
        updated_at: nowIso(),
      });
      if (digits) await writeAppState(db, offlineLoginPhoneKey(user.id), digits);
    }, `mirrorUser:${user.id}`);
  } catch (error) {
    console.error('[AuthService] Failed to save user to local DB:', error);
  }
}
