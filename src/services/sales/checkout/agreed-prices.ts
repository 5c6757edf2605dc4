import { withLocalDb } from '@/db';
import { permissionKey } from '@/lib/access/field-ops-grants';
import { parsePermissions } from '@/lib/access/offline-passcode';
import type { AgreedPriceApproval, CartLine } from '@/lib/cart/records';
import { nowIso } from '@/lib/dates/time';
import { effectiveCan } from '@/lib/permissions/grant';
import { DYNAMIC_PRICING_ADDON_ROLE_KEY, DYNAMIC_PRICING_PERMISSION } from '@/lib/pricing/agreed-price';
import { activeMemberSql } from '@/services/access/membership';
import { verifyOfflinePasscode } from '@/services/access/offline-passcode';
import { loadCachedPermissions } from '@/services/access/permissions';

export interface Approver {
  memberId: string;
  userId: string;
  role: string;
  label: string;
}

const RIGHT = permissionKey(...DYNAMIC_PRICING_PERMISSION);

/** The outlet's active members who may approve, by what this device last heard of their rights. */
export async function listPriceApprovers(storeId: string): Promise<Approver[]> {
  const members = await withLocalDb((db) =>
    db.getAllAsync<Approver & { permissions: string | null }>(
      `SELECT m.id AS memberId, m.user_id AS userId, COALESCE(m.role, '') AS role, m.permissions,
         COALESCE(NULLIF(TRIM(COALESCE(u.first_name, '') || ' ' || COALESCE(u.last_name, '')), ''), u.username, 'Manager') AS label
       FROM store_members m LEFT JOIN users u ON u.id = m.user_id
       WHERE m.store_id = ? AND ${activeMemberSql('m')} AND COALESCE(u.is_active, 1) != 0
       GROUP BY m.user_id ORDER BY m.role = 'owner', label`,
      [storeId],
    ),
  );
  const approvers: Approver[] = [];
  for (const { permissions, ...member } of members) {
    const cached = await loadCachedPermissions(storeId, member.userId);
    // Rights kept from the job that somebody had before say nothing about this one.
    const grant = cached?.role === member.role ? cached : null;
    if (
      member.role === DYNAMIC_PRICING_ADDON_ROLE_KEY ||
      parsePermissions(permissions)[RIGHT] === true ||
      effectiveCan(grant, member.role, ...DYNAMIC_PRICING_PERMISSION)
    ) {
      approvers.push(member);
    }
  }
  return approvers;
}

/** Fails with words for the panel. The right is asked again: the list on the screen may be minutes old. */
export async function approveWithPasscode(
  storeId: string,
  approver: Approver,
  passcode: string,
): Promise<AgreedPriceApproval> {
  const { user } = await verifyOfflinePasscode({
    passcode,
    memberId: approver.memberId,
    storeId,
    lockScope: 'approval',
  });
  const mayApprove = (await listPriceApprovers(storeId)).some(({ userId }) => userId === user.id);
  if (user.id !== approver.userId || !mayApprove) throw new Error('This person cannot approve dynamic pricing here.');
  return { approverUserId: user.id, approverName: approver.label, approvedAt: nowIso() };
}

/** What one of the line's units cost the outlet; null when nobody has said. */
export async function loadUnitCostCents(line: CartLine): Promise<number | null> {
  const costs = await withLocalDb((db) =>
    db.getFirstAsync<{ cost_cents: number | null; buy_cost_cents: number | null }>(
      `SELECT p.cost_cents, s.buy_cost_cents FROM products p
       LEFT JOIN product_uom_stacks s ON s.product_id = p.id AND s.uom_id = ? AND s.deleted_at IS NULL
       WHERE p.id = ?`,
      [line.selected_uom_id, line.product_id],
    ),
  );
  if (costs?.buy_cost_cents != null) return Math.round(costs.buy_cost_cents);
  return costs?.cost_cents == null ? null : Math.round(costs.cost_cents * line.conversion_factor);
}
