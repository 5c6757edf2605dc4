/*
 * Reads from the local database what the rules for ending a shift need: the outlet's cash-up
 * setting and its members with role, status and selling location. The caller may pass its own open
 * database or let the loader open one.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { personNameSql } from '@/db/sql-helpers';
import type { ShiftMember } from '@/lib/cash-up/end-shift';

export const SHIFT_TABLES = ['store_settings', 'store_members', 'inventory_locations'];

interface NamedMember extends ShiftMember {
  userId: string;
  name: string | null;
}

/** What decides who ends a shift at the outlet: its setting, and its members, or only the one named. */
export const loadShiftMembers = (storeId: string, userId?: string) =>
  withLocalDb((db) => readShiftMembers(db, storeId, userId));

export async function readShiftMembers(db: ReadDb, storeId: string, userId?: string) {
  const settings = await db.getFirstAsync<{ flag: unknown }>(
    'SELECT cash_up_enabled_for_cashiers AS flag FROM store_settings WHERE store_id = ?',
    [storeId],
  );
  // The left join keeps members who have no selling location, and a member without a row in users
  // comes with a null name. Deleted members are left out.
  const members = await db.getAllAsync<NamedMember>(
    `SELECT sm.user_id AS userId, (SELECT ${personNameSql('users')} FROM users WHERE id = sm.user_id) AS name, sm.role, sm.status, sm.is_active AS isActive, il.location_type AS sellsFromLocationType
       FROM store_members sm LEFT JOIN inventory_locations il ON il.id = sm.sells_from_location_id
       WHERE sm.store_id = ? AND sm.deleted_at IS NULL ${userId === undefined ? '' : 'AND sm.user_id = ?'}`,
    userId === undefined ? [storeId] : [storeId, userId],
  );
  // The flag goes out as stored, and is undefined when the outlet has no settings row.
  return { cashUpEnabledForCashiers: settings?.flag, members };
}
