/**
 * Turns the status of a payout number into the label, tone and sentence to show, and tells whether
 * an edit differs from what is saved. The view looks the status up in a fixed table and falls back
 * to one default entry, so it gives something to show for every input. The comparison stands apart
 * from it and sets the saved and the edited fields side by side.
 */
export interface PayoutNumberStatus {
  label: string;
  tone: 'success' | 'warning' | 'danger' | 'neutral';
  explanation: string;
}

const STATUSES: Readonly<Record<string, PayoutNumberStatus>> = {
  verified: { label: 'Approved', tone: 'success', explanation: 'Payouts go to this number.' },
  pending: {
    label: 'Being checked',
    tone: 'warning',
    explanation: 'We are checking this number. You can pay out once it is approved.',
  },
  rejected: { label: 'Not approved', tone: 'danger', explanation: 'Check the number and name, then save again.' },
  held: { label: 'Paused', tone: 'warning', explanation: 'Payouts to this number are paused. Contact support.' },
};

const NOT_SET: PayoutNumberStatus = {
  label: 'Not set',
  tone: 'neutral',
  explanation: 'Add the MoMo number your payouts should go to.',
};

export const PAYOUT_NUMBER_CHANGE_WARNING =
  'Saving this change sends the payout number for approval again. Payouts pause until it is approved.';

/**
 * Object.hasOwn keeps inherited names out: 'constructor' would otherwise find a function on the
 * prototype. The match is exact, so 'Verified' or null gives NOT_SET.
 */
export const payoutNumberStatusView = (status: unknown): PayoutNumberStatus =>
  (typeof status === 'string' && Object.hasOwn(STATUSES, status) && STATUSES[status]) || NOT_SET;

interface PayoutNumber {
  network: string;
  accountName?: string | null;
  accountNumber?: string | null;
}

/** The server shows no whole number, so any that was typed counts as another. */
export const payoutNumberChanged = (saved: PayoutNumber, edited: PayoutNumber): boolean =>
  saved.network !== edited.network ||
  (saved.accountName ?? '').trim() !== (edited.accountName ?? '').trim() ||
  Boolean(edited.accountNumber?.trim());
