/*
 * Adds and removes a partner's members, together with the dialogs around that. An add is first
 * tried without options; if the person belongs to another partner, a question follows whose
 * answers call the same function again with `move` or `keepBoth`. A removal asks first and sends
 * nothing before the answer. Failed requests end in a dialog, so callers hear only of success.
 */
import { showAlert, showError, showInfo } from '@/components/overlays/alerts';
import { memberNameOr, moveConfirmCopy, outcomeForFailedMemberAdd } from '@/lib/customers/partners/membership';
import { partnerErrorMessage } from '@/lib/customers/partners/record';
import {
  addPartnerMember,
  type MemberAddOptions,
  type MembershipResult,
  removePartnerMember,
} from '@/services/customers/partners';

const ADD = 'Add member';

interface NewMember {
  storeId: string;
  partnerId: string;
  partnerName: string;
  customerId?: string | null;
  profileId?: string | null;
  customerDisplayName?: string | null;
  onSuccess(result: MembershipResult): void;
}

/** Adds somebody, and asks first when they belong to another partner. A second try reports through `onSuccess` alone. */
export async function runAddPartnerMemberWithDialogs(
  person: NewMember,
  how: Pick<MemberAddOptions, 'move' | 'keepBoth' | 'moveFromPartnerId'> = {},
): Promise<void> {
  const { storeId, partnerId, partnerName, customerId, profileId, customerDisplayName, onSuccess } = person;
  try {
    const result = await addPartnerMember(storeId, partnerId, customerId, { ...how, profileId });
    // The message is for a membership that was newly created. `onSuccess` runs either way, so the
    // caller's list follows in both cases.
    if (result.created)
      showInfo('Member added', `${memberNameOr(customerDisplayName)} is now a member of ${partnerName}.`);
    onSuccess(result);
  } catch (error) {
    const outcome = outcomeForFailedMemberAdd(error, 'Could not add this member.');
    if (outcome.kind === 'error') return showError(ADD, outcome.message);
    // A conflict that comes back although both were to be kept ends here. Otherwise the same
    // question would be asked again.
    if (how.keepBoth) return showError(ADD, 'This server still keeps one partnership per person. Use Move.');
    const { currentPartnerId, currentPartnerName } = outcome.conflict;
    const { title, message, confirmLabel } = moveConfirmCopy({
      customerName: customerDisplayName ?? '',
      fromPartnerName: currentPartnerName,
      toPartnerName: partnerName,
    });
    // Starts over with the same person and new options. The call that asked doesn't wait for this:
    // its promise resolves once the question is shown.
    const again = (next: typeof how) => void runAddPartnerMemberWithDialogs(person, next);
    showAlert(title, message, [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Keep both', onPress: () => again({ keepBoth: true }) },
      {
        text: confirmLabel,
        style: 'destructive',
        // Names the partner to move away from, or null if the conflict gave no id.
        onPress: () => again({ move: true, moveFromPartnerId: currentPartnerId || null }),
      },
    ]);
  }
}

interface LeavingMember {
  storeId: string;
  partnerId: string;
  partnerName: string;
  memberId: string;
  customerDisplayName?: string | null;
  onSuccess(): void;
}

export function confirmRemovePartnerMember(person: LeavingMember): void {
  const { storeId, partnerId, partnerName, memberId, customerDisplayName, onSuccess } = person;
  // Both handlers go into one `then`, so an error thrown by `onSuccess` isn't reported as a failed
  // removal.
  const remove = () =>
    removePartnerMember(storeId, partnerId, memberId).then(onSuccess, (error) =>
      showError('Remove member', partnerErrorMessage(error, 'Could not remove this member.')),
    );
  showAlert('Remove member?', `${memberNameOr(customerDisplayName)} will leave ${partnerName}.`, [
    { text: 'Cancel', style: 'cancel' },
    { text: 'Remove', style: 'destructive', onPress: () => void remove() },
  ]);
}
