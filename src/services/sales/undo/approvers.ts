/*
 * Offers the members of a store who may approve an undo, then checks the PIN that the chosen one
 * enters. Both steps judge the role through roleOf and memberMayEnterUndoPin, so pass the same
 * viewer to both, or a person who was listed may be turned down. Failures come out as errors,
 * which undoPinFailureText turns into words for the screen.
 */
import { withLocalDb } from '@/db';
import type { GateRole } from '@/lib/permissions/roles';
import { memberMayEnterUndoPin, undoActorBucket } from '@/lib/sales/undo/approval';
import type { UndoApproval } from '@/lib/sales/undo/preview';
import type { UndoPinRole } from '@/lib/sales/undo/sale';
import { messageOr } from '@/lib/values/error-message';
import { activeMemberSql } from '@/services/access/membership';
import { OfflinePasscodeError, verifyOfflinePasscode } from '@/services/access/offline-passcode';
import type { Approver } from '../checkout/agreed-prices';

/** The person at the till. Of nobody else does the device know whether they administer the organisation. */
export interface UndoViewer {
  userId: string | undefined;
  gateRole: GateRole;
}

export async function loadUndoApprovers(
  storeId: string,
  pinRole: UndoPinRole,
  viewer: UndoViewer,
): Promise<Approver[]> {
  // The label is the trimmed full name, else the username, else the word bound to the first
  // placeholder. With first name 'Ann' and no last name, 'Ann ' becomes 'Ann'.
  const members = await withLocalDb((db) =>
    db.getAllAsync<Approver>(
      `SELECT m.id AS memberId, m.user_id AS userId, m.role,
         COALESCE(NULLIF(TRIM(COALESCE(u.first_name, '') || ' ' || COALESCE(u.last_name, '')), ''), NULLIF(u.username, ''), ?) AS label
       FROM store_members m JOIN users u ON u.id = m.user_id WHERE m.store_id = ? AND ${activeMemberSql('m')}
       ORDER BY m.role, u.first_name, u.username`,
      [pinRole === 'owner' ? 'Owner' : 'Manager', storeId],
    ),
  );
  // Filtered here and not in the SQL, because the viewer's gateRole replaces the role in their
  // row.
  return members.filter(({ userId, role }) => memberMayEnterUndoPin(roleOf(userId, role, viewer), pinRole));
}

/**
 * Without a viewer, or with one whose userId is undefined, the comparison fails and the stored
 * role counts.
 */
const roleOf = (userId: string, role: string | null | undefined, viewer?: UndoViewer) =>
  viewer?.userId === userId ? viewer.gateRole : role;

const ENTERS_THIS_PIN = { owner: 'The owner enters this PIN.', manager: 'A manager enters this PIN.' };

export async function verifyUndoApprovalPin(
  storeId: string,
  approver: Approver,
  passcode: string,
  pinRole: UndoPinRole,
  viewer?: UndoViewer,
): Promise<UndoApproval> {
  const { memberId, userId, label } = approver;
  const { user, member } = await verifyOfflinePasscode({ passcode, memberId, storeId, lockScope: 'approval' });
  // The role comes from the member just verified, not from the one that the approver carried since
  // the list was loaded.
  const role = roleOf(user.id, member?.role, viewer);
  if (user.id !== userId || !memberMayEnterUndoPin(role, pinRole)) {
    // Shares the code 'invalid' with other failures, so undoPinFailureText knows this one by its
    // exact text.
    throw new OfflinePasscodeError(ENTERS_THIS_PIN[pinRole], 'invalid');
  }
  return { userId, label, role: undoActorBucket(role) === 'owner' ? 'owner' : 'manager' };
}

export function undoPinFailureText(error: unknown): string {
  if (!(error instanceof OfflinePasscodeError)) return messageOr(error, 'Could not check that PIN.');
  // A lock or another code keeps its own message. A plain 'invalid' without a waiting time gets
  // the general sentence below.
  const speaksForItself =
    error.code !== 'invalid' || error.retryAfterMs || Object.values(ENTERS_THIS_PIN).includes(error.message);
  return speaksForItself ? error.message : 'Passcode did not match. Try again.';
}
