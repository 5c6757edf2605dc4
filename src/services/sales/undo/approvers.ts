import { withLocalDb } from '@/db';
import { memberMayEnterUndoPin, undoActorBucket } from '@/lib/sales/undo/approval';
import type { UndoApproval } from '@/lib/sales/undo/preview';
import type { UndoPinRole } from '@/lib/sales/undo/sale';
import { messageOr } from '@/lib/values/error-message';
import { activeMemberSql } from '@/services/access/membership';
import { OfflinePasscodeError, verifyOfflinePasscode } from '@/services/access/offline-passcode';
import type { Approver } from '../checkout/agreed-prices';

export async function loadUndoApprovers(storeId: string, pinRole: UndoPinRole): Promise<Approver[]> {
  const members = await withLocalDb((db) =>
    db.getAllAsync<Approver>(
      `SELECT m.id AS memberId, m.user_id AS userId, m.role,
         COALESCE(NULLIF(TRIM(COALESCE(u.first_name, '') || ' ' || COALESCE(u.last_name, '')), ''), NULLIF(u.username, ''), ?) AS label
       FROM store_members m JOIN users u ON u.id = m.user_id WHERE m.store_id = ? AND ${activeMemberSql('m')}
       ORDER BY m.role, u.first_name, u.username`,
      [pinRole === 'owner' ? 'Owner' : 'Manager', storeId],
    ),
  );
  return members.filter(({ role }) => memberMayEnterUndoPin(role, pinRole));
}

const ENTERS_THIS_PIN = { owner: 'The owner enters this PIN.', manager: 'A manager enters this PIN.' };

export async function verifyUndoApprovalPin(
  storeId: string,
  approver: Approver,
  passcode: string,
  pinRole: UndoPinRole,
): Promise<UndoApproval> {
  const { memberId, userId, label } = approver;
  const { user, member } = await verifyOfflinePasscode({ passcode, memberId, storeId, lockScope: 'approval' });
  if (user.id !== userId || !memberMayEnterUndoPin(member?.role, pinRole)) {
    throw new OfflinePasscodeError(ENTERS_THIS_PIN[pinRole], 'invalid');
  }
  return { userId, label, role: undoActorBucket(member?.role) === 'owner' ? 'owner' : 'manager' };
}

export function undoPinFailureText(error: unknown): string {
  if (!(error instanceof OfflinePasscodeError)) return messageOr(error, 'Could not check that PIN.');
  const speaksForItself =
    error.code !== 'invalid' || error.retryAfterMs || Object.values(ENTERS_THIS_PIN).includes(error.message);
  return speaksForItself ? error.message : 'Passcode did not match. Try again.';
}
