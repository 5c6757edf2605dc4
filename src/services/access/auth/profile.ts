/*
 * Reads the account of the signed-in user and keeps this device's copy of it in step with the
 * server. Reading prefers the local users row and asks the server only when the id, the name or
 * that row is missing. Refreshing and updating both write the server's answer to secure storage
 * and the users table, under a token from the session module. A failed write to the users table is
 * logged and not thrown, so the caller still gets the server's answer.
 */
import { withLocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { type AuthUser, parseAuthUser } from '@/lib/access/auth-user';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import type { Changes } from '@/lib/values/changes';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { upsertLocalUserRow } from '@/services/access/offline-passcode/people-rows';
import { apiClient } from '@/services/api';
import { bearer } from '@/services/api/authorization';
import { liveToken, replaceToken, requireToken } from './session-tokens';

/** Who holds the stored session, as well as the device knows; null without a live one. */
export async function getCurrentUser(): Promise<AuthUser | null> {
  // An expired token counts as no session, even when id and username are still stored.
  if (!(await liveToken())) return null;
  const [id, username] = await Promise.all([secureStorage.getUserId(), secureStorage.getUsername()]);
  // Without both values there is no identity to fall back on, so only the server can tell. A
  // successful refresh stores them, and the next call can take the local path.
  if (!id || !username) {
    const user = await profileOrNull('[AuthService] Failed to recover user identity from API:');
    return user?.username ? user : null;
  }
  // Tried in order: the local row, the server, then a bare identity with empty phone and role, so
  // a live session still has a holder when both sources fail.
  return (
    (await readLocalUser(id)) ??
    (await profileOrNull('[AuthService] Failed to fetch user from API:')) ?? { id, username, phone: '', role: '' }
  );
}

async function profileOrNull(failure: string): Promise<AuthUser | null> {
  try {
    return await refreshProfileFromServer();
  } catch (error) {
    console.error(failure, error);
    return null;
  }
}

async function readLocalUser(id: string): Promise<AuthUser | null> {
  try {
    return parseAuthUser(await withLocalDb((db) => db.getFirstAsync('SELECT * FROM users WHERE id = ?', [id])));
  } catch (error) {
    console.error('[AuthService] Failed to fetch user from local DB:', error);
    return null;
  }
}

/**
 * Takes the account anew from the server and mirrors it. Null when there is no live session, or when the caller or
 * the session moved on while the answer was on its way.
 */
export async function refreshProfileFromServer({
  signal,
  isCurrent = () => true,
}: {
  signal?: AbortSignal;
  isCurrent?: () => boolean;
} = {}): Promise<AuthUser | null> {
  // Evaluated anew after the waits below, because the signal or the caller's own condition can
  // change during each of them.
  const mayApply = () => !signal?.aborted && isCurrent();
  const token = await liveToken();
  if (!token || !mayApply()) return null;

  const answer = await apiClient.get('/auth/profile', undefined, { skipSessionInvalidation: true, signal });
  const user = isRecord(answer) ? parseAuthUser(answer.user) : null;
  // The answer belongs to the token it was asked with. If token A was sent and B is stored by now,
  // nothing is written and the caller gets null.
  if (!user || !mayApply() || (await secureStorage.getAuthToken()) !== token) return null;

  try {
    await Promise.all([secureStorage.setUserId(user.id), secureStorage.setUsername(user.username)]);
  } catch (error) {
    console.error('[AuthService] Failed to persist recovered user identity:', error);
  }
  try {
    if (mayApply()) await mirrorProfile(user);
  } catch (error) {
    console.error('[AuthService] Failed to mirror refreshed profile locally:', error);
  }
  return mayApply() ? user : null;
}

/**
 * Shared by the mirror that writes the flag and the password status that reads it; values stored
 * under a different format would no longer be found.
 */
export const hasPasswordKey = (userId: string) => `has_password:${userId}`;

function mirrorProfile(user: AuthUser): Promise<void> {
  return withDbTransaction(async (db) => {
    await upsertLocalUserRow(db, {
      id: user.id,
      username: user.username,
      email: user.email || null,
      phone: user.phone,
      role: user.role,
      first_name: user.first_name || null,
      last_name: user.last_name || null,
      country_code: user.country_code || null,
      is_active: user.is_active,
      updated_at: nowIso(),
    });
    // Undefined means the server didn't say. Writing '0' then would turn an unknown status into
    // 'none', so the earlier value stays.
    if (user.has_password !== undefined) {
      await writeAppState(db, hasPasswordKey(user.id), user.has_password ? '1' : '0');
    }
  }, `mirrorProfile:${user.id}`);
}

export type ProfileChanges = Changes<Partial<Record<'username' | 'first_name' | 'last_name' | 'email', string>>>;

/** Unlike a sign-in, a change also takes away what the person cleared. */
const UPDATE_USER = `
  INSERT INTO users (id, username, email, phone, role, first_name, last_name, created_at, updated_at)
  VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
  ON CONFLICT(id) DO UPDATE SET
    username = excluded.username, email = excluded.email, phone = excluded.phone, role = excluded.role,
    first_name = excluded.first_name, last_name = excluded.last_name, updated_at = excluded.updated_at`;

/** Another email has to be proved with the password. */
export async function updateProfile(
  changes: ProfileChanges,
  currentPassword?: string,
): Promise<{ token: string | null; user: AuthUser | null }> {
  try {
    // Throws a 401 ApiError when no token is stored; unlike the refresh above, it doesn't check
    // for expiry first.
    const token = await requireToken();
    const body = { ...changes, currentPassword };
    const answer = await apiClient.patch('/auth/profile', body, bearer(token), { skipSessionInvalidation: true });
    const given = isRecord(answer) ? answer : {};
    const changed = { token: filledText(given.token), user: parseAuthUser(given.user) };
    // The old token goes along so that the new one is stored only while the stored session still
    // belongs to the same user.
    if (changed.token) await replaceToken(token, changed.token);
    // Taken from the request, so the stored name follows even when the answer carries no readable
    // user.
    if (changes.username) await secureStorage.setUsername(changes.username);
    if (changed.user) await mirrorChangedProfile(changed.user);
    return changed;
  } catch (error) {
    console.error('[AuthService] updateProfile failed:', error);
    throw error;
  }
}

/**
 * Empty texts are bound as null and overwrite the row: clearing a last name of 'Lee' leaves null,
 * not 'Lee'. The time is bound twice, but an existing row keeps its created_at, since the update
 * list leaves that column out.
 */
async function mirrorChangedProfile(user: AuthUser): Promise<void> {
  const now = nowIso();
  try {
    await withDbTransaction(
      (db) =>
        db.runAsync(UPDATE_USER, [
          user.id,
          user.username,
          user.email || null,
          user.phone,
          user.role,
          user.first_name || null,
          user.last_name || null,
          now,
          now,
        ]),
      `updateProfile:${user.id}`,
    );
  } catch (error) {
    // The server has already accepted the change, so a local failure must not make it look
    // refused.
    console.error('[AuthService] Failed to mirror updated profile locally:', error);
  }
}
