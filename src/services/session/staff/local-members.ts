import { type ReadDb, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import type { StoreMemberRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { syncService } from '@/services/sync/outbox';
import { localDataEvents } from '@/stores/local-data-events';
import { mapRowToStaff, type StaffApiEntry, type StaffMember, type StaffRow } from './staff-member';

// The device's copy of an outlet's team: readable without a network, and what offline sign-ins are checked against.

const SELECT_STAFF = `
  SELECT m.id AS member_id, m.store_id, m.user_id, m.role, m.status, m.permissions, m.invited_at, m.accepted_at,
    m.created_at, m.updated_at, m.sells_from_location_id, u.username, u.email, u.phone, u.first_name, u.last_name,
    p.passcode_hash, p.passcode_salt, p.algorithm AS passcode_algorithm, p.version AS passcode_version,
    p.requires_rotation, p.last_rotated_at, p.updated_at AS passcode_updated_at, p.updated_by AS passcode_updated_by
  FROM store_members m
  LEFT JOIN users u ON u.id = m.user_id
  LEFT JOIN user_passcodes p ON p.user_id = m.user_id`;

export function getMember(storeId: string, memberId: string): Promise<StaffMember | null> {
  return withLocalDb(async (db) => {
    const row = await db.getFirstAsync<StaffRow>(`${SELECT_STAFF} WHERE m.id = ? AND m.store_id = ?`, [
      memberId,
      storeId,
    ]);
    return row && mapRowToStaff(row);
  });
}

/** The team without those who have left it, by name. */
export function listMembers(storeId: string): Promise<StaffMember[]> {
  return withLocalDb(async (db) => {
    const rows = await db.getAllAsync<StaffRow>(
      `${SELECT_STAFF} WHERE m.store_id = ? AND m.is_active = 1 AND COALESCE(m.status, '') != 'revoked'
       ORDER BY COALESCE(u.first_name, u.username) COLLATE NOCASE, m.id`,
      [storeId],
    );
    return rows.map(mapRowToStaff);
  });
}

type MemberChange = Partial<Omit<StoreMemberRow, 'id' | 'store_id' | 'updated_at'>>;

/** The marks that an earlier removal left stay: `status` and `is_active` say who is on the team. */
export const ON_TEAM: MemberChange = { is_active: 1, status: 'active' };
export const OFF_TEAM: MemberChange = { is_active: 0, status: 'revoked' };

/** Brings the device's row to what the server has just accepted. */
export async function updateLocalMember(storeId: string, memberId: string, change: MemberChange): Promise<void> {
  const columns = Object.keys(change);
  await withDbTransaction(
    (db) =>
      db.runAsync(
        `UPDATE store_members SET ${columns.map((column) => `${column} = ?`).join(', ')}, updated_at = CURRENT_TIMESTAMP
         WHERE id = ? AND store_id = ?`,
        [...Object.values(change), memberId, storeId],
      ),
    `updateLocalMember:${memberId}`,
  );
  announceTeam();
}

export function announceTeam(): void {
  localDataEvents.emit({
    source: 'local-write',
    reason: 'staff-member-changed',
    tables: ['store_members', 'users', 'user_passcodes'],
  });
}

/** Takes members off the team whom the server's full list no longer names. */
export async function revokeLocalMembersOmittedByServer(
  storeId: string,
  entries: readonly StaffApiEntry[],
): Promise<void> {
  const named = new Set(entries.map(({ member }) => member.id).filter((id) => typeof id === 'string' && id !== ''));
  // No team is without members: such a list says nothing.
  if (named.size === 0) return;
  const omitted = (await withLocalDb((db) => readMembersToCheck(db, storeId))).filter(({ id }) => !named.has(id));
  const now = nowIso();
  for (const { id } of omitted) {
    // The server can't know yet of somebody who was added here.
    if (await syncService.hasPending('store_members', id)) continue;
    await withDbTransaction(
      (db) =>
        db.runAsync(
          `UPDATE store_members SET is_active = 0, status = 'revoked', updated_at = ?,
             deleted_at = COALESCE(deleted_at, ?), revoked_at = COALESCE(revoked_at, ?)
           WHERE id = ? AND store_id = ? AND role IS NOT 'owner'`,
          [now, now, now, id, storeId],
        ),
      `revokeOmittedMember:${id}`,
    );
  }
}

function readMembersToCheck(db: ReadDb, storeId: string): Promise<{ id: string }[]> {
  return db.getAllAsync(
    `SELECT id FROM store_members WHERE store_id = ? AND id != '' AND role IS NOT 'owner'
       AND (deleted_at IS NULL OR is_active = 1 OR status IS NOT 'revoked')`,
    [storeId],
  );
}
