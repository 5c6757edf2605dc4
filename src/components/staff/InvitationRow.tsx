/*
 * Shows an open invitation as a queue row, with a phone number where there is one and a way to
 * cancel where the parent allows it.
 */
import { CrmQueueRow } from '@/components/crm';

interface InvitationRowProps {
  invitation: { invitee?: { displayName: string; phone: string | null } | null };
  /**
   * Left out, the row gets neither label nor handler.
   */
  onCancel?: () => void;
}

/** Somebody who was invited, and hasn't answered yet. */
export const InvitationRow = ({ invitation: { invitee }, onCancel }: InvitationRowProps) => (
  <CrmQueueRow
    title={invitee?.displayName ?? 'Staff Member'}
    subtitle={['Waiting for an answer', invitee?.phone].filter(Boolean).join(' · ')}
    actionLabel={onCancel && 'Cancel'}
    onAction={onCancel}
  />
);
