/*
 * Turns a flat row that joins a person, a membership and its outlet into the nested result of an
 * offline sign-in, and such a result into a short choice when a passcode opens several outlets.
 * mapRowToResult reads the cells through text and flag, which settle what null and empty cells
 * mean, and leaves the outlet to storeOf and the permissions to parsePermissions. toChoice works
 * on a finished result and needs both its store and its member. The request and error types carry
 * what is asked and why it failed; the functions themselves compare no passcode and touch no
 * storage.
 */
import { isRecord } from '@/lib/values/guards';
import { numberOr } from '@/lib/values/server-row';
import type { AuthUser } from './auth-user';

export interface OfflinePasscodeRequest {
  passcode: string;
  phone?: string | null;
  username?: string | null;
  memberId?: string | null;
  storeId?: string | null;
  /** "approval" is a manager's PIN for one action; its wrong attempts count apart from those at sign-in. */
  lockScope?: 'sign-in' | 'approval';
}

interface OfflineStore {
  id: string;
  name: string;
  currency_code: string;
  tax_rate: number;
  phone?: string;
  address_line1?: string;
  address_line2?: string;
  city?: string;
  state_province?: string;
  postal_code?: string;
  email?: string;
  country_code?: string;
  owner_id: string;
  is_active: boolean;
  created_at: string;
  updated_at?: string;
}

interface OfflineMember {
  id: string;
  store_id: string;
  user_id: string;
  role: string;
  permissions: Record<string, unknown>;
  requires_rotation: boolean;
  passcode_version: number;
  last_rotated_at: string | null;
}

export interface OfflinePasscodeResult {
  user: AuthUser;
  /** Null, like the member, for somebody without any membership on this device. */
  store: OfflineStore | null;
  member: OfflineMember | null;
  /**
   * Stands outside the member because it is filled in even when store and member are null.
   */
  passcode: {
    algorithm: string;
    version: number;
    requires_rotation: boolean;
    last_rotated_at: string | null;
  };
}

/** One of several outlets that a passcode opens. */
export interface OfflinePasscodeChoice {
  memberId: string;
  store: { id: string; name: string };
  user: { id: string; username: string };
  role: string;
}

export type OfflinePasscodeErrorCode = 'not-found' | 'invalid' | 'ambiguous' | 'locked';

/**
 * The code lets callers tell failures apart without reading the message. The choices and the
 * waiting time in milliseconds are optional, and the constructor ties neither of them to a
 * particular code.
 */
export class OfflinePasscodeError extends Error {
  override name = 'OfflinePasscodeError';

  constructor(
    message: string,
    readonly code: OfflinePasscodeErrorCode,
    readonly choices?: readonly OfflinePasscodeChoice[],
    readonly retryAfterMs?: number,
  ) {
    super(message);
  }
}

/**
 * Has no boolean, so yes-or-no columns arrive as numbers or strings and have to go through flag.
 */
type Cell = string | number | null;

/** A person who may sign in, joined with one of their memberships and its outlet; without one those are null. */
export interface OfflineSignInRow {
  store_id: Cell;
  store_name: Cell;
  currency_code: Cell;
  tax_rate: Cell;
  store_phone: Cell;
  address_line1: Cell;
  address_line2: Cell;
  city: Cell;
  state_province: Cell;
  postal_code: Cell;
  store_email: Cell;
  store_country_code: Cell;
  derived_owner_id: Cell;
  store_is_active: Cell;
  store_created_at: Cell;
  store_updated_at: Cell;
  user_id: Cell;
  username: Cell;
  email: Cell;
  phone: Cell;
  first_name: Cell;
  last_name: Cell;
  user_role: Cell;
  role: Cell;
  member_id: Cell;
  permissions: Cell;
  requires_rotation: Cell;
  passcode_version: Cell;
  last_rotated_at: Cell;
  algorithm: Cell;
}

/**
 * Null and the empty string both become undefined, so a chain of ?? moves on to the next fallback.
 * The number 0 is kept as "0", and blanks are not trimmed.
 */
