/*
 * Keeps the people of an outlet in the local database: their user rows, memberships and passcodes.
 * A full list from the server goes through replaceMembers, which works in the caller's database
 * handle and opens no transaction itself, whereas the functions for a single member or passcode
 * each open their own. Both ways share the same small writers, which turn loosely typed server
 * values into columns and pass over records without the ids they need. The order matters: users
 * come before the memberships that point at them, and outdated passcodes are dropped before new
 * ones are written.
 */
import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import type { StoreMemberRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { filledText, jsonText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { upsertLocalStoreMemberRow, upsertLocalUserRow } from '@/services/access/offline-passcode/people-rows';
import type { BootstrapMember } from '@/services/sync/store/bootstrap-payload';
import { idList } from './replace-rows';

/** The person who owns the outlet. */
export interface OutletOwner {
  readonly id: string;
  readonly username: string;
  readonly email?: string | null;
  readonly phone?: string | null;
  readonly role?: string | null;
  readonly first_name?: string | null;
  readonly last_name?: string | null;
  readonly country_code?: string | null;
}

/**
 * Anything but a string becomes null. An empty string is kept as it is.
 */
const text = (value: unknown): string | null => (typeof value === 'string' ? value : null);
/**
 * A missing flag counts as on, so a record that doesn't mention it isn't switched off. The text
 * '0' needs its own test because JavaScript takes it for true.
 */
const isOn = (flag: unknown): boolean => flag === undefined || flag === null || (Boolean(flag) && flag !== '0');

/**
 * Run it inside a transaction of the caller: it makes many separate writes, and a failure halfway
 * would leave old and new members mixed.
 */
export async function replaceMembers(
  db: LocalDb,
  storeId: string,
  members: readonly BootstrapMember[],
  owner: OutletOwner | null | undefined,
  now: string,
): Promise<void> {
  // Ids of the people dealt with so far. It spares a full user row from being overwritten by a
  // bare one, and later tells which inviters are known.
  const written = new Set<string | null>();
  if (owner) {
    await upsertOwnerUser(db, owner, now);
    written.add(owner.id);
  }
  for (const member of members) {
    const userId = text(member.user?.id ?? member.user_id);
    // Of the owner only the id and username were known, and after a wipe no sign-in has left the rest.
    if (member.user || !written.has(userId)) await upsertMemberUser(db, member, now);
    written.add(userId);
  }
  // A loop of its own, because an inviter may stand further down the list than the member they
  // invited.
  for (const member of members) {
    // The column only ever points at somebody who has a row here.
    const invitedBy = written.has(text(member.invited_by)) ? text(member.invited_by) : (owner?.id ?? null);
    await upsertMember(db, storeId, { ...member, invited_by: invitedBy }, now);
  }
  // Must follow the loop above: it only updates, so a new member's row has to exist by now.
  await writeMemberSettings(db, storeId, members);
  // Last, so that nobody is without their membership while this goes on.
  await db.runAsync('DELETE FROM store_members WHERE store_id = ? AND id NOT IN (SELECT value FROM json_each(?))', [
    storeId,
    idList(members.map(({ id }) => id)),
  ]);

  await dropReplacedPasscodes(db, members);
  // Order decides here: the time of writing is a fallback that the passcode's own value overrides,
  // nulls are removed first so that they can't do so, and the member's user id wins over one in
  // the passcode.
  const passcodes = members.flatMap((member) =>
    member.passcode ? [{ last_rotated_at: now, ...withoutNulls(member.passcode), user_id: member.user_id }] : [],
  );
  await upsertPasscodes(db, passcodes, now);

  // Comes after the delete, which would remove this row, since its id isn't in the server's list.
  // An owner who is listed under another membership id gets no second one.
  if (owner && !(await isMember(db, storeId, owner.id))) await upsertOwnerMembership(db, storeId, owner, now);
}

export async function ensureOwnerMembership(
  db: LocalDb,
  storeId: string,
  owner: OutletOwner,
  now: string,
): Promise<void> {
  await upsertOwnerUser(db, owner, now);
  await upsertOwnerMembership(db, storeId, owner, now);
}

/** The passcode's hash and salt are secrets: they go into their table and nowhere else. */
export async function upsertMemberRecord(
  storeId: string,
  member: BootstrapMember,
  passcode?: ServerRow | null,
): Promise<void> {
  // The member's own times come first, so the clock is asked only when the record has neither.
  const now = text(member.updated_at) ?? text(member.created_at) ?? nowIso();
  // One transaction, so that nobody is left with a membership but no user row, or with an old
  // passcode already dropped and the new one not yet written.
  await withDbTransaction(
    async (db) => {
      if (member.user) await upsertMemberUser(db, member, now);
      await upsertMember(db, storeId, member, now);
      await dropReplacedPasscodes(db, [member]);
      if (passcode) await upsertPasscodes(db, [{ ...passcode, user_id: member.user_id }], nowIso());
    },
    `upsertMemberRecord:${text(member.id)}`,
  );
}

/**
 * Doesn't remove older versions first. The record must carry its own user_id, as one without it is
 * passed over.
 */
export async function upsertMemberPasscodeRecord(_storeId: string, passcode: ServerRow): Promise<void> {
  await withDbTransaction(
    (db) => upsertPasscodes(db, [passcode], nowIso()),
    `upsertMemberPasscode:${text(passcode.user_id)}`,
  );
}

async function upsertOwnerUser(db: LocalDb, owner: OutletOwner, now: string): Promise<void> {
  await upsertLocalUserRow(db, {
    ...owner,
    role: owner.role ?? 'owner',
    is_active: 1,
    created_at: now,
    updated_at: now,
  });
}

/**
 * The id follows from outlet and owner, so a repeated call names the same row. The owner counts as
 * their own inviter.
 */
async function upsertOwnerMembership(db: LocalDb, storeId: string, owner: OutletOwner, now: string): Promise<void> {
  await upsertLocalStoreMemberRow(db, {
    id: `member-${storeId}-${owner.id}`,
    store_id: storeId,
    user_id: owner.id,
    role: 'owner',
    invited_by: owner.id,
    invited_at: now,
    created_at: now,
    updated_at: now,
  });
}

/** A member that comes without a user record still needs a row for their name. */
async function upsertMemberUser(db: LocalDb, member: BootstrapMember, now: string): Promise<void> {
  // Without a user record the id doubles as the username: user_id 'kofi' gives a user called
  // 'kofi'.
  const user = member.user ?? { id: member.user_id, username: member.user_id };
  const id = text(user.id);
  if (!id) return;
  await upsertLocalUserRow(db, {
    id,
    username: text(user.username),
    email: text(user.email),
    phone: text(user.phone),
    role: text(user.role) ?? text(member.role) ?? 'staff',
    first_name: text(user.first_name),
    last_name: text(user.last_name),
    country_code: text(user.country_code),
    is_active: isOn(user.is_active),
    created_at: text(user.created_at) ?? now,
    updated_at: text(user.updated_at) ?? now,
  });
}

async function upsertMember(db: LocalDb, storeId: string, member: ServerRow, now: string): Promise<void> {
  const id = text(member.id);
  const userId = text(member.user_id);
  // A membership that can't be named or belongs to nobody gets no row.
  if (!id || !userId) return;
  // Also the fallback for accepted_at, so a member without either time counts as having accepted
  // on being invited.
  const invitedAt = text(member.invited_at) ?? now;
  await upsertLocalStoreMemberRow(db, {
    id,
    store_id: storeId,
    user_id: userId,
    role: text(member.role) ?? 'staff',
    status: text(member.status) ?? 'active',
    permissions: jsonText(member.permissions ?? {}),
    invited_by: text(member.invited_by),
    invited_at: invitedAt,
    accepted_at: text(member.accepted_at) ?? invitedAt,
    is_active: isOn(member.is_active),
    created_at: text(member.created_at) ?? now,
    updated_at: text(member.updated_at) ?? now,
  });
}

/** What the member's row writer doesn't know. The device may have it from other answers than this one. */
async function writeMemberSettings(db: LocalDb, storeId: string, members: readonly BootstrapMember[]): Promise<void> {
  // Read once for the whole list. It includes the rows that replaceMembers has just written.
  const rows = await db.getAllAsync<StoreMemberRow>('SELECT * FROM store_members WHERE store_id = ?', [storeId]);
  const stored = new Map<unknown, StoreMemberRow>(rows.map((row) => [row.id, row]));
  await db.runRowsAsync(
    `UPDATE store_members SET role_version = ?, role_updated_at = ?, sells_from_location_id = ?, deleted_at = ?, revoked_at = ?
     WHERE id = ?`,
    members.map((member) => {
      // Only a field that is absent keeps its stored value, an explicit null replaces it. If m1
      // sells from 'van' and the server's record doesn't mention the location, 'van' stays.
      const known = { ...stored.get(member.id), ...member };
      return [
        known.role_version == null ? null : numberOr(known.role_version, 0),
        text(known.role_updated_at),
        filledText(known.sells_from_location_id),
        // A member taken back in is no longer a removed one.
        filledText(member.deleted_at),
        filledText(member.revoked_at),
        text(member.id),
      ];
    }),
  );
}

async function isMember(db: LocalDb, storeId: string, userId: string): Promise<boolean> {
  const row = await db.getFirstAsync('SELECT id FROM store_members WHERE store_id = ? AND user_id = ?', [
    storeId,
    userId,
  ]);
  return row !== null;
}

/** Not every device is given a new passcode, but on none may the old one open anything. */
async function dropReplacedPasscodes(db: LocalDb, members: readonly BootstrapMember[]): Promise<void> {
  // With passcode_version 2, a stored version 1 is deleted and a stored 2 stays. A member without
  // a numeric version loses nothing.
  await db.runRowsAsync(
    'DELETE FROM user_passcodes WHERE user_id = ? AND version < ?',
    members.flatMap(({ user_id: userId, passcode_version: version }) =>
      typeof version === 'number' ? [[text(userId), version]] : [],
    ),
  );
}

const PASSCODES = mapRows('user_passcodes', { defaults: { algorithm: 'sha256', requires_rotation: 0 } });

async function upsertPasscodes(db: LocalDb, passcodes: readonly ServerRow[], now: string): Promise<void> {
  // Versions are whole numbers from 1 upwards: 0 or a missing one is stored as 1.
  const rows = passcodes
    .filter((passcode) => passcode.user_id)
    .map((passcode) => ({ ...passcode, version: Math.max(1, Math.round(numberOr(passcode.version, 1))) }));
  await applyMappedRows(db, PASSCODES, rows, now);
}

function withoutNulls(row: ServerRow): ServerRow {
  return Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null));
}
