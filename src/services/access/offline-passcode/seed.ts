/*
 * Stores what the device needs to check a passcode by itself: the person, the salted hash, the
 * number they signed in with and their memberships. The seed after a login writes all of this in
 * one transaction, so a failure leaves none of it half done; the second seed adds the outlets from
 * a list, with their roles. Both use seedMembership, which writes the outlet before the membership
 * that points at it.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import type { AuthUser } from '@/lib/access/auth-user';
import { createPasscodeHash } from '@/lib/access/passcode-hash';
import { nowIso } from '@/lib/dates/time';
import { persistOfflineLoginPhone } from './login-phones';
import { ensureMinimalStoreRow, upsertLocalStoreMemberRow, upsertLocalUserRow } from './people-rows';

/** What the server says about a passcode beside whether it is right. */
export interface PasscodeMeta {
  /**
   * Left out or below 1, it is stored as 1.
   */
  version?: number | null;
  requires_rotation?: boolean | number | null;
  last_rotated_at?: string | null;
}

export interface OfflinePasscodeSeed {
  user: AuthUser;
  passcode: string;
  /**
   * The account's phone takes its place when it is null or left out.
   */
  loginPhone?: string | null;
  store?: { id: string; name?: string | null } | null;
  /**
   * Without it no membership is written, even if a store is given.
   */
  membershipId?: string | null;
  passcodeMeta?: PasscodeMeta | null;
}

/**
 * Replaces the whole row, so nothing of an older hash, version or rotation demand lasts.
 */
const INSERT_PASSCODE = `
  INSERT OR REPLACE INTO user_passcodes
    (user_id, passcode_hash, passcode_salt, algorithm, version, requires_rotation, last_rotated_at, updated_at, updated_by)
  VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`;

/** After the server accepted a passcode, it opens this device without the server too. Never fails its caller. */
export async function seedOfflinePasscodeAfterLogin(seed: OfflinePasscodeSeed): Promise<void> {
  const { user, passcode, store, membershipId, passcodeMeta } = seed;
  // Anything but exactly six digits is dropped without a word, before any write.
  if (!/^\d{6}$/.test(passcode)) return;
  try {
    const hash = createPasscodeHash(passcode);
    const now = nowIso();
    // A text without digits isn't kept as the login number, and the person's row then takes the
    // account's phone instead.
    const loginPhone = seed.loginPhone ?? user.phone;
    await withDbTransaction(async (db) => {
      await upsertLocalUserRow(db, {
        id: user.id,
        username: user.username,
        email: user.email || null,
        phone: /\d/.test(loginPhone) ? loginPhone : user.phone || null,
        role: user.role,
        first_name: user.first_name || null,
        last_name: user.last_name || null,
        country_code: user.country_code || null,
        updated_at: now,
      });
      await persistOfflineLoginPhone(db, user.id, loginPhone);
      await db.runAsync(INSERT_PASSCODE, [
        user.id,
        hash.passcode_hash,
        hash.passcode_salt,
        hash.algorithm,
        Math.max(1, passcodeMeta?.version ?? 1),
        passcodeMeta?.requires_rotation ? 1 : 0,
        passcodeMeta?.last_rotated_at ?? null,
        now,
        user.id,
      ]);
      // The account's role is no job: that comes with the list of outlets, or is here already.
      if (store?.id) await seedMembership(db, user.id, { id: store.id, name: store.name, membershipId }, now);
    }, `seedOfflinePasscode:${user.id}`);
  } catch (error) {
    console.error('[passcodeService] Failed to seed offline passcode after login', error);
  }
}

export interface OfflineMembershipSeed {
  id: string;
  name?: string | null;
  membershipId?: string | null;
  role?: string | null;
}

/** The outlets that somebody may sign in to without the server. Never fails its caller. */
export async function seedOfflineMembershipsForUser(
  userId: string,
  stores: readonly OfflineMembershipSeed[],
): Promise<void> {
  // Outlets without a membership id give nothing to sign in through. If no others are left, no
  // transaction is opened.
  const memberships = stores.filter((store) => store.membershipId);
  if (!userId || memberships.length === 0) return;
  try {
    const now = nowIso();
    await withDbTransaction(async (db) => {
      for (const store of memberships) await seedMembership(db, userId, store, now);
    }, `seedOfflineMemberships:${userId}`);
  } catch (error) {
    console.error('[passcodeService] Failed to seed offline memberships for user', error);
  }
}

/**
 * An empty role goes in as null, which keeps a stored one. Status and flag aren't passed, so the
 * upsert's defaults make an existing membership active again.
 */
async function seedMembership(db: LocalDb, userId: string, store: OfflineMembershipSeed, now: string): Promise<void> {
  if (!store.membershipId) return;
  await ensureMinimalStoreRow(db, store.id, store.name, now);
  await upsertLocalStoreMemberRow(db, {
    id: store.membershipId,
    store_id: store.id,
    user_id: userId,
    role: store.role || null,
    invited_by: userId,
    created_at: now,
    updated_at: now,
  });
}
