/*
 * Turns a failed attempt to add a member into either a question or a message.
 * outcomeForFailedMemberAdd first looks for a membership conflict in the error's payload, and only
 * without one does it settle for an error text. The wording of the question comes from
 * moveConfirmCopy, which takes its names from the caller and not from the conflict.
 */
import { ApiError } from '@/lib/api/api-error';

// Somebody who is to join a partner, and belongs to another one already.

export interface PartnerMembershipConflict {
  /** Empty when the server doesn't say. */
  currentPartnerId: string;
  currentPartnerName: string;
}

export type FailedMemberAdd =
  { kind: 'confirm-move'; conflict: PartnerMembershipConflict } | { kind: 'error'; message: string };

/**
 * A field that is missing or no string reads as empty, so an odd payload still gives a usable
 * conflict.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

export function membershipConflictFromError(error: unknown): PartnerMembershipConflict | null {
  const payload = error instanceof ApiError ? error.payload : null;
  // An error of another type has no payload and stops here too.
  if (payload?.code !== 'PARTNER_MEMBERSHIP_EXISTS') return null;
  return {
    currentPartnerId: textOf(payload.current_partner_id),
    currentPartnerName: textOf(payload.current_partner_name) || 'another partner',
  };
}

export function outcomeForFailedMemberAdd(error: unknown, fallback: string): FailedMemberAdd {
  const conflict = membershipConflictFromError(error);
  if (conflict) return { kind: 'confirm-move', conflict };
  // The fallback serves for an Error with an empty message and for a thrown value that is no
  // Error.
  return { kind: 'error', message: (error instanceof Error && error.message) || fallback };
}

export const memberNameOr = (name: string | null | undefined): string => name?.trim() || 'This customer';

export function moveConfirmCopy(names: { customerName: string; fromPartnerName: string; toPartnerName: string }) {
  const { fromPartnerName: from, toPartnerName: to } = names;
  return {
    title: 'Move customer?',
    message: `${memberNameOr(names.customerName)} is already a member of ${from}. Move them to ${to}? They will leave ${from} and their partner price book will change.`,
    confirmLabel: 'Move',
  };
}
