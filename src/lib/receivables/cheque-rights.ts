/*
 * Answers who may decide on, cancel, delete or edit a cheque, from the role, the status and
 * sometimes who recorded it. The functions only compute an answer; callers have to act on it.
 */
import { trimmedText, wordOf } from '@/lib/values/words';

// Who may do what with a cheque that has been taken.

type Text = string | null | undefined;

/**
 * Not the same people as the deciding roles: an admin may edit but not clear, a supervisor the
 * reverse.
 */
export const CHEQUE_DETAIL_EDIT_ROLES: readonly string[] = ['owner', 'manager', 'admin', 'merchant_admin'];
const CHEQUE_DECIDING_ROLES = ['owner', 'manager', 'supervisor'];
const MAX_CANCEL_REASON_LENGTH = 500;

/** Clearing, bouncing and presenting again take one of these jobs, besides the right to process payments. */
export const isChequeDecidingRole = (role: Text): boolean => CHEQUE_DECIDING_ROLES.includes(wordOf(role));

export function canCancelReceivedCheque(ask: {
  status?: Text;
  userId?: Text;
  role?: Text;
  canProcessPayments?: boolean;
  recordedById?: Text;
}): boolean {
  const userId = trimmedText(ask.userId);
  // Even an owner needs a user id here. A missing status counts as pending.
  if (!userId || (wordOf(ask.status) || 'pending') !== 'pending') return false;
  // A deciding role may cancel anybody's cheque; others need the payment right and must have
  // recorded it themselves.
  return isChequeDecidingRole(ask.role) || (Boolean(ask.canProcessPayments) && ask.recordedById?.trim() === userId);
}

export const canDeleteCancelledCheque = (role: Text): boolean => wordOf(role) === 'owner';

/**
 * Trimmed before the cut, so leading spaces don't use up the length.
 */
export const normalizeChequeCancelReason = (reason: Text): string =>
  (reason ?? '').trim().slice(0, MAX_CANCEL_REASON_LENGTH);

/**
 * The status is checked before the role, so an owner is also refused on a cleared cheque. Null
 * means that editing is allowed.
 */
export function chequeDetailEditDisabledReason(role: Text, status: Text): string | null {
  if (wordOf(status) === 'cleared') return 'A cleared cheque cannot be edited.';
  if (wordOf(status) === 'bounced') return 'A bounced cheque cannot be edited.';
  return CHEQUE_DETAIL_EDIT_ROLES.includes(wordOf(role))
    ? null
    : 'Only a manager, owner, or admin can edit cheque details.';
}

export const canEditChequeDetails = (role: Text, status: Text): boolean =>
  chequeDetailEditDisabledReason(role, status) === null;