const text = (cell: Cell): string | undefined => (cell === null || cell === '' ? undefined : String(cell));

/**
 * Any number but 0 is true, while a string must be exactly "true" or "1". Null, "" and "TRUE" are
 * therefore false.
 */
const flag = (cell: Cell): boolean => (typeof cell === 'number' ? cell !== 0 : cell === 'true' || cell === '1');

export function mapRowToResult(row: OfflineSignInRow, now: string): OfflinePasscodeResult {
  // A row without a user id is not refused: the id becomes "", and so does the username if that is
  // missing too.
  const userId = text(row.user_id) ?? '';
  // Worked out once and used for both the member and the passcode part, so that the two can't
  // disagree.
  const requires_rotation = flag(row.requires_rotation);
  const last_rotated_at = text(row.last_rotated_at) ?? null;
  const version = numberOr(row.passcode_version, 1);
  // Decides how much of the result is filled. Without a store id both store and member are null,
  // even if a member id is there; with a store id but no member id, the store stays and only the
  // member is null.
  const storeId = text(row.store_id);
  const memberId = text(row.member_id);
  return {
    user: {
      id: userId,
      username: text(row.username) ?? userId,
      email: text(row.email),
      phone: text(row.phone) ?? '',
      first_name: text(row.first_name),
      last_name: text(row.last_name),
      role: text(row.user_role) ?? text(row.role) ?? 'cashier',
    },
    store: storeId === undefined ? null : storeOf(row, storeId, now),
    member:
      storeId === undefined || memberId === undefined
        ? null
        : {
            id: memberId,
            store_id: storeId,
            user_id: userId,
            role: text(row.role) ?? text(row.user_role) ?? 'cashier',
            permissions: parsePermissions(row.permissions),
            requires_rotation,
            passcode_version: version,
            last_rotated_at,
          },
    passcode: {
      algorithm: text(row.algorithm)?.trim().toLowerCase() || 'sha256',
      version,
      requires_rotation,
      last_rotated_at,
    },
  };
}

/**
 * An outlet whose active cell is null counts as active, whereas an empty string counts as
 * inactive. The owner falls back to the person in the row, and a missing creation time becomes
 * now, while a missing update time stays undefined.
 */
const storeOf = (row: OfflineSignInRow, id: string, now: string): OfflineStore => ({
  id,
  name: text(row.store_name) ?? '',
  currency_code: text(row.currency_code) ?? 'GHS',
  tax_rate: numberOr(row.tax_rate, 0),
  phone: text(row.store_phone),
  address_line1: text(row.address_line1),
  address_line2: text(row.address_line2),
  city: text(row.city),
  state_province: text(row.state_province),
  postal_code: text(row.postal_code),
  email: text(row.store_email),
  country_code: text(row.store_country_code),
  owner_id: text(row.derived_owner_id) ?? text(row.user_id) ?? '',
  is_active: row.store_is_active === null || flag(row.store_is_active),
  created_at: text(row.store_created_at) ?? now,
  updated_at: text(row.store_updated_at),
});

/** What role packs add to a member's job, by right. */
export function parsePermissions(cell: Cell): Record<string, unknown> {
  if (typeof cell !== 'string') return {};
  try {
    const parsed: unknown = JSON.parse(cell);
    // Valid JSON may still be a bare number or string; whatever isRecord refuses ends as no extra
    // rights.
    return isRecord(parsed) ? parsed : {};
  } catch {
    // A damaged cell costs the member these extra rights but doesn't stop the rest of the row from
    // being mapped.
    console.warn('[offlinePasscode] Failed to parse permissions JSON');
    return {};
  }
}

export function toChoice({ store, member, user }: OfflinePasscodeResult): OfflinePasscodeChoice {
  // This is a plain Error without a code, so results without a membership have to be left out
  // before the choices are built.
  if (!store || !member) throw new Error('Offline passcode choice is missing store membership data');
  return {
    memberId: member.id,
    store: { id: store.id, name: store.name },
    user: { id: user.id, username: user.username },
    role: member.role,
  };
}
