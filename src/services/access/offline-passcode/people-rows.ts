/*
 * Writes people, memberships and outlets into the device's own tables. People and memberships are
 * updated in place when their id is already here, and some stored values survive when the new data
 * lacks them; an outlet is only added if absent. The caller passes the database handle, so several
 * of these writes can share one transaction.
 */
import type { LocalDb } from '@/db';
import { normalizePhoneDigits } from '@/lib/countries/phone';

export interface LocalUser {
  id: string;
  /**
   * Overwrites the stored name on an update, unlike the optional details below.
   */
  username: string | null;
  email?: string | null;
  /**
   * Null and an empty text both keep the stored number on an update.
   */
  phone?: string | null;
  role?: string | null;
  first_name?: string | null;
  last_name?: string | null;
  country_code?: string | null;
  /**
   * Left out, it counts as 1, so an upsert without it switches the account on again.
   */
  is_active?: boolean | number | null;
  /**
   * Used only when the row is inserted, with updated_at as the fallback.
   */
  created_at?: string | null;
  updated_at: string;
}

/** What the device knows of a person is never taken away by an answer that leaves it out. */
const UPSERT_USER = `
  INSERT INTO users (id, username, email, phone, role, first_name, last_name, country_code, is_active, created_at, updated_at)
  VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
  ON CONFLICT(id) DO UPDATE SET
    username = excluded.username,
    email = COALESCE(excluded.email, email),
    phone = COALESCE(NULLIF(excluded.phone, ''), phone),
    role = COALESCE(excluded.role, role),
    first_name = COALESCE(excluded.first_name, first_name),
    last_name = COALESCE(excluded.last_name, last_name),
    country_code = COALESCE(excluded.country_code, country_code),
    is_active = excluded.is_active,
    updated_at = excluded.updated_at`;

export async function upsertLocalUserRow(db: LocalDb, user: LocalUser): Promise<void> {
  await db.runAsync(UPSERT_USER, [
    user.id,
    user.username,
    user.email ?? null,
    phoneToStore(user.phone),
    user.role ?? null,
    user.first_name ?? null,
    user.last_name ?? null,
    user.country_code ?? null,
    Number(user.is_active ?? 1),
    user.created_at ?? user.updated_at,
    user.updated_at,
  ]);
}

/** Its digits, or the text as it came when it has none. */
export const phoneToStore = (phone: string | null | undefined): string | null =>
  phone == null ? null : normalizePhoneDigits(phone) || phone;

export interface LocalStoreMember {
  id: string;
  store_id: string;
  user_id: string;
  /** Their job there; null where it isn't known, which leaves the one that is here. */
  role: string | null;
  /**
   * Left out, it becomes 'active', on an update too.
   */
  status?: string | null;
  /** A JSON object's text; left out, what is here stays. */
  permissions?: string | null;
  invited_by?: string | null;
  invited_at?: string | null;
  accepted_at?: string | null;
  is_active?: boolean | number | null;
  created_at?: string | null;
  updated_at: string;
}

/**
 * The update reads parameter 6 again instead of excluded.permissions, which is already '{}' when
 * nothing was given and would wipe the stored text. The plain marks after ?6 go on from 7, so the
 * twelve values must keep their order.
 */
const UPSERT_MEMBER = `
  INSERT INTO store_members (id, store_id, user_id, role, status, permissions, invited_by, invited_at, accepted_at, is_active, created_at, updated_at)
  VALUES (?, ?, ?, ?, ?, COALESCE(?6, '{}'), ?, ?, ?, ?, ?, ?)
  ON CONFLICT(id) DO UPDATE SET
    store_id = excluded.store_id,
    user_id = excluded.user_id,
    role = COALESCE(excluded.role, role),
    status = excluded.status,
    permissions = COALESCE(?6, permissions),
    invited_by = excluded.invited_by,
    invited_at = excluded.invited_at,
    accepted_at = excluded.accepted_at,
    is_active = excluded.is_active,
    updated_at = excluded.updated_at`;

export async function upsertLocalStoreMemberRow(db: LocalDb, member: LocalStoreMember): Promise<void> {
  // The time of acceptance falls back to the invitation's, and that to updated_at. Both overwrite
  // the stored times on an update.
  const invitedAt = member.invited_at ?? member.updated_at;
  await db.runAsync(UPSERT_MEMBER, [
    member.id,
    member.store_id,
    member.user_id,
    member.role,
    member.status ?? 'active',
    member.permissions ?? null,
    member.invited_by ?? null,
    invitedAt,
    member.accepted_at ?? invitedAt,
    member.is_active == null || member.is_active ? 1 : 0,
    member.created_at ?? member.updated_at,
    member.updated_at,
  ]);
}

/** An outlet that was never downloaded still needs a row for its memberships to point at. */
export async function ensureMinimalStoreRow(
  db: LocalDb,
  storeId: string,
  name: string | null | undefined,
  time: string,
): Promise<void> {
  // An outlet that is already here stays untouched, its name included. A missing or blank name is
  // stored as 'Store'.
  await db.runAsync(
    `INSERT OR IGNORE INTO stores (id, name, currency_code, is_active, created_at, updated_at)
     VALUES (?, ?, 'GHS', 1, ?, ?)`,
    [storeId, name?.trim() || 'Store', time, time],
  );
}
