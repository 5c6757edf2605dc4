import { withLocalDb } from '@/db';
import { onTurn } from '@/db/on-turn';
import type { MembershipLossReason } from '@/lib/access/device-access';
import { nowIso } from '@/lib/dates/time';
import { provideMembershipRecord } from '@/services/api/session-answers';
import { localDataEvents } from '@/stores/local-data-events';

// Who is on an outlet's team, as this device last heard. Without a network that is all there is to go by, and somebody
// who was shut out gets no pull any more that would bring their own row: so what the server says is stored at once.

/** Condition on a `store_members` row. One who was let back in may still carry the marks of the removal. */
export const activeMemberSql = (row: string) =>
  `(COALESCE(NULLIF(${row}.status, ''), 'active') = 'active' AND COALESCE(${row}.is_active, 1) != 0)`;

const IS_ACTIVE = activeMemberSql('store_members');

/** "unknown": this device has no row of theirs at the outlet. */
export async function readMemberStanding(storeId: string, userId: string): Promise<'active' | 'shut-out' | 'unknown'> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ active: number }>(
      `SELECT ${IS_ACTIVE} AS active FROM store_members WHERE store_id = ? AND user_id = ?`,
      [storeId, userId],
    ),
  );
  if (rows.length === 0) return 'unknown';
  return rows.some(({ active }) => active) ? 'active' : 'shut-out';
}

/** Without an outlet it holds at all of theirs. Never fails. */
export function recordMembershipLoss(
  userId: string,
  storeId: string | null,
  reason: MembershipLossReason,
): Promise<void> {
  const marks = reason === 'suspended' ? "status = 'suspended'" : "status = 'revoked', is_active = 0";
  return markMembers(userId, marks, `${IS_ACTIVE} AND (?3 IS NULL OR store_id = ?3)`, storeId);
}

/** The server lists the outlets where somebody is active, and doesn't say why another is missing. Never fails. */
export async function alignMemberships(userId: string, listedStoreIds: readonly string[]): Promise<void> {
  const listed = JSON.stringify(listedStoreIds);
  const isListed = 'store_id IN (SELECT value FROM json_each(?3))';
  await markMembers(userId, "status = 'active', is_active = 1", `NOT ${IS_ACTIVE} AND ${isListed}`, listed);
  await markMembers(userId, "status = 'suspended'", `${IS_ACTIVE} AND NOT ${isListed} AND role IS NOT 'owner'`, listed);
}

async function markMembers(userId: string, marks: string, condition: string, value: string | null): Promise<void> {
  try {
    const { changes } = await onTurn(`membership:${userId}`, (db) =>
      db.runAsync(`UPDATE store_members SET ${marks}, updated_at = ?1 WHERE user_id = ?2 AND ${condition}`, [
        nowIso(),
        userId,
        value,
      ]),
    );
    if (changes > 0)
      localDataEvents.emit({ source: 'local-write', reason: 'member-standing', tables: ['store_members'] });
  } catch (error) {
    console.warn('[Membership] What the server said of a member was not stored', error);
  }
}

provideMembershipRecord(recordMembershipLoss);
